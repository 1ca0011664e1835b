/*
 * Turns a claimed password reset job into an HTML email and hands it to the SMTP sender. The reset
 * key is read from the stored arguments first, then the recipient is parsed, and only then is
 * anything sent, so a job with bad stored values never reaches the relay. Such values are reported
 * as InvalidJob, which the main loop treats as final. A failed send is reported as Other, which
 * leaves room for another attempt.
 */
#include "service/job/deprecated/mail_dispatch_job/job/email_types/password_reset_email_sender.h"

#include "lib/log/log.h"

using namespace mysql_queries;
using enum ProcessSingleJobError::Kind;

static auto logged_failure(ProcessSingleJobError::Kind kind, std::string text) {
  log_error("{}", text);
  return fail(ProcessSingleJobError{kind, std::move(text)});
}

static Result<std::string, ProcessSingleJobError> reset_key_of(const AvailableMailDispatchJob& job) {
  const auto& stored = job.maybe_email_args;
  // The pointer is null both when no arguments are stored and when they belong to another kind of
  // email, so the one check below covers both cases.
  auto* args = stored && stored->args ? std::get_if<EmailJobPasswordResetArgs>(&*stored->args) : nullptr;
  if (!args) return logged_failure(InvalidJob, "Incorrect job args for password reset!");
  if (!args->reset_key) return fail(ProcessSingleJobError{InvalidJob, "No secret key for password reset!"});
  return *args->reset_key;
}

// The server generates keys from digits and letters, so they need no escaping.
static std::string html_body(std::string_view website_url, std::string_view key) {
  return fmt::format(R"(
      <a href="{0}/password-reset/verify?token={1}">Click here to reset your password!</a>
      <br />
      <br />
      If you can't click the link, here's the secret reset code: {1}
      <br />
      <br />
      Thank You,
      <br />
      <br />
      Lumora (Murmela) Team
    )",
                     website_url, key);
}

Result<void, ProcessSingleJobError> send_password_reset_email(const JobDependencies& dependencies,
                                                              const AvailableMailDispatchJob& job) {
  auto key = TRY(reset_key_of(job));
  auto recipient = smtp::Mailbox::parse(job.destination_email_address);
  if (!recipient) return logged_failure(InvalidJob, "Error parsing to address: " + recipient.error().message());

  // Only the bare address of the recipient is passed on. The display name is dropped, because
  // users could put any text into it.
  auto sent = dependencies.email_sender.send_message({.from = {"Support", dependencies.sender_address},
                                                      .to = {.address = recipient->address},
                                                      .subject = "Murmela Password Reset",
                                                      .html = html_body(dependencies.website_url, key)});
  if (!sent) return logged_failure(Other, "Error sending email: " + sent.error().message());
  return {};
}
