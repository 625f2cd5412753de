#pragma once
#include <string>
#include <vector>

#include "base/json.h"

// What is set where the client is installed, not by its players: which servers it speaks to, and under which name. All
// can stand in a file "settings.json" beside the game data.
struct ClientSettings {
  std::string gameId = "dev";  // a part of the addresses below
  int channelId = 1;           // through which the client was distributed
  std::string optionChannel = "1";
  std::vector<std::string> resourceServers;  // base addresses, tried in turn; none: the one that comes with the client
  std::string gameServer;                    // in place of the one that the server list names
  std::vector<std::string> roomServers;      // hosts to which players may invite others; the game server names more

  // The service that checks what players type. The secret signs requests.
  std::string textCheckAddress, textCheckAppId, textCheckSecret;

  std::string customerService;                    // its web page
  std::string communityGroup;                     // the key by which players join it
  std::string communitySite;                      // without a path
  std::string questionnaire;                      // its web page
  std::string lotteryRates;                       // the web page with the odds of the lottery
  std::vector<int> reviewWaits{0, 10080, 43200};  // minutes before the first, second and third plea for a review

  bool tutorial = true;  // new players are led through their first steps

  // Speaks to servers on other machines without encryption: for networks that are safe by other means.
  bool allowPlainHttp = false;
};
JSON_FIELDS(ClientSettings, gameId, channelId, optionChannel, resourceServers, gameServer, roomServers,
            textCheckAddress, textCheckAppId, textCheckSecret, customerService, communityGroup, communitySite,
            questionnaire, lotteryRates, reviewWaits, tutorial, allowPlainHttp)

inline constexpr const char* kClientVersion = "1028";
inline constexpr int kBuildNumber = 7;
