/*
 * Bundles the settings and services that the job's functions share.
 */
#pragma once
#include "lib/jobs_common/common_env.h"
#include "lib/smtp/smtp_email_sender.h"
#include "service/job/worker/worker.h"

struct JobDependencies {
  // Only a reference is kept, so the worker must outlive this struct.
  const Worker& worker;
  CommonEnv common_env;
  SmtpEmailSender email_sender;
  std::string sender_address;
  std::string website_url;  // the base URL of links in emails
  std::optional<std::filesystem::path> pause_file;

  static Result<JobDependencies> read_from_env(const Worker& worker);
};
