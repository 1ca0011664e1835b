// Endpoints that the desktop app of the older voice site still calls. Its reports are discarded, and the content for it
// is built in here.
#include "lib/text/text.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/state/server_state.h"

namespace {

enum class EventLevel : uint8_t { Info, Warning, Error };
// Must list the words in the order of the enumerators above.
constexpr auto words_of(EventLevel) { return words("info", "warning", "error"); }

struct AppAnalyticsReport {
  std::string event_type;
  EventLevel event_level;
  std::string event_payload;
  uint64_t event_timestamp;
};

struct PostAppAnalyticsRequest {
  std::string idempotency_token, program_name, program_installation_uuid;
  std::optional<std::string> maybe_user_token;
  std::vector<AppAnalyticsReport> reports;
};

// The request has no parameter name because nothing in it is used. Its type still defines the
// format of the reports.
Result<SimpleGenericJsonSuccess, CommonWebError> post_app_analytics(Call& call, PostAppAnalyticsRequest) {
  // Only an error in the session lookup ends the request. Whether a user was found isn't checked,
  // so reports without a session succeed too.
  TRY(find_user_session(call));
  return SimpleGenericJsonSuccess{};
}

struct AppNewsItem {
  std::string title, full_text_markdown, full_text_html;
  std::optional<std::string> maybe_primary_link;
  // Evaluated whenever an item is built without dates, as get_app_news does. Each response
  // therefore shows its news as created at the time of the request.
  DateTime created_at = utc_now(), updated_at = utc_now();
};

struct AppNewsResponse {
  bool success = true;
  std::vector<AppNewsItem> news_items;
};

Result<AppNewsResponse, CommonWebError> get_app_news(Call& call) {
  // The same text fills both the Markdown and the HTML field, so it must read the same in both and
  // should contain no markup or characters that need escaping.
  auto item = [&](const char* title, const char* text) {
    return AppNewsItem{title, text, text, call.server.env_config.murmela_website_url};
  };
  return AppNewsResponse{
      .news_items = {
          item("New voices coming soon!", "We have a bunch of new voices coming soon, so stay tuned!"),
          item("Thanks for downloading!", "Thanks for downloading our app! We promise much more is on the way!")}};
}

struct AppModelDownloadsItem {
  std::string title, download_url;
  DateTime created_at = utc_now(), updated_at = utc_now();
};

struct AppModelDownloadsResponse {
  bool success = true;
  std::vector<AppModelDownloadsItem> models;
};

// The download addresses are the configured websites, not model files. The items leave out their
// dates, so these are the time of the request, as with the news.
Result<AppModelDownloadsResponse, CommonWebError> get_app_model_downloads(Call& call) {
  const auto& config = call.server.env_config;
  return AppModelDownloadsResponse{
      .models = {{"Mario", config.murmela_website_url}, {"President Talvoran", config.zentile_website_url}}};
}

struct AppSubscription {
  PaymentsNamespace subscription_namespace;
  std::string subscription_product_slug;
  DateTime subscription_expires_at;
};

// A feature is either a switch or an amount. features_of sets just one of the two values, and
// OmitEmpty is there to keep the other out of the JSON.
struct AppFeature {
  std::string key;
  reflect::OmitEmpty<bool> is_enabled;
  reflect::OmitEmpty<uint64_t> quantity;
};

struct AppPlansResponse {
  bool success = true;
  std::vector<AppSubscription> subscriptions;
  std::vector<AppFeature> features;
};

// Depends on the user's name instead of a plan, so that the app can be tested with any of these features.
std::vector<AppFeature> features_of(std::string_view username) {
  // No ending here is also the ending of another, so a name matches one of them at most and never
  // gets two download limits.
  static constexpr std::pair<std::string_view, uint64_t> downloads_by_ending[] = {
      {"some", 10}, {"more", 25}, {"most", 50}};
  // Lower case makes the rules independent of how the name is written. For example, "TimeForMost"
  // becomes "timeformost", which gets no_time_limit from its start and 50 downloads from its end.
  auto name = to_lower(username);
  std::vector<AppFeature> features;
  if (name.starts_with("time")) features.push_back({.key = "no_time_limit", .is_enabled = true});
  for (auto [ending, downloads] : downloads_by_ending)
    if (name.ends_with(ending)) features.push_back({.key = "number_of_downloads_supported", .quantity = downloads});
  return features;
}

Result<AppPlansResponse, CommonWebError> get_app_plans(Call& call) {
  auto user = TRY(find_user_session_extended(call));
  // Without a session the answer is still a success, with empty lists, so the app needs no special
  // case for users who aren't logged in.
  if (!user) return AppPlansResponse{};
  AppPlansResponse response{.features = features_of(user->username)};
  // The subscriptions are the real ones from the session, while the features above come from the
  // name alone. The two lists can therefore disagree.
  for (const auto& plan : user->subscription_plans)
    response.subscriptions.push_back(
        {plan.subscription_namespace, plan.subscription_product_slug, plan.subscription_expires_at});
  return response;
}

}  // namespace

http::Response post_app_analytics_handler(Call& call) { return answer(call, post_app_analytics); }
http::Response get_app_news_handler(Call& call) { return answer(call, get_app_news); }
http::Response get_app_model_downloads_handler(Call& call) { return answer(call, get_app_model_downloads); }
http::Response get_app_plans_handler(Call& call) { return answer(call, get_app_plans); }
