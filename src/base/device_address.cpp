#include "base/device_address.h"

#include <arpa/inet.h>
#include <ifaddrs.h>
#include <netinet/in.h>

#include <string_view>

std::string IPManager::GetIP(ADDRESSFAM family) {
  const int wanted = family == ADDRESSFAM::IPv4 ? AF_INET : AF_INET6;
  ifaddrs* list = nullptr;
  if (getifaddrs(&list) != 0) return {};
  std::string found;
  std::string_view interface;  // that `found` belongs to
  for (const ifaddrs* entry = list; entry; entry = entry->ifa_next) {
    if (!entry->ifa_addr || entry->ifa_addr->sa_family != wanted || interface == entry->ifa_name) continue;
    const void* address =
        wanted == AF_INET ? static_cast<const void*>(&reinterpret_cast<const sockaddr_in*>(entry->ifa_addr)->sin_addr)
                          : &reinterpret_cast<const sockaddr_in6*>(entry->ifa_addr)->sin6_addr;
    char text[INET6_ADDRSTRLEN];
    if (!inet_ntop(wanted, address, text, sizeof text)) continue;
    found = text;
    interface = entry->ifa_name;
  }
  freeifaddrs(list);
  return found;
}
