#pragma once
// World Labs makes worlds of Gaussian splats. That takes minutes: the operation's id is what a world is found by later.
#include "api_clients/provider_settings.h"
#include "lib/result/result.h"

struct WorldLabsModel {
  std::string_view api_name;
  uint64_t credits;  // World Labs' own, for a world made from a prompt or from one image
  constexpr uint64_t cost_in_cents() const { return credits * 8 / 100; }
};
namespace world_labs_models {
inline constexpr WorldLabsModel marble_0p1_mini{"marble-1.0-draft", 230}, marble_0p1_plus{"marble-1.0", 1580};
}

struct WorldPrompt {  // either or both
  std::optional<std::string> text, image_url;
};

struct WorldLabsError {
  enum class Kind : uint8_t {
    InsufficientCredits,  // ours at World Labs
    NsfwContentPolicyRejected,
    UncategorizedBadResponseWithStatusAndBody,
    ResponseParseErrorWithBody,
    HttpError
  };
  Kind kind;
  std::string message;  // what World Labs answered, except for the last
  int status = 0;
  std::string display() const;
};

// Gives the operation's id. One request, without a time limit and never repeated: hold no database connection
// meanwhile.
Result<std::string, WorldLabsError> generate_world(const ProviderSettings& world_labs, const WorldLabsModel& model,
                                                   const WorldPrompt& prompt);
