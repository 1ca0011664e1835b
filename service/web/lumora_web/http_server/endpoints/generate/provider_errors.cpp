/*
 * Turns errors of the providers and of the router into the CommonWebError that a client gets. For
 * a failed request, map_router_error_to_web_error() looks inside the router's error for a
 * provider's own error and passes it to that provider's function. Refused orders take a separate
 * path that looks at the router's kind alone. What no case picks out is converted to
 * CommonWebError as it is.
 */
#include "service/web/lumora_web/http_server/endpoints/generate/provider_errors.h"

// The three cases have fixed texts that tell the user what to change, so the provider's own
// wording isn't shown for them.
CommonWebError map_vezero_web_error_to_web_error(const VezeroWebError& error) {
  switch (error.kind) {
    case VezeroWebError::Kind::VideoGenerationViolation:
      return CommonWebError::bad_input(
          "The generation request was flagged as a content violation. Please adjust your prompt or input media and try "
          "again.");
    case VezeroWebError::Kind::PromptIsTooLong:
      return CommonWebError::bad_input(
          "The prompt is too long. Please shorten it below 10,000 characters and try again.");
    case VezeroWebError::Kind::TooManyUrls:
      return CommonWebError::bad_input("Too many input files were attached. Please remove some and try again.");
    default: return error;
  }
}

// The policy check must come before the status check. Otherwise a rejection sent with status 403
// would become a bare Forbidden and lose its reason.
CommonWebError classify_worldlabs_error(const WorldLabsError& error) {
  if (error.kind == WorldLabsError::Kind::NsfwContentPolicyRejected)
    return CommonWebError::content_policy_rejected(error.message.empty() ? "Content rejected by policy"
                                                                         : error.message);
  if (error.status == 403) return CommonWebError::Forbidden;
  return error;
}

// provider_error() gives null when the cause is of another type, so each test falls through to the
// next.
CommonWebError map_router_error_to_web_error(const ZentileRouterError& error) {
  if (auto* cause = error.provider_error<VezeroWebError>()) return map_vezero_web_error_to_web_error(*cause);
  if (auto* cause = error.provider_error<WorldLabsError>()) return classify_worldlabs_error(*cause);
  return error;
}

CommonWebError map_refused_order_to_web_error(const ZentileRouterError& error) {
  switch (error.kind) {
    case ZentileRouterError::Kind::ImpossibleOrder:
    case ZentileRouterError::Kind::InvalidInput:
    case ZentileRouterError::Kind::UnusablePrompt: return CommonWebError::bad_input(error.message);
    default: return error;
  }
}
