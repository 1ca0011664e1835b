#include "api_clients/zentile/zentile_router/refusals.h"

namespace zentile_router {

using Kind = ZentileRouterError::Kind;

Refusal client_error(std::string message) { return fail(ZentileRouterError{Kind::Client, std::move(message)}); }

Refusal impossible_order(std::string message) {
  return fail(ZentileRouterError{Kind::ImpossibleOrder, std::move(message)});
}

Refusal invalid_input(std::string message) { return fail(ZentileRouterError{Kind::InvalidInput, std::move(message)}); }

Refusal unsupported(std::string_view field, std::string_view value) {
  return impossible_order(fmt::format("Model does not support '{}' for field '{}'", value, field));
}

Refusal unsupported_pair(std::string_view medium, std::string_view model, RouterProvider provider) {
  return fail(ZentileRouterError{
      Kind::UnsupportedProviderAndModelForNewApi,
      fmt::format("{} generation for model `{}` is not supported for provider {}", medium, model, provider)});
}

Refusal fal_only_supports_urls() {
  return client_error("Fal only supports image URLs for image inputs, not media tokens");
}

Refusal zentile_only_supports_media_tokens() {
  return client_error(
      "ZenTile only supports media tokens for image inputs; upload the image first to obtain a media token");
}

RouterResult<void> reject_present(const reflect::Type& builder_type, const void* builder,
                                  std::initializer_list<const void*> options) {
  for (const void* option : options) {
    size_t offset = static_cast<const char*>(option) - static_cast<const char*>(builder);
    const auto& field = *std::ranges::find(builder_type.fields, offset, &reflect::Field::offset);
    if (const void* value = field.type().get(option))
      return unsupported(field.name, reflect::debug(field.type().element(), value));
  }
  return {};
}

}  // namespace zentile_router
