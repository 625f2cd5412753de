"""What all generators share."""


def save(path, text):
    """Leaves a file alone that stays the same, so that what includes it isn't built again."""
    path.parent.mkdir(parents=True, exist_ok=True)
    if not path.exists() or path.read_text() != text:
        path.write_text(text)
