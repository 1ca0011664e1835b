#pragma once
// Lets tests connect to a host with two addresses.
#include <string>

// Returns the URL with a host name in place of 127.0.0.1. The name leads to 127.0.0.2 and then to 127.0.0.1.
std::string with_two_addresses(std::string url);

// Makes 127.0.0.2 dead for the port of a URL: the system neither accepts nor refuses connections.
class DeadAddress {
 public:
  explicit DeadAddress(const std::string& url);
  ~DeadAddress();
  DeadAddress(const DeadAddress&) = delete;

 private:
  int listener_, client_;
};
