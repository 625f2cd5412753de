#pragma once
#include <atomic>
#include <map>
#include <string>

#include "config/server_list.h"
#include "servers/local_server.h"

// The resource server that comes with the client: the list of servers, enciphered as the client reads it, the archives
// of patches, and the notices that the login screen shows. It offers what was packed from data/server (build/*/server):
//
//   serverList.json   the list; {0} stands for this server's address, {1} for the game server's
//   patch/*.zip       the archives of the patch, whose version is their number
//   *.json            documents, fetched by their names

// What it does wrong, so that one can see how the client takes it. Each goes away after the first time.
enum class ResourceFault {
  None,
  Withdrawal,   // the list says that this version is out of service
  Maintenance,  // or that the servers are
  NewVersion,   // or that the store has a newer client
  Down,         // the connection breaks instead of a list
  Garbage,      // an error page comes instead of a list
  WrongMd5,     // an archive arrives damaged
  CutOff,       // the connection breaks in the middle of an archive
  DeadRegion    // the list has a second region, in which nobody answers
};

class ResourceServer {
 public:
  ResourceServer(const std::string& folder, std::string gameServerUrl, int port = 0,
                 ResourceFault fault = ResourceFault::None);

  std::string Url() const { return line_.Url() + "/res/"; }  // as ClientSettings::resourceServers has it

  static ResourceFault FaultNamed(std::string_view name);  // "wrong-md5"; throws for one that isn't known
  static std::string FaultNames();

 private:
  void ReadList(const std::string& folder, const std::string& gameServerUrl);
  void OnServerList(httplib::Response& response);
  void OnArchive(const std::string& name, httplib::Response& response);
  bool Takes(ResourceFault fault);  // whether it is to happen now

  ServerInfoList list_;
  std::map<std::string, std::string> archives_;   // by file name
  std::map<std::string, std::string> documents_;  // by file name
  std::atomic<ResourceFault> fault_;
  LocalServer line_;  // the last one, so that nobody is answered from what has gone
};
