#include "config/text_reference.h"

#include "base/http.h"
#include "base/log.h"
#include "config/config_manager.h"
#include "config/tables/message.h"
#include "config/texts/networkconfig.h"

namespace {
const LanguageRow* FindRow(std::string_view table, std::string_view key) {
  const Ref<const ConfigInfo> info = ConfigUtility::FindConfigInfo(table);
  const LanguageRow* row = nullptr;
  if (info && info->isLanguage) row = ConfigManager::Instance().GetConfigDicByType(info->id).FindKey(key);
  if (!row) Log::Info("there is no text {0}|{1}", table, key);
  return row;
}
}  // namespace

std::string_view Utility::GetLangValueByLine(std::string_view reference) {
  if (reference.empty()) return {};  // many rows have no such text
  const auto [table, key] = ReadNames(reference);
  return GetLangValue(table, key);
}

std::string_view Utility::GetLangValue(std::string_view table, std::string_view key) {
  const LanguageRow* row = FindRow(table, key);
  return row ? row->glValue() : std::string_view();
}

std::string_view Utility::GetTextByErrorCode(int code) {
  constexpr int kUnknownError = 2;  // for codes of a newer server
  const auto rows = GetConfigDic<MessageData>();
  Ref<const MessageData> row = rows.Find(code);
  if (!row) row = rows.Find(kUnknownError);
  return row ? GetLangValueByLine(row->messageTextID) : std::string_view();
}

LangText Utility::WhyUseless(const HttpResponse& response) {
  if (response.timedOut) return Lang::Networkconfig::NetworkTimeOutMsg;
  return response.error.empty() ? Lang::Networkconfig::UnreadableAnswerMsg : Lang::Networkconfig::RequestErrorMsg;
}
