// Gives a library of headers alone something to archive.
