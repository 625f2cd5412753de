#include "ui/rogue/run_texts.h"

#include "base/text.h"
#include "battle/data/build/build_rules.h"
#include "config/cells.h"
#include "config/tables/randombuffbasic.h"
#include "config/tables/randombuffspell.h"
#include "config/text_reference.h"

// A text whose numbers the data doesn't give stays as it is.
std::string BlessingText(int buffId, int quality, int level) {
  const auto row = ConfigUtility::GetRandombuffbasicData(buffId);
  const std::string_view text = row ? Utility::GetLangValueByLine(row->info) : std::string_view();
  const auto spell = BuildRules::GetRogueRandomBuffSpell(buffId, quality, level);
  const CellList<std::string_view, ','> values(spell ? spell->infoArg : std::string_view());
  if (values.size() < 1 || values.size() > 3) return std::string(text);
  return Format(text, values[0], values[1], values[2]);
}
