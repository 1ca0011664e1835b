#pragma once
// Everything that handlers share: connections, clients, caches and settings. It is created once at startup (see
// startup/setup_dependencies). From then on it is read-only, except for the members that are thread-safe.
#include "api_clients/bucket_client/bucket_client.h"
#include "api_clients/cloud_storage/legacy_bucket_client.h"
#include "api_clients/fal_client/webhook_keys.h"
#include "api_clients/provider_settings.h"
#include "lib/bootstrap/server_environment.h"
#include "lib/caching/arc_ttl_sieve.h"
#include "lib/caching/redis_caching/redis_ttl_cache.h"
#include "lib/domains/third_party_url_redirector.h"
#include "lib/elasticsearch/elasticsearch.h"
#include "lib/files/scoped_temp_dir.h"
#include "lib/metrics/metrics.h"
#include "lib/mysql/mysql.h"
#include "lib/opaque_cursors/opaque_cursors.h"
#include "lib/pager/pager.h"
#include "lib/redis/redis.h"
#include "lib/request_filters/cidr_ban_list.h"
#include "lib/request_filters/ip_ban_list.h"
#include "lib/session_cookies/http_user_session_manager.h"
#include "service/web/lumora_web/http_server/bans/troll_user_ban_list.h"
#include "service/web/lumora_web/http_server/common_responses/media_links.h"
#include "service/web/lumora_web/http_server/cookies/avt_cookie_manager.h"
#include "service/web/lumora_web/http_server/rate_limiter/redis_rate_limiter.h"
#include "service/web/lumora_web/http_server/session/internal_api_key.h"
#include "service/web/lumora_web/http_server/session/session_checker.h"
#include "service/web/lumora_web/state/cached_tts_categories.h"
#include "service/web/lumora_web/state/certs/google_sign_in_cert.h"
#include "service/web/lumora_web/state/health_check_status.h"
#include "service/web/lumora_web/state/model_token_to_info_cache.h"
#include "service/web/lumora_web/state/owed_refunds.h"
#include "service/web/lumora_web/state/premium_plans.h"
#include "service/web/lumora_web/state/static_api_tokens.h"
#include "service/web/lumora_web/state/static_feature_flags.h"

class VoiceListCache;

struct EnvConfig {
  std::string cookie_domain;
  bool cookie_secure = true;
  std::string website_homepage_redirect, community_chat_url;
  std::string murmela_website_url, zentile_website_url;
};

struct PagingFlags {
  bool is_paging_enabled = false, is_paging_for_500s_enabled = false;
};

// The bodies of responses, by the query of the request.
using ReplyCache = ArcTtlSieve<std::string, std::string>;

// The dashboards with business figures that staff can open at Databox.
struct Dashboards {
  std::optional<std::string> databox_daus, databox_daily_generations;  // their ids at Databox
};

struct GoogleSignIn {
  GoogleSignInCert certs;
  GoogleTokenRules rules;
};

struct StripeAccounts;

class ServerState {
 public:
  // The environment.
  ServerEnvironment server_environment;
  std::string hostname, build_sha;
  DateTime started_at;
  EnvConfig env_config;
  ThirdPartyUrlRedirector url_redirector;
  StaticFeatureFlags feature_flags;

  // Storage.
  mysql::Pool mysql;
  redis::Pool redis;
  RedisTtlCache redis_cache;
  LegacyBucketClient public_bucket;
  MediaHost media_host;
  // Replaces the origin of media URLs in the unified API. No setting sets this.
  std::optional<std::string> media_cdn_override = {};
  std::optional<BucketClient> partner_video_bucket;
  elasticsearch::Client elasticsearch;
  ScopedTempDirCreator temp_dirs;
  ModelTokenToInfoCache model_token_to_info = {};
  SingleItemTtlCache<CategoryList> category_list;
  SingleItemTtlCache<ModelTokensByCategoryToken> category_assignments;
  std::shared_ptr<const VoiceListCache> voice_list;
  ReplyCache featured_media_files;

  // Callers.
  CookieSettings cookie_settings;
  HttpUserSessionManager session_cookies;
  AvtCookieManager visitor_cookies;
  SessionChecker session_checker;
  PremiumPlans premium_plans;
  std::set<InternalApiKey> internal_api_keys;
  StaticApiTokens static_api_tokens;
  RedisRateLimiters rate_limiters;
  CidrSet cidr_bans;
  IpBanList ip_bans;
  TrollUserBanList troll_bans;
  SortKeyCrypto sort_key_crypto;
  OpaqueCursorEncoderV2 cursor_encoder;

  // Operation.
  http::Middleware disabled_endpoint_filter;
  HealthCheckStatus database_health = {};
  PagingFlags paging;
  Pager pager;
  MetricsCollector metrics;
  Dashboards dashboards;

  // Third parties, see startup/setup_providers.
  ProviderSettings fal = {}, beeble = {}, gmi_cloud = {}, grok = {}, world_labs = {}, email = {};
  FalWebhookKeys fal_webhook_keys = FalWebhookKeys(std::nullopt);
  GoogleSignIn google_sign_in = {};
  std::shared_ptr<const StripeAccounts> stripe = {};
  std::string openai_api_key = {};  // fal passes it on to OpenAI
  VezeroSettings vezero = {};

  // Money.
  OwedRefunds owed_refunds = {};
};
