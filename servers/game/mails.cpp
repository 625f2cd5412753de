#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"
#include "config/config_manager.h"
#include "config/marks/mail.h"
#include "config/tables/groupshopbag.h"
#include "config/tables/mail.h"
#include "config/text_reference.h"
#include "net/commands/social.h"
#include "net/messages/session.pb.h"
#include "net/messages/social.pb.h"
#include "servers/game/behaviours.h"
#include "servers/game/mails.h"

// Everybody gets one mail for each row of the mail table, at their first login, but for those that bags and rankings
// bring and for that of letters. Texts are written when the client asks for them, in its language; letters have their
// own.

namespace {
constexpr std::uint64_t kSecondsPerHour = 3600;

// What comes with a mail, by its row.
struct Attachment {
  int mail;
  std::string_view items;
  int equip = 0;
};
constexpr Attachment kAttachments[] = {{1, "200000001,300|200000002,5000|301010001,20|301020001,20"},
                                       {2, "200000002,800", 101014001},
                                       {4, "200000001,50"}};

using Mails = google::protobuf::RepeatedPtrField<Messages::Mail>;

struct Letter {
  std::uint64_t to = 0, time = 0;
  std::string sender, title, text;
};
JSON_FIELDS(Letter, to, time, sender, title, text)

struct Letters {
  std::vector<Letter> waiting;  // for the next command of whom they are for
};
JSON_FIELDS(Letters, waiting)

struct MailIds {
  std::uint64_t last = 0;  // that was given to a mail
  std::uint64_t told = 0;  // up to which the client knows them
};
JSON_FIELDS(MailIds, last, told)

constexpr int kLetter = 2;  // a type of mail

const MailData& RowOfLetters() {
  const auto rows = GetConfigDic<MailData>();
  return *std::ranges::find(rows, kLetter, &MailData::type);
}

void Attach(Messages::Mail& mail, std::string_view items) {
  for (const auto& [item, count] : ItemList(items)) {
    Messages::Item& record = *mail.add_itemlist();
    record.set_tplid(item);
    record.set_count(static_cast<std::uint32_t>(count));
  }
}

bool WaitsForItsTime(const MailData& row) {
  return row.type == kLetter || row.id == kRankingMail || row.id == kPassMail ||
         std::ranges::any_of(GetConfigDic<GroupshopbagData>(),
                             [&row](const GroupshopbagData& bag) { return bag.mailId == row.id; });
}

Messages::Mail NewMail(const MailData& row, std::uint64_t now) {
  Messages::Mail mail;
  mail.set_dataid(static_cast<std::uint64_t>(row.id));
  mail.set_tplid(row.id);
  mail.set_sendtime(now);
  mail.set_expiretime(now + static_cast<std::uint64_t>(row.existenceTime) * kSecondsPerHour);
  for (const Attachment& attachment : kAttachments) {
    if (attachment.mail != row.id) continue;
    Attach(mail, attachment.items);
    if (!attachment.equip) continue;
    Messages::EquipItem& equip = *mail.add_equipitemlist();
    equip.set_tplid(attachment.equip);
    equip.set_level(1);
  }
  return mail;
}

Mails& MailsOf(Caller& caller) { return *caller.own.Of<MailGetResponse>().mutable_maillist(); }

Messages::Mail& AddMail(Caller& caller, const MailData& row) {
  Mails& mails = MailsOf(caller);
  std::uint64_t& last = caller.own.Of<MailIds>().last;
  last = std::max<std::uint64_t>(last, GetConfigDic<MailData>().size());
  for (const Messages::Mail& each : mails) last = std::max(last, each.dataid());
  Messages::Mail& mail = *mails.Add();
  mail = NewMail(row, caller.now);
  mail.set_dataid(++last);
  return mail;
}

void TakeLetters(Caller& caller) {
  auto& waiting = caller.world.Of<Letters>().waiting;
  for (const Letter& letter : waiting) {
    if (letter.to != caller.id) continue;
    Messages::Mail& mail = AddMail(caller, RowOfLetters());
    mail.set_sendtime(letter.time);
    mail.set_sendername(letter.sender);
    mail.set_title(letter.title);
    mail.set_content(letter.text);
  }
  std::erase_if(waiting, [&](const Letter& letter) { return letter.to == caller.id; });
}

void Collect(Player& player, Messages::Mail& mail) {
  if (mail.isread()) return;
  mail.set_isread(true);
  for (const Messages::Item& item : mail.itemlist()) {
    GiveReward(player, Format("{0},{1}", item.tplid(), item.count()));
  }
  for (const Messages::EquipItem& equip : mail.equipitemlist()) {
    GiveEquip(player, equip.tplid(), static_cast<int>(equip.level()));
  }
}

bool Has(const google::protobuf::RepeatedField<std::uint64_t>& ids, const Messages::Mail& mail) {
  return std::ranges::find(ids, mail.dataid()) != ids.end();
}
}  // namespace

void SendMail(Caller& caller, int mail, std::string_view items) {
  Attach(AddMail(caller, *ConfigUtility::GetMailData(mail)), items);
}

void SendLetter(Caller& caller, std::uint64_t to, std::string_view title, std::string_view text) {
  caller.world.Of<Letters>().waiting.push_back(
      {to, caller.now, caller.player.name(), std::string(title), std::string(text)});
}

static const Feature mails([](Behaviours& on) {
  on.Deleted([](Caller& caller) {
    std::erase_if(caller.world.Of<Letters>().waiting, [&](const Letter& letter) { return letter.to == caller.id; });
  });
  on.Always([](Caller& caller) {
    Mails& mails = MailsOf(caller);
    if (!caller.player.mailsign()) {
      caller.player.set_mailsign(true);
      for (const MailData& row : GetConfigDic<MailData>()) {
        if (!WaitsForItsTime(row)) *mails.Add() = NewMail(row, caller.now);
      }
    }
    TakeLetters(caller);
    SetTip(caller.player, Marks::Mail, std::ranges::any_of(mails, [&](const Messages::Mail& mail) {
             return !mail.isread() && mail.expiretime() > caller.now;
           }));
  });

  on.Command<MailGet>([](Caller& caller, const MailGetRequest& request, MailGetResponse& reply) {
    Mails& mails = MailsOf(caller);
    MailIds& ids = caller.own.Of<MailIds>();
    const auto isOver = [&](const Messages::Mail& mail) { return mail.expiretime() <= caller.now; };
    mails.erase(std::remove_if(mails.begin(), mails.end(), isOver), mails.end());
    const std::uint64_t known = request.isall() ? 0 : ids.told;
    for (const Messages::Mail& kept : mails) {
      if (kept.dataid() <= known) continue;
      ids.told = std::max(ids.told, kept.dataid());
      Messages::Mail& mail = *reply.add_maillist();
      mail = kept;
      const auto row = ConfigUtility::GetMailData(mail.tplid());
      if (!row || row->type == kLetter) continue;
      mail.set_sendername(std::string(Utility::GetLangValueByLine(row->name)));
      mail.set_title(std::string(Utility::GetLangValueByLine(row->tittle)));
      mail.set_content(std::string(Utility::GetLangValueByLine(row->info)));
    }
    return SUCCESSED;
  });

  on.Command<MailRead>([](Caller& caller, const MailReadRequest& request, MailReadResponse&) {
    Mails& mails = MailsOf(caller);
    for (Messages::Mail& mail : mails) {
      if (Has(request.mailidlist(), mail)) Collect(caller.player, mail);
    }
    return SUCCESSED;
  });

  on.Command<MailDelete>([](Caller& caller, const MailDeleteRequest& request, MailDeleteResponse&) {
    Mails& mails = MailsOf(caller);
    mails.erase(std::remove_if(mails.begin(), mails.end(),
                               [&](const auto& mail) { return mail.isread() && Has(request.mailidlist(), mail); }),
                mails.end());
    return SUCCESSED;
  });
});
