/*
 * Keeps the guilds of the world in one list that all players share, and answers what applicants,
 * members and leaders ask. The list is filled with three guilds on first use. What falls due with
 * time, such as disbanding or a resident leader's consent, is settled in PassTime, after which the
 * player's guild id and tip are set anew. Commands find the guild, check the right to act and the
 * other conditions, and only then change and log. Pointers to guilds lead into the shared vector,
 * so they must not be kept once a guild is added or removed.
 */
#include "servers/game/guilds.h"

#include <algorithm>
#include <iterator>
#include <string_view>
#include <utility>

#include "base/search.h"
#include "base/text.h"
#include "config/arguments.h"
#include "config/cells.h"
#include "config/marks/guildapply.h"
#include "config/tables/guildlevel.h"
#include "config/texts/guild.h"
#include "config/texts/login.h"
#include "net/commands/guild.h"
#include "net/messages/guild.pb.h"
#include "servers/game/behaviours.h"
#include "servers/game/mails.h"

namespace {
constexpr std::uint64_t kHour = 3600, kDay = 24 * kHour;
constexpr std::uint64_t kBetweenGuilds = kHour;  // before somebody who left may join another one
constexpr std::uint64_t kBetweenMails = kHour, kBetweenLeaders = kDay, kBeforeDisbanding = kDay;
constexpr std::uint64_t kThinking = 60;  // seconds that a leader who lives here takes to accept somebody

// The numbers are stored with the events and sent to the client, so they must stay as they are.
// The names that go with them have an order: Expelled has the expelled member and then who did it,
// Transferred the old leader and then the new one, Renamed who did it and then the new name.
enum GuildEventType : std::uint32_t { Joined = 1, Left, Expelled, Promoted, Demoted, Transferred, Renamed };

// The last id only grows, so the id of a guild that has ended is not given again. As long as it is
// 0, the first guilds have not been set up.
struct Guilds {
  std::vector<Guild> list;
  std::uint32_t last = 0;  // id
};
JSON_FIELDS(Guilds, list, last)

struct GuildPast {
  // The moment from which the player may join again, on the clock of caller.now. Only GuildExit
  // sets it, so somebody who was expelled may apply elsewhere at once.
  std::uint64_t mayJoin = 0;
};
JSON_FIELDS(GuildPast, mayJoin)

// ----- People -----

// Who lives here only for the guilds: they fill their lists and apply to new ones.
struct Dweller {
  std::string_view name;
  std::int32_t head, frame;
  std::uint32_t level;
  std::uint64_t awayFor;  // seconds; 0: they are there
};
// The place in this table makes the id, and ids are stored in guilds: Sable at index 2 is
// 9100000003. New people belong at the end, because a row put in between would turn stored members
// into others.
constexpr Dweller kDwellers[] = {
    {"Juniper", 2, 3, 31, 0},       {"Brannoc", 1, 2, 27, 2 * kHour},  {"Sable", 5, 1, 18, 0},
    {"Wickett", 4, 4, 9, 3 * kDay}, {"Odalys", 2, 2, 22, 0},           {"Hob", 3, 1, 6, 20 * 60},
    {"Captain Rook", 1, 3, 44, 0},  {"Thessaly", 5, 3, 38, 5 * kHour}, {"Pim", 4, 1, 7, 0},
    {"Marigold", 2, 1, 12, 0},      {"Jasper Quill", 3, 2, 15, 0}};
constexpr std::uint64_t kFirstDweller = 9100000001;
constexpr std::uint64_t IdOf(std::size_t dweller) { return kFirstDweller + dweller; }

// Both bounds are tested before the subtraction, so the index always lies within the table. With
// eleven rows the ids run from 9100000001 to 9100000011.
const Dweller* FindDweller(std::uint64_t id) {
  return id >= kFirstDweller && id < IdOf(std::size(kDwellers)) ? &kDwellers[id - kFirstDweller] : nullptr;
}

Messages::UserInfo InfoOf(const Caller& caller, std::uint64_t id) {
  const Dweller* dweller = FindDweller(id);
  if (!dweller) return caller.players.InfoOf(id, caller.now);
  Messages::UserInfo info;
  info.set_id(id);
  info.set_name(std::string(dweller->name));
  info.set_pic(dweller->head);
  info.set_headframe(dweller->frame);
  info.set_guardianlevel(dweller->level);
  // Counted back from now at each call, so Brannoc was last seen two hours ago whenever somebody
  // asks.
  if (dweller->awayFor) info.set_offlinetime(caller.now - dweller->awayFor);
  return info;
}

std::string NameOf(const Caller& caller, std::uint64_t id) {
  return id == caller.id ? caller.player.name() : InfoOf(caller, id).name();
}

// Two things hang on this: a leader who lives here accepts applicants without a command, and
// members who live here get no guild letters.
bool LivesHere(const Caller& caller, std::uint64_t id) { return FindDweller(id) || caller.players.IsResident(id); }

// ----- Guilds -----

constexpr std::uint32_t kFirstGuild = 101;  // of three that were here before any player's

// Needs at least two residents, as the first two become leaders. The order of the guilds matters
// as well, because NoticeOf finds the notice by the distance of the id from kFirstGuild.
std::vector<Guild> FirstGuilds(const Caller& caller) {
  const std::uint64_t hazel = caller.players.Residents().begin()->first;
  const std::uint64_t tom = std::next(caller.players.Residents().begin())->first;
  using enum GuildPost;
  return {{.id = kFirstGuild,
           .name = "Dawn Patrol",
           .flag = 1,
           .level = 3,
           .experience = 1240,
           .funds = 8600,
           .members = {{hazel, Chairman, 940},
                       {IdOf(0), Officer, 710},
                       {IdOf(2), Member, 320},
                       {IdOf(3), Member, 45},
                       {IdOf(5), Member, 60}}},
          {.id = kFirstGuild + 1,
           .name = "Iron Garden",
           .flag = 3,
           .level = 2,
           .experience = 300,
           .funds = 2100,
           .isOpen = false,
           .members = {{tom, Chairman, 510}, {IdOf(4), Officer, 380}}},
          {.id = kFirstGuild + 2,
           .name = "Night Owls",
           .flag = 4,
           .level = 6,
           .experience = 2900,
           .funds = 41000,
           .neededLevel = 20,
           .members = {{IdOf(6), Chairman, 3200}, {IdOf(7), Officer, 2750}, {IdOf(1), Member, 880}}}};
}

Guilds& AllGuilds(Caller& caller) {
  Guilds& all = caller.world.Of<Guilds>();
  // The test is on the last id and not on an empty list, so the first guilds do not come back if
  // all guilds have ended. They take 101 to 103, and the first guild of a player gets 104.
  if (all.last == 0) all = {FirstGuilds(caller), kFirstGuild + 2};
  return all;
}

Guild* FindGuild(Caller& caller, std::uint32_t id) {
  auto& list = AllGuilds(caller).list;
  const auto guild = std::ranges::find(list, id, &Guild::id);
  return guild == list.end() ? nullptr : &*guild;
}

// Gives the first guild that has the member, which is enough because nobody is in two: Apply and
// Found refuse those who have a guild, and Join withdraws all other applications.
Guild* GuildOfMember(Caller& caller, std::uint64_t member) {
  auto& list = AllGuilds(caller).list;
  const auto has = [&](const Guild& guild) { return std::ranges::count(guild.members, member, &GuildMember::id) > 0; };
  const auto guild = std::ranges::find_if(list, has);
  return guild == list.end() ? nullptr : &*guild;
}

std::size_t Room(const Guild& guild) {
  return static_cast<std::size_t>(ConfigUtility::GetGuildlevelData(static_cast<int>(guild.level))->peopleNum);
}

// Gives 0 if nobody holds the post, as in a guild that is just being founded.
std::uint64_t LeaderOf(const Guild& guild) {
  const auto leader = std::ranges::find(guild.members, GuildPost::Chairman, &GuildMember::post);
  return leader == guild.members.end() ? 0 : leader->id;
}

void Log(const Caller& caller, Guild& guild, GuildEventType type, std::vector<std::string> names) {
  constexpr std::size_t kKept = 60;
  guild.events.push_back({type, caller.now, std::move(names)});
  // Each call adds one event, so taking away the oldest one is enough to stay at 60.
  if (guild.events.size() > kKept) guild.events.erase(guild.events.begin());
}

void DropApplications(Caller& caller, std::uint64_t id) {
  for (Guild& guild : AllGuilds(caller).list) {
    std::erase_if(guild.applicants, [id](const GuildApplicant& one) { return one.id == id; });
  }
}

// Withdrawing the applications in all guilds comes first, so no other guild can accept this person
// later. Room is not checked here; that is up to the caller, as is any post above Member.
void Join(Caller& caller, Guild& guild, std::uint64_t id) {
  DropApplications(caller, id);
  guild.members.push_back({.id = id});
  Log(caller, guild, Joined, {NameOf(caller, id)});
}

// Neither logs nor removes a guild that has become empty. Whoever calls this has to see to both.
void Leave(Guild& guild, std::uint64_t id) {
  std::erase_if(guild.members, [id](const GuildMember& member) { return member.id == id; });
}

// Compares exactly, so names that differ only in case count as different. The guild's own name is
// taken too, and renaming to it is refused.
bool IsNameTaken(Caller& caller, std::string_view name) {
  return std::ranges::any_of(AllGuilds(caller).list, [&](const Guild& guild) { return guild.name == name; });
}

bool IsTooLong(std::string_view text, GuildArg width) { return TextWidth(text) > Int(Arg(width)); }
// Trimming serves only to refuse blank text. Spaces at the ends count towards the width and stay
// in what is stored.
bool Fits(std::string_view text, GuildArg width) { return !Trim(text).empty() && !IsTooLong(text, width); }

Messages::Guild RecordOf(const Caller& caller, const Guild& guild) {
  Messages::Guild record;
  record.set_id(guild.id);
  record.set_name(guild.name);
  record.set_pic(guild.flag);
  record.set_level(guild.level);
  record.set_exp(guild.experience);
  record.set_count(static_cast<std::uint32_t>(guild.members.size()));
  record.set_fund(guild.funds);
  record.set_leadername(NameOf(caller, LeaderOf(guild)));
  record.set_servername(std::string(Lang::Login::HomeServer.Get()));
  record.set_needlevel(guild.neededLevel);
  return record;
}

// The first guilds are led by people who live here, and these speak the reader's language.
std::string NoticeOf(const Caller& caller, const Guild& guild) {
  // Guild 102 gets the notice at index 1. Once a player leads one of the first guilds, its stored
  // notice is shown instead.
  const bool isFirst = guild.id <= kFirstGuild + 2 && LivesHere(caller, LeaderOf(guild));
  return isFirst ? std::string(Lang::Guild::FirstNotice[static_cast<int>(guild.id - kFirstGuild)].Get()) : guild.notice;
}

// ----- What happens by itself -----

void PassTime(Caller& caller) {
  auto& list = AllGuilds(caller).list;
  // A time of 0 means that no end is planned. This has to come before the loop, since erasing
  // moves the guilds that it refers to.
  std::erase_if(list, [&](const Guild& guild) { return guild.disbandTime != 0 && guild.disbandTime <= caller.now; });
  for (Guild& guild : list) {
    if (!LivesHere(caller, LeaderOf(guild))) continue;
    // Applicants stand in the order in which they came, so the loop can stop at the first who has
    // not waited long enough. One who applied at 1000 is dealt with from 1060 on.
    while (!guild.applicants.empty() && guild.applicants.front().since + kThinking <= caller.now) {
      // Copied because the next line destroys the entry.
      const std::uint64_t applicant = guild.applicants.front().id;
      guild.applicants.erase(guild.applicants.begin());
      // In a full guild the application is already gone at this point and nobody joins, so the
      // applicant has to ask again.
      if (guild.members.size() < Room(guild)) Join(caller, guild, applicant);
    }
  }
}

// A guild without its head passes to the next in rank, and one without members ends.
void LeaveForGood(Caller& caller) {
  DropApplications(caller, caller.id);
  Guild* guild = GuildOf(caller);
  if (!guild) return;
  // Must be read before Leave, after which the guild has no leader to compare with.
  const bool wasLeader = LeaderOf(*guild) == caller.id;
  Log(caller, *guild, Left, {caller.player.name()});
  Leave(*guild, caller.id);
  if (guild->members.empty()) {
    // The pointer to the guild is no longer valid after this, and nothing below uses it.
    std::erase_if(AllGuilds(caller).list, [](const Guild& each) { return each.members.empty(); });
  } else if (wasLeader) {
    // A smaller post value is a higher rank, so an officer comes before a member. Among equals the
    // first in the list wins, who has been in the guild longest.
    GuildMember& next = *std::ranges::min_element(guild->members, {}, &GuildMember::post);
    next.post = GuildPost::Chairman;
    Log(caller, *guild, Transferred, {caller.player.name(), NameOf(caller, next.id)});
  }
}

// Three who look for a guild, in one that somebody has just founded.
void Attract(Caller& caller, Guild& guild) {
  // Goes from the end of the table to its start and passes over those who have a guild. With the
  // first guilds unchanged, the free ones are Jasper Quill, Marigold and Pim, in this order. They
  // may ask several guilds at once; the first to accept one ends that person's other applications.
  for (std::size_t i = std::size(kDwellers); i-- > 0 && guild.applicants.size() < 3;) {
    if (!GuildOfMember(caller, IdOf(i))) guild.applicants.push_back({IdOf(i), caller.now});
  }
}

// ----- Commands of members. Each finds its guild, and what speaks against it. -----

struct Act {
  // Null only together with ERR_GUILD_NOT_IN. The refusal must be tested before the guild is used.
  Guild* guild = nullptr;
  ErrorCodeEnum refusal = SUCCESSED;
};

// The allowed posts come from the argument row, so the config decides whether officers may do
// this. ActAsLeader asks for the leader whatever the config says.
Act ActIn(Caller& caller, GuildArg posts) {
  Guild* guild = GuildOf(caller);
  if (!guild) return {nullptr, ERR_GUILD_NOT_IN};
  return {guild, MayAct(*guild, caller.id, posts) ? SUCCESSED : ERR_GUILD_PEMMISSION};
}

Act ActAsLeader(Caller& caller) {
  Guild* guild = GuildOf(caller);
  if (!guild) return {nullptr, ERR_GUILD_NOT_IN};
  return {guild, LeaderOf(*guild) == caller.id ? SUCCESSED : ERR_GUILD_PEMMISSION};
}

// For ids that come from a request and may belong to nobody here. MemberOf is for those known to
// be members.
GuildMember* FindMember(Guild& guild, std::uint64_t id) {
  const auto member = std::ranges::find(guild.members, id, &GuildMember::id);
  return member == guild.members.end() ? nullptr : &*member;
}

// The checks up to the repeated application hold for open and closed guilds alike, so a full guild
// takes no applications either. While the player still has to wait, the reply carries the moment
// when that ends and not the seconds left.
ErrorCodeEnum Apply(Caller& caller, const GuildAskRequest& request, GuildAskResponse& reply) {
  if (GuildOf(caller)) return ERR_GUILD_IN;
  Guild* guild = FindGuild(caller, request.guildid());
  const std::uint64_t mayJoin = caller.own.Of<GuildPast>().mayJoin;
  if (!guild) return ERR_GUILD_NOT_EXIST;
  if (mayJoin > caller.now) {
    reply.set_entercdtime(mayJoin);
    return ERR_GUILD_ENTER_CD;
  }
  if (guild->members.size() >= Room(*guild)) return ERR_GUILD_MEMBER_LIMIT;
  if (caller.player.guardianlevel() < guild->neededLevel) return ERR_GUILD_ENTER_CONDITION;
  if (std::ranges::count(guild->applicants, caller.id, &GuildApplicant::id)) return ERR_GUILD_ASK_REPEAT;
  if (guild->isOpen) {
    Join(caller, *guild, caller.id);
    reply.set_guildid(guild->id);
    return SUCCESSED;
  }
  // The limit concerns waiting applications only, so an open guild never reaches this.
  const auto most = static_cast<std::size_t>(Int(Arg(GuildArg::kMaxApplyNum)));
  if (guild->applicants.size() >= most) return ERR_GUILD_ASK_NUM_LIMIT;
  guild->applicants.push_back({caller.id, caller.now});
  return SUCCESSED;
}

ErrorCodeEnum Found(Caller& caller, const GuildCreateRequest& request) {
  if (GuildOf(caller)) return ERR_GUILD_IN;
  // A blank or too wide name gets the same answer as one that is taken.
  if (!Fits(request.name(), GuildArg::kNameLength) || IsNameTaken(caller, request.name())) return ERR_GUILD_NAME_REPEAT;
  if (IsTooLong(request.notice(), GuildArg::kBillboardLength)) return ERR_PARAMS;
  // The last thing that can fail, so nobody pays for a guild that is then refused.
  if (!PayOneOf(caller.player, Arg(GuildArg::kCreateCost))) return ERR_ITEM_INSUFFICIENT;
  Guilds& all = AllGuilds(caller);
  // Adding may move the whole list, so pointers to guilds taken earlier are no longer valid. This
  // reference holds because nothing below adds another guild.
  Guild& guild = all.list.emplace_back();
  guild.id = ++all.last;
  guild.name = request.name();
  guild.notice = request.notice();
  guild.flag = request.pic();
  // Guilds are open by default, but a new one starts closed, and those whom Attract brings wait
  // for the founder's answer.
  guild.isOpen = false;
  Join(caller, guild, caller.id);
  // Join gives the post of Member, so the founder is raised afterwards. The list was empty, which
  // makes the founder its first entry.
  guild.members.front().post = GuildPost::Chairman;
  Attract(caller, guild);
  return SUCCESSED;
}

ErrorCodeEnum Accept(Caller& caller, std::uint64_t applicant) {
  const auto [guild, refusal] = ActIn(caller, GuildArg::kAgreeLimit);
  if (refusal != SUCCESSED) return refusal;
  // Without an application the answer tells two cases apart: the person has a guild by now, or
  // there is nothing to accept.
  if (!std::ranges::count(guild->applicants, applicant, &GuildApplicant::id)) {
    return GuildOfMember(caller, applicant) ? ERR_GUILD_OTHER_IN : ERR_GUILD_ASK_NOT_EXIST;
  }
  if (guild->members.size() >= Room(*guild)) return ERR_GUILD_MEMBER_LIMIT;
  Join(caller, *guild, applicant);
  return SUCCESSED;
}

ErrorCodeEnum Refuse(Caller& caller, std::uint64_t applicant) {
  const auto [guild, refusal] = ActIn(caller, GuildArg::kAgreeLimit);
  if (refusal != SUCCESSED) return refusal;
  const auto count = std::erase_if(guild->applicants, [&](const GuildApplicant& one) { return one.id == applicant; });
  return count ? SUCCESSED : ERR_GUILD_ASK_NOT_EXIST;
}

ErrorCodeEnum Expel(Caller& caller, std::uint64_t id) {
  const auto [guild, refusal] = ActIn(caller, GuildArg::kKickLimit);
  if (refusal != SUCCESSED) return refusal;
  const GuildMember* member = FindMember(*guild, id);
  if (!member) return ERR_GUILD_OTHER_NOT_IN;
  // A smaller value is a higher rank, so only those below the caller can be expelled. Equals are
  // refused, and with them the caller's own id.
  if (member->post <= MemberOf(*guild, caller.id).post) return ERR_GUILD_PEMMISSION;
  Log(caller, *guild, Expelled, {NameOf(caller, id), caller.player.name()});
  Leave(*guild, id);
  return SUCCESSED;
}

ErrorCodeEnum ChangePost(Caller& caller, const GuildOperaTitleRequest& request) {
  const auto [guild, refusal] = ActAsLeader(caller);
  if (refusal != SUCCESSED) return refusal;
  GuildMember* member = FindMember(*guild, request.uid());
  if (!member) return ERR_GUILD_OTHER_NOT_IN;
  if (member->post == GuildPost::Chairman) return ERR_GUILD_PEMMISSION;
  // Type 1 promotes and any other number demotes.
  const bool isPromoted = request.type() == 1, isOfficer = member->post == GuildPost::Officer;
  // Equal values mean that nothing would change: promoting an officer or demoting a member. The
  // leader has been ruled out above, so whoever is not an officer is a member.
  if (isPromoted == isOfficer) return isPromoted ? ERR_GUILD_BE_ELDER : ERR_GUILD_NOT_BE_ELDER;
  const auto officers = std::ranges::count(guild->members, GuildPost::Officer, &GuildMember::post);
  const int most = ConfigUtility::GetGuildlevelData(static_cast<int>(guild->level))->officialNum;
  // Only a promotion needs a free place. With a limit of 2 and two officers a third is refused,
  // while demoting still works.
  if (isPromoted && officers >= most) return ERR_GUILD_MAX_ELDER_COUNT;
  member->post = isPromoted ? GuildPost::Officer : GuildPost::Member;
  Log(caller, *guild, isPromoted ? Promoted : Demoted, {NameOf(caller, request.uid())});
  return SUCCESSED;
}

ErrorCodeEnum HandOver(Caller& caller, std::uint64_t id) {
  const auto [guild, refusal] = ActAsLeader(caller);
  if (refusal != SUCCESSED) return refusal;
  GuildMember* member = FindMember(*guild, id);
  if (!member) return ERR_GUILD_OTHER_NOT_IN;
  if (id == caller.id) return ERR_GUILD_PEMMISSION;
  // The wait belongs to the guild, so a new leader cannot pass it on within a day either.
  if (guild->nextTransfer > caller.now) return ERR_GUILD_MAN_TRANS_CD;
  guild->nextTransfer = caller.now + kBetweenLeaders;
  // The old leader becomes a plain member, which needs no free place among the officers.
  MemberOf(*guild, caller.id).post = GuildPost::Member;
  member->post = GuildPost::Chairman;
  Log(caller, *guild, Transferred, {caller.player.name(), NameOf(caller, id)});
  return SUCCESSED;
}

ErrorCodeEnum Rename(Caller& caller, const std::string& name) {
  const auto [guild, refusal] = ActIn(caller, GuildArg::kEditLimit);
  if (refusal != SUCCESSED) return refusal;
  if (!Fits(name, GuildArg::kNameLength) || IsNameTaken(caller, name)) return ERR_GUILD_NAME_REPEAT;
  if (!Pay(caller.player, Arg(GuildArg::kRenameCost))) return ERR_ITEM_INSUFFICIENT;
  guild->name = name;
  Log(caller, *guild, Renamed, {caller.player.name(), name});
  return SUCCESSED;
}
}  // namespace

Guild* GuildOf(Caller& caller) { return GuildOfMember(caller, caller.id); }

// The id must be that of a member, since the end of the list is not tested.
GuildMember& MemberOf(Guild& guild, std::uint64_t id) {
  return *std::ranges::find(guild.members, id, &GuildMember::id);
}

// Somebody who is not a member may do nothing, whatever the row lists.
bool MayAct(const Guild& guild, std::uint64_t id, GuildArg posts) {
  const auto member = std::ranges::find(guild.members, id, &GuildMember::id);
  return member != guild.members.end() && IntList(Arg(posts)).Contains(static_cast<int>(member->post));
}

// Experience is used up by each level gained, and one call can gain several. If level 1 asks for
// 100 and level 2 for 300, then 450 points lead to level 3 with 50 left. At the highest level the
// points just pile up.
void Strengthen(Guild& guild, std::uint32_t experience, std::uint32_t funds) {
  // Looked up at each call, because the level changes within the loop.
  const auto levelRow = [&] { return ConfigUtility::GetGuildlevelData(static_cast<int>(guild.level)); };
  guild.experience += experience;
  while (static_cast<int>(guild.level) < Int(Arg(GuildArg::kMaxLevel)) &&
         guild.experience >= static_cast<std::uint32_t>(levelRow()->exp)) {
    guild.experience -= static_cast<std::uint32_t>(levelRow()->exp);
    ++guild.level;
  }
  // The cap is that of the level just reached. With a cap of 1000, funds of 900 and 200 more give
  // 1000, while funds of 1200 stay as they are and are not cut down.
  guild.funds = std::max(guild.funds, std::min(guild.funds + funds, static_cast<std::uint32_t>(levelRow()->fundNum)));
}

// ---------------------------------------------------------------------------------------------------------------------

static const Feature guildEntry([](Behaviours& on) {
  on.Always([](Caller& caller) {
    // Comes first because it can let the player into a guild or end the player's own, and the id
    // and the tip below have to show that.
    PassTime(caller);
    Guild* guild = GuildOf(caller);  // others may have accepted or expelled the player
    caller.player.set_guildid(guild ? guild->id : 0);
    // The tip shows only for those who may accept somebody, and goes out when the last application
    // is dealt with.
    SetTip(caller.player, Marks::GuildApply,
           guild && !guild->applicants.empty() && MayAct(*guild, caller.id, GuildArg::kAgreeLimit));
  });

  on.Deleted(&LeaveForGood);

  on.Command<GuildGetInfo>([](Caller& caller, const GuildGetInfoRequest&, GuildGetInfoResponse& reply) {
    Guild* guild = GuildOf(caller);
    if (!guild) return ERR_GUILD_NOT_IN;
    const GuildMember& own = MemberOf(*guild, caller.id);
    *reply.mutable_guild() = RecordOf(caller, *guild);
    reply.set_notice(NoticeOf(caller, *guild));
    reply.set_autoagree(guild->isOpen);
    reply.mutable_myattr()->set_title(static_cast<std::uint32_t>(own.post));
    reply.mutable_myattr()->set_contrib(own.contribution);
    reply.mutable_myattr()->set_action(own.points);
    // This and the two times below are moments and not durations; 0 means that nothing was set.
    reply.set_disbandcdtime(guild->disbandTime);
    reply.set_mailcdtime(guild->nextMail);
    reply.set_mantrancdtime(guild->nextTransfer);
    return SUCCESSED;
  });
  on.Command<GuildGetRecommend>([](Caller& caller, const GuildGetRecommendRequest&, GuildGetRecommendResponse& reply) {
    for (const Guild& guild : AllGuilds(caller).list) *reply.add_guildlist() = RecordOf(caller, guild);
    return SUCCESSED;
  });
  on.Command<GuildSearch>([](Caller& caller, const GuildSearchRequest& request, GuildSearchResponse& reply) {
    for (const Guild& guild : AllGuilds(caller).list) {
      // An id decides alone and the name is then ignored. Only without one does the name count, in
      // upper or lower case.
      const bool isWanted = request.id() ? guild.id == request.id() : HasInAnyCase(guild.name, request.name());
      if (isWanted) *reply.add_guildlist() = RecordOf(caller, guild);
    }
    return SUCCESSED;
  });
  on.Command<GuildAsk>(&Apply);
  on.Command<GuildCreate>(
      [](Caller& caller, const GuildCreateRequest& request, GuildCreateResponse&) { return Found(caller, request); });
  on.Command<GuildExit>([](Caller& caller, const GuildExitRequest&, GuildExitResponse&) {
    Guild* guild = GuildOf(caller);
    if (!guild) return ERR_GUILD_NOT_IN;
    // A leader has to hand over or disband first, so a guild is not left without its head this
    // way.
    if (LeaderOf(*guild) == caller.id) return ERR_GUILD_LEADER_EXIT;
    Log(caller, *guild, Left, {caller.player.name()});
    Leave(*guild, caller.id);
    // Apply refuses only while this lies after now: who leaves at 5000 may join again from 8600
    // on.
    caller.own.Of<GuildPast>().mayJoin = caller.now + kBetweenGuilds;
    return SUCCESSED;
  });
});

static const Feature guildMembers([](Behaviours& on) {
  on.Command<GuildGetPlayers>([](Caller& caller, const GuildGetPlayersRequest&, GuildGetPlayersResponse& reply) {
    const Guild* guild = GuildOf(caller);
    if (!guild) return ERR_GUILD_NOT_IN;
    for (const GuildMember& member : guild->members) {
      Messages::GuildPlayer& record = *reply.add_playerlist();
      *record.mutable_user() = InfoOf(caller, member.id);
      record.mutable_attr()->set_title(static_cast<std::uint32_t>(member.post));
      record.mutable_attr()->set_contrib(member.contribution);
      record.mutable_attr()->set_action(member.points);
    }
    return SUCCESSED;
  });
  on.Command<GuildKick>(
      [](Caller& caller, const GuildKickRequest& request, GuildKickResponse&) { return Expel(caller, request.uid()); });
  on.Command<GuildOperaTitle>([](Caller& caller, const GuildOperaTitleRequest& request, GuildOperaTitleResponse&) {
    return ChangePost(caller, request);
  });
  on.Command<GuildTranLeader>([](Caller& caller, const GuildTranLeaderRequest& request, GuildTranLeaderResponse&) {
    return HandOver(caller, request.uid());
  });

  on.Command<GuildGetAskList>([](Caller& caller, const GuildGetAskListRequest&, GuildGetAskListResponse& reply) {
    const auto [guild, refusal] = ActIn(caller, GuildArg::kAgreeLimit);
    if (refusal != SUCCESSED) return refusal;
    for (const GuildApplicant& applicant : guild->applicants) *reply.add_asklist() = InfoOf(caller, applicant.id);
    return SUCCESSED;
  });
  on.Command<GuildAgreeAsk>([](Caller& caller, const GuildAgreeAskRequest& request, GuildAgreeAskResponse&) {
    return Accept(caller, request.id());
  });
  on.Command<GuildRejectAsk>([](Caller& caller, const GuildRejectAskRequest& request, GuildRejectAskResponse&) {
    return Refuse(caller, request.uid());
  });
  on.Command<GuildRejectAllAsk>([](Caller& caller, const GuildRejectAllAskRequest&, GuildRejectAllAskResponse&) {
    const auto [guild, refusal] = ActIn(caller, GuildArg::kAgreeLimit);
    // The guild may be null if there is a refusal, hence the test. Clearing an empty list
    // succeeds, while Refuse reports an unknown applicant.
    if (refusal == SUCCESSED) guild->applicants.clear();
    return refusal;
  });
});

static const Feature guildOffice([](Behaviours& on) {
  on.Command<GuildModifySetting>(
      [](Caller& caller, const GuildModifySettingRequest& request, GuildModifySettingResponse&) {
        const auto [guild, refusal] = ActIn(caller, GuildArg::kEditLimit);
        if (refusal != SUCCESSED) return refusal;
        // Tested before anything is written, so a refused request leaves all settings as they
        // were. An empty notice is allowed.
        if (IsTooLong(request.notice(), GuildArg::kBillboardLength)) return ERR_PARAMS;
        guild->flag = request.pic();
        guild->notice = request.notice();
        // Opening the guild lets in those who come from now on. Applications that already wait
        // stay in the list until somebody answers them.
        guild->isOpen = request.autoagree();
        guild->neededLevel = request.needlevel();
        return SUCCESSED;
      });
  on.Command<GuildModifyName>([](Caller& caller, const GuildModifyNameRequest& request, GuildModifyNameResponse&) {
    return Rename(caller, request.name());
  });
  on.Command<GuildDisband>([](Caller& caller, const GuildDisbandRequest&, GuildDisbandResponse& reply) {
    const auto [guild, refusal] = ActAsLeader(caller);
    if (refusal != SUCCESSED) return refusal;
    // A second request is refused, so the end cannot be put off by asking again. The guild itself
    // goes on until PassTime finds the time reached.
    if (guild->disbandTime) return ERR_GUILD_IN_DISBAND;
    guild->disbandTime = caller.now + kBeforeDisbanding;
    reply.set_disbandcdtime(guild->disbandTime);
    return SUCCESSED;
  });
  on.Command<GuildCancelDisband>([](Caller& caller, const GuildCancelDisbandRequest&, GuildCancelDisbandResponse&) {
    const auto [guild, refusal] = ActAsLeader(caller);
    if (refusal != SUCCESSED) return refusal;
    // Sets the time to 0 and judges by the old value, so cancelling twice fails the second time.
    return std::exchange(guild->disbandTime, 0) ? SUCCESSED : ERR_GUILD_NOT_IN_DISBAND;
  });
  on.Command<GuildSendMail>([](Caller& caller, const GuildSendMailRequest& request, GuildSendMailResponse& reply) {
    const auto [guild, refusal] = ActIn(caller, GuildArg::kMailLimit);
    if (refusal != SUCCESSED) return refusal;
    if (guild->nextMail > caller.now) return ERR_GUILD_MAIL_CD;
    if (!Fits(request.title(), GuildArg::kMailThemeLength) || !Fits(request.content(), GuildArg::kMailContentLength)) {
      return ERR_PARAMS;
    }
    for (const GuildMember& member : guild->members) {
      // The sender is not left out and gets the letter too.
      if (!LivesHere(caller, member.id)) SendLetter(caller, member.id, request.title(), request.content());
    }
    // The wait belongs to the guild: after one letter, nobody else with the right to write can
    // send another for an hour.
    guild->nextMail = caller.now + kBetweenMails;
    reply.set_mailcdtime(guild->nextMail);
    return SUCCESSED;
  });
  on.Command<GuildGetLogs>([](Caller& caller, const GuildGetLogsRequest&, GuildGetLogsResponse& reply) {
    const Guild* guild = GuildOf(caller);
    if (!guild) return ERR_GUILD_NOT_IN;
    // Goes from the oldest event to the newest, at most the 60 that Log keeps.
    for (const GuildEvent& event : guild->events) {
      Messages::GuildLog& record = *reply.add_loglist();
      record.set_type(event.type);
      record.set_time(event.time);
      for (const std::string& name : event.names) record.add_arglist(name);
    }
    return SUCCESSED;
  });
});
