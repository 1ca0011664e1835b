#pragma once
// Everything that handlers share: connections, clients, caches and settings. Built once at start-up (see
// startup/setup_dependencies) and read-only from then on, but for the parts that guard themselves.
#include "api_clients/bucket_client/bucket_client.h"
#include "api_clients/cloud_storage/legacy_bucket_client.h"
#include "lib/bootstrap/server_environment.h"
#include "lib/caching/redis_caching/redis_ttl_cache.h"
#include "lib/metrics/metrics.h"
#include "lib/mysql/mysql.h"
#include "lib/opaque_cursors/opaque_cursors.h"
#include "lib/pager/pager.h"
#include "lib/redis/redis.h"
#include "lib/request_filters/ip_ban_list.h"
#include "lib/session_cookies/http_user_session_manager.h"
#include "service/web/lumora_web/http_server/cookies/avt_cookie_manager.h"
#include "service/web/lumora_web/http_server/session/internal_api_key.h"
#include "service/web/lumora_web/http_server/session/session_checker.h"
#include "service/web/lumora_web/state/health_check_status.h"
#include "service/web/lumora_web/state/static_feature_flags.h"

struct EnvConfig {
  std::string cookie_domain;
  bool cookie_secure = true;
  std::string website_homepage_redirect;
};

struct PagingFlags {
  bool is_paging_enabled = false, is_paging_for_500s_enabled = false;
};

struct FalSettings {
  std::string api_key, webhook_url;
};

class ServerState {
 public:
  // Where the server runs.
  ServerEnvironment server_environment;
  std::string hostname, build_sha;
  DateTime started_at;
  EnvConfig env_config;
  StaticFeatureFlags feature_flags;

  // Stores.
  mysql::Pool mysql;
  redis::Pool redis;
  RedisTtlCache redis_cache;
  LegacyBucketClient public_bucket;
  std::optional<BucketClient> partner_video_bucket;

  // Callers.
  HttpUserSessionManager session_cookies;
  AvtCookieManager visitor_cookies;
  SessionChecker session_checker;
  std::set<InternalApiKey> internal_api_keys;
  IpBanList ip_bans;
  SortKeyCrypto sort_key_crypto;
  OpaqueCursorEncoderV2 cursor_encoder;

  // Operation.
  HealthCheckStatus database_health;
  PagingFlags paging;
  Pager pager;
  MetricsCollector metrics;

  // Outside services.
  FalSettings fal;
  std::string email_api_key;
};
