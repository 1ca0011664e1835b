#pragma once
// For accounts that come about without their owner choosing a name or an address.
#include <string>

std::string generate_random_username();         // "SunnyOtter4830172"; may hold capitals and underscores
std::string generate_random_synthetic_email();  // to which no mail can be sent
