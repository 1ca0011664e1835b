#pragma once
// Types of the client for GMI Cloud, which generates videos. A worker polls it for our jobs there.
#include "api_clients/api_failure.h"
#include "lib/text/text.h"

struct GmiCloudApiKey {
  explicit GmiCloudApiKey(std::string_view key) : text(trim(key)) {}
  std::string text;
};

struct GmiCloudError : ApiFailure {
  GmiCloudError(ApiFailure failure) : ApiFailure(std::move(failure)) {}
  std::string display() const { return debug(); }
};
