/*
 * Builds the ServerState from environment variables, configuration files and connections. The
 * small functions each prepare one part, and setup_dependencies calls them, hands shared parts
 * such as the MySQL pool to the objects that use them, and then moves everything into the state.
 * Parts that the server needs are wrapped in TRY, so the first error among them ends startup,
 * while optional parts log the problem and fall back to an empty value. Providers and the limit
 * for anonymous callers come last, because they work on the finished state.
 */
#include "service/web/lumora_web/startup/setup_dependencies.h"

#include "api_clients/cloud_storage/bucket_from_env.h"
#include "api_clients/datadog_client/datadog_client.h"
#include "api_clients/rootly_client/rootly_client.h"
#include "lib/easyenv/env.h"
#include "lib/files/filesys/filesys.h"
#include "lib/files/list_file.h"
#include "lib/log/log.h"
#include "lib/request_filters/disabled_endpoints.h"
#include "lib/runtime/anonymous_callers.h"
#include "lib/shared_env_var_config/shared_env_var_config.h"
#include "lib/text/text.h"
#include "lib/time/time.h"
#include "lib/toml/read_toml_file.h"
#include "lib/url_utils/url.h"
#include "service/web/lumora_web/startup/setup_providers.h"
#include "service/web/lumora_web/state/cached_voice_list.h"

// Creates the pool and opens a connection at once, so that a wrong address is reported at startup.
static Result<mysql::Pool> setup_mysql() {
  // A value that get_env_num rejects ends startup. The default is for a variable that isn't set.
  auto max_connections = TRY(get_env_num<uint32_t>("MYSQL_MAX_CONNECTIONS", 50));
  auto min_connections = TRY(get_env_num<uint32_t>("MYSQL_MIN_CONNECTIONS", 3));
  mysql::Pool pool({
      .url = env_get_mysql_connection_string_or_default(),
      .max_connections = max_connections,
      .min_connections = min_connections,
      .acquire_timeout = get_env_duration_seconds_or_default("MYSQL_ACQUIRE_TIMEOUT_SECONDS", std::chrono::seconds(10)),
  });
  // Only a possible error matters here; the connection itself isn't used.
  TRY(pool.acquire());
  return pool;
}

// The paths of searches are appended to this URL.
static Result<elasticsearch::Client> setup_elasticsearch() {
  auto text = get_env_string_or_default("ELASTICSEARCH_URL", "http://localhost:9200");
  auto url = Url::parse(text);
  if (!url || (url->scheme != "http" && url->scheme != "https") || text.find_first_of("?#") != text.npos)
    return fail("ELASTICSEARCH_URL can't be used: it must have the form http[s]://[user:password@]host:port[/path]");
  return elasticsearch::Client{std::move(text)};
}

// Session cookies and visitor cookies are both signed with this secret. A new secret therefore
// invalidates the cookies that browsers already hold.
static Result<JwtSigner> setup_cookie_signer() {
  auto signer = JwtSigner::from_secret(TRY(get_env_string_required("COOKIE_SIGNING_SECRET")));
  if (!signer) return fail("COOKIE_SIGNING_SECRET can't be used", signer.error());
  return *std::move(signer);
}

static CookieSettings cookie_settings(const EnvConfig& config) {
  CookieSettings settings{.domain = config.cookie_domain, .secure = config.cookie_secure};
  // The text stays in a variable for the whole loop, because the pieces may point into it.
  auto sites = get_env_string_or_default("COOKIE_SITE_DOMAINS", "");
  for (auto site : comma_separated(sites)) settings.site_domains.emplace_back(site);
  return settings;
}

// Returns nullopt if the bucket isn't configured, because the server can run without it.
static std::optional<BucketClient> setup_partner_video_bucket() {
  // The settings are passed on even if they are absent, so that build() reports missing and
  // invalid ones in the same way, and one branch below handles both.
  auto client =
      BucketClientBuilder{
          .access_key = get_env_string_optional("PARTNER_BUCKET_ACCESS_KEY"),
          .secret_key = get_env_string_optional("PARTNER_BUCKET_SECRET_KEY"),
          .region_name = get_env_string_optional("PARTNER_BUCKET_REGION_NAME"),
          .bucket_name = get_env_string_optional("PARTNER_BUCKET_NAME"),
          .endpoint = get_env_string_optional("PARTNER_BUCKET_ENDPOINT_URL"),
      }
          .build();
  if (client) return *std::move(client);
  log_warn("Disabled the bucket for partner videos, because its settings are missing or invalid: {}",
           client.error().display());
  return std::nullopt;
}

static std::set<InternalApiKey> setup_internal_api_keys() {
  // Only the name of the setting and the number of keys are logged, because the keys are secrets.
  constexpr const char* setting = "INTERNAL_API_KEYS";
  auto keys = InternalApiKey::parse_comma_separated_list(get_env_string_or_default(setting, ""));
  if (keys.empty()) log_warn("{} is unset or empty; internal worker endpoints will reject all requests.", setting);
  else log_info("Loaded {} accepted internal API key(s).", keys.size());
  return keys;
}

// Returns no tokens if their file can't be read, because the server can run without them.
static StaticApiTokens read_static_api_tokens() {
  // The default path is relative, so it depends on the directory in which the server is started.
  // The same holds for the other defaults that begin with "./".
  auto path = get_env_string_or_default("STATIC_API_TOKENS_CONFIG_FILE", "./configs/static_api_tokens.toml");
  auto tokens = read_toml_file_to_struct<StaticApiTokens>(path);
  if (tokens) return *std::move(tokens);
  log_error("Error reading static API tokens config file: {}", tokens.error().debug());
  return {};
}

// Reads a file that the server needs. Startup fails if it can't be read. Without the lists of bans, for example, the
// server would accept banned callers.
template <class Content>
static Result<Content> read_file_of(const char* setting, std::string_view default_path,
                                    Result<Content> (*read)(const std::filesystem::path&)) {
  auto path = get_env_string_or_default(setting, default_path);
  auto content = read(path);
  // The message names the variable and the path that was tried, since the path may come from
  // either the environment or the default. The reader's own error is attached as the cause.
  if (!content) return fail(fmt::format("{} can't be read from {}", setting, path), std::move(content.error()));
  return content;
}

static Result<IpBanList> read_ip_bans() {
  auto addresses = TRY(read_file_of("BANNED_IP_ADDRESSES_FILE", "./includes/container_includes/banned_ip_addresses.txt",
                                    read_list_file));
  IpBanList bans;
  bans.add_set("STATIC_IP_BAN_LIST", IpSet(addresses.begin(), addresses.end()));
  return bans;
}

// Treats a blank value like an unset one: "  " gives nullopt, and " 12 " gives "12". The string is
// built before the temporary from value_or() is destroyed, so the trimmed text can't dangle.
static std::optional<std::string> dashboard_id(const char* name) {
  std::string id(trim(get_env_string_optional(name).value_or("")));
  return id.empty() ? std::nullopt : std::optional(id);
}

// By default, the cache has room for 25 replies and keeps them for 60 seconds. A size that can't
// be used ends startup through TRY.
static Result<ReplyCache> setup_featured_media_files() {
  return ReplyCache::with_capacity_and_ttl_duration(
      TRY(get_env_num<size_t>("FEATURED_MEDIA_FILES_CACHE_SIZE", 25)),
      get_env_duration_seconds_or_default("FEATURED_MEDIA_FILES_TTL_SECONDS", std::chrono::seconds(60)));
}

static Dashboards setup_dashboards() {
  Dashboards dashboards{.databox_daus = dashboard_id("DATABOX_DASHBOARD_DAUS"),
                        .databox_daily_generations = dashboard_id("DATABOX_DASHBOARD_DAILY_GENERATIONS")};
  // Logs only whether the IDs are set, not the IDs themselves.
  log_info("Databox dashboards configured: daus={}, daily_generations={}", dashboards.databox_daus.has_value(),
           dashboards.databox_daily_generations.has_value());
  return dashboards;
}

// Trimming removes the line break with which such a file usually ends. Without the file, the
// result is "unknown", but an empty file gives an empty string.
static std::string read_build_sha() {
  auto text = filesys::file_read_bytes("/GIT_SHA");
  return text ? std::string(trim(*text)) : "unknown";
}

// Limits how often the anonymous callers at each address may make the server call third parties. Providers whose
// signature is valid are not anonymous.
static void limit_third_party_calls(const RedisRateLimiter& limiter) {
  // The closure holds its own copy of the limiter, so it doesn't depend on how long the argument
  // lives. The address is read anew at each call, from the values of the task that is running
  // then. If it were read here, at startup, all callers would share one address.
  runtime::limit_anonymous_callers(
      [=] { return limiter.rate_limit_client(runtime::task_values().caller.address).has_value(); });
}

// The caller becomes the owner of the state. If a step fails, the parts built so far are destroyed
// on return, and the caller gets that step's error.
Result<std::unique_ptr<ServerState>> setup_dependencies(const ContainerEnvironment& container) {
  auto mysql = TRY(setup_mysql());
  auto redis_url = TRY(get_env_string_required("REDIS_0_URL"));
  redis::Pool redis({.url = redis_url});
  // Reads and writes of the cache give up early, because the database has everything that the cache contains.
  redis::Pool cache_server({.url = redis_url,
                            .acquire_timeout = std::chrono::seconds(1),
                            .command_timeout = std::chrono::milliseconds(500)});
  // The cache gets both pools for the same server: the one with short timeouts, and the one with
  // the usual settings.
  RedisTtlCache redis_cache(cache_server, redis,
                            get_env_duration_seconds_or_default("REDIS_CACHE_TTL_SECONDS", std::chrono::seconds(60)));
  auto elasticsearch = TRY(setup_elasticsearch());

  // Cookies are secure unless COOKIE_SECURE says otherwise. A site that is served without HTTPS
  // has to turn this off, because browsers reject secure cookies from there.
  EnvConfig env_config{
      .cookie_domain = get_env_string_or_default("COOKIE_DOMAIN", ""),
      .cookie_secure = get_env_bool_or_default("COOKIE_SECURE", true),
      .website_homepage_redirect = get_env_string_or_default("WEBSITE_HOMEPAGE_REDIRECT", "/"),
      .community_chat_url = get_env_string_or_default("COMMUNITY_CHAT_URL", "https://discord.com"),
      .murmela_website_url = get_env_string_or_default("MURMELA_WEBSITE_URL", "https://example.com"),
      .zentile_website_url = get_env_string_or_default("ZENTILE_WEBSITE_URL", "https://example.com"),
  };
  auto url_redirector =
      TRY(ThirdPartyUrlRedirector::from_setting(get_env_string_or_default("FRONT_ENDS_BY_API_HOST", "")));
  auto cookie_signer = TRY(setup_cookie_signer());
  auto cookies = cookie_settings(env_config);
  // This must come before the next line, which moves the signer away. `cookies` is only passed on
  // here and is moved later, into the state.
  HttpUserSessionManager session_cookies(cookie_signer, cookies);
  AvtCookieManager visitor_cookies(std::move(cookie_signer), cookies);
  // The pool and the caches passed here are locals that are moved into the state further down. The
  // session checker must therefore not keep references to them.
  SessionChecker session_checker(session_cookies, mysql, redis_cache);
  auto premium_plans =
      TRY(read_file_of("PREMIUM_PLANS_CONFIG_FILE", "./configs/premium_plans.toml", PremiumPlans::read));
  auto public_bucket = TRY(bucket_from_env("PUBLIC_BUCKET_NAME"));
  auto media_host = TRY(MediaHost::from_settings(container.server_environment));
  // SortKeyCrypto and OpaqueCursorEncoderV2 are both built from this secret. Clients may still
  // hold values made with the old secret when it changes.
  auto sort_key_secret = TRY(get_env_string_required("SORT_KEY_SECRET"));
  auto cidr_bans =
      TRY(read_file_of("BANNED_CIDRS_FILE", "./includes/container_includes/banned_cidrs.txt", read_cidr_file));
  auto ip_bans = TRY(read_ip_bans());
  // Unlike the bans above, this list is loaded without TRY, so it has no error to return that
  // would end startup.
  auto troll_bans = load_troll_user_token_bans();

  // Both switches are off by default, so a server without these settings pages nobody. The pager
  // is built in any case, and the state carries the switches beside it.
  PagingFlags paging{.is_paging_enabled = env_enable_paging_default_false(),
                     .is_paging_for_500s_enabled = get_env_bool_or_default("ENABLE_PAGING_FOR_500S", false)};
  auto pager = build_pager("lumora-web", container.server_environment, container.hostname);
  auto feature_flags = TRY(StaticFeatureFlags::from_environment());
  auto featured_media_files = TRY(setup_featured_media_files());
  auto rate_limiters = TRY(configure_redis_rate_limiters(redis_url));

  auto disabled_endpoint_filter =
      TRY(read_file_of("DISABLED_ENDPOINTS_FILE", "./includes/container_includes/disabled_endpoints.txt",
                       read_disabled_endpoint_filter));

  // The steps that can end startup with an error are done before this, except for the providers.
  // The initializers must follow the order in which ServerState declares its members, and they run
  // in that order. Don't read a local variable below the line that moves it. `sort_key_secret` is
  // needed twice and is therefore not moved.
  std::unique_ptr<ServerState> state(new ServerState{
      .server_environment = container.server_environment,
      .hostname = container.hostname,
      .build_sha = read_build_sha(),
      .started_at = utc_now(),
      .env_config = env_config,
      .url_redirector = std::move(url_redirector),
      .feature_flags = std::move(feature_flags),
      .mysql = std::move(mysql),
      .redis = std::move(redis),
      .redis_cache = std::move(redis_cache),
      .public_bucket = std::move(public_bucket),
      .media_host = std::move(media_host),
      .partner_video_bucket = setup_partner_video_bucket(),
      .elasticsearch = std::move(elasticsearch),
      .temp_dirs = ScopedTempDirCreator::auto_setup(),
      .category_list = SingleItemTtlCache<CategoryList>::create_with_duration(get_env_duration_seconds_or_default(
          "DATABASE_TTS_CATEGORY_LIST_CACHE_TTL_SECONDS", std::chrono::seconds(60))),
      .category_assignments =
          SingleItemTtlCache<ModelTokensByCategoryToken>::create_with_duration(get_env_duration_seconds_or_default(
              "TTS_MODEL_CATEGORY_ASSIGNMENTS_CACHE_TTL_SECONDS", std::chrono::seconds(60))),
      .voice_list = std::make_shared<VoiceListCache>(
          get_env_duration_seconds_or_default("VOICE_LIST_CACHE_TTL_SECONDS", std::chrono::seconds(60))),
      .featured_media_files = std::move(featured_media_files),
      .cookie_settings = std::move(cookies),
      .session_cookies = std::move(session_cookies),
      .visitor_cookies = std::move(visitor_cookies),
      .session_checker = std::move(session_checker),
      .premium_plans = std::move(premium_plans),
      .internal_api_keys = setup_internal_api_keys(),
      .static_api_tokens = read_static_api_tokens(),
      .rate_limiters = std::move(rate_limiters),
      .cidr_bans = std::move(cidr_bans),
      .ip_bans = std::move(ip_bans),
      .troll_bans = std::move(troll_bans),
      .sort_key_crypto = SortKeyCrypto(sort_key_secret),
      .cursor_encoder = OpaqueCursorEncoderV2(sort_key_secret),
      .disabled_endpoint_filter = std::move(disabled_endpoint_filter),
      .paging = paging,
      .pager = std::move(pager),
      .metrics = build_metrics(container.hostname),
      .dashboards = setup_dashboards(),
  });
  // Works on the state in place, so the state must exist first. If this fails, the unique_ptr
  // destroys the state again, and the server isn't started.
  TRY(setup_providers(*state));
  // Takes the limiter from the state, because the local `rate_limiters` has been moved from by
  // now.
  limit_third_party_calls(state->rate_limiters.logged_out);
  return state;
}
