#pragma once
// Names and addresses for accounts whose owner didn't choose any.
#include <string>

std::string generate_random_username();         // "SunnyOtter4830172"; may contain capitals and underscores
std::string generate_random_synthetic_email();  // can't receive mail
