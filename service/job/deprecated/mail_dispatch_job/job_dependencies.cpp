/*
 * Reads the settings of the job from the environment and bundles them in JobDependencies. The
 * first read that fails ends read_from_env through TRY, and since main calls it before the main
 * loop, no job is touched with incomplete settings.
 */
#include "service/job/deprecated/mail_dispatch_job/job_dependencies.h"

#include "lib/easyenv/env.h"
#include "lib/jobs_common/job_progress_reporter.h"
#include "lib/log/log.h"

static Result<SmtpEmailSender> read_email_sender() {
  SmtpEmailSender sender;
  sender.relay = TRY(get_env_string_required("SMTP_RELAY"));
  sender.username = TRY(get_env_string_required("SMTP_USERNAME"));
  sender.password = TRY(get_env_string_required("SMTP_PASSWORD"));
  // If SMTP_PORT isn't set, the port that SmtpEmailSender starts out with is kept.
  sender.port = TRY(get_env_num<uint16_t>("SMTP_PORT", sender.port));
  sender.trusted_authorities_file = get_env_string_optional("SMTP_CA_FILE");
  return sender;
}

// Checks the address at startup, because otherwise every waiting job would fail.
static Result<std::string> read_sender_address() {
  auto sender = smtp::Mailbox::parse(TRY(get_env_string_required("MURMELA_EMAIL_SENDER")));
  if (!sender) return fail("Error parsing from address: " + sender.error().message());
  return sender->address;
}

static Result<std::string> read_website_url(ServerEnvironment environment) {
  // Outside production, MURMELA_WEBSITE_URL is ignored even if it is set.
  if (environment == ServerEnvironment::Production) return get_env_string_required("MURMELA_WEBSITE_URL");
  return get_env_string_or_default("LOCAL_WEBSITE_URL", "http://localhost:7000");
}

// Sending email requires none of these settings, but an invalid one indicates that the worker isn't deployed correctly.
static Result<void> check_settings_of_inference_workers() {
  log_info("Is debug worker? {}", get_env_bool_or_default("IS_DEBUG_WORKER", false));
  TRY(JobProgressReporterBuilder::from_env());
  // The connection is made only as a check and isn't kept. A variable that is set but empty is
  // checked too, and fails.
  if (auto url = get_env_string_optional("REDIS_FOR_KEEPALIVE_URL")) TRY(connect_to_redis(*url));
  return {};
}

Result<JobDependencies> JobDependencies::read_from_env(const Worker& worker) {
  JobDependencies dependencies{.worker = worker};
  dependencies.common_env = TRY(CommonEnv::read_from_env());
  dependencies.email_sender = TRY(read_email_sender());
  dependencies.sender_address = TRY(read_sender_address());
  dependencies.website_url = TRY(read_website_url(worker.container.server_environment));
  TRY(check_settings_of_inference_workers());
  dependencies.pause_file = get_env_pathbuf_optional("PAUSE_FILE");
  return dependencies;
}
