#include "lib/smtp/smtp_email_sender.h"

#include <re2/re2.h>

#include "lib/http_client/transfers.h"
#include "lib/log/log.h"
#include "lib/reflect/words.h"
#include "lib/text/text.h"

static size_t read_next(char* buffer, size_t size, size_t count, void* text) {
  auto& left = *static_cast<std::string_view*>(text);
  size_t copied = left.copy(buffer, size * count);
  left.remove_prefix(copied);
  return copied;
}

// Keeps the relay's last line, except the goodbye (221) that follows an error.
static size_t keep_line(const char* line, size_t size, size_t count, void* last_line) {
  std::string_view text(line, size * count);
  if (!text.starts_with("221")) *static_cast<std::string*>(last_line) = text;
  return text.size();
}

// Logs why the relay rejected the message, because libcurl returns at most the error's number. Relays often repeat the
// recipient's address, which must not be logged.
static void log_refusal(std::string line) {
  if (!line.starts_with('4') && !line.starts_with('5')) return;
  static const RE2 address(R"([^\s<>"']+@[^\s<>"']+)");
  RE2::GlobalReplace(&line, address, "(address)");
  log_warn("The mail relay responded with an error: {}", quoted_text(trim(line)));
}

Result<void> SmtpEmailSender::send_message(const smtp::Message& message) const {
  auto& transfers = http::Transfers::of_this_thread();
  auto text = message.render();
  std::string_view left = text;
  std::string last_line;
  char reason[CURL_ERROR_SIZE] = {};
  std::unique_ptr<curl_slist, decltype(&curl_slist_free_all)> recipients(
      curl_slist_append(nullptr, message.to.address.c_str()), curl_slist_free_all);
  std::unique_ptr<CURL, decltype(&curl_easy_cleanup)> easy(curl_easy_init(), curl_easy_cleanup);

  auto set = [&](CURLoption option, auto value) { curl_easy_setopt(easy.get(), option, value); };
  set(CURLOPT_URL, fmt::format("smtps://{}:{}", relay, port).c_str());
  set(CURLOPT_PROXY, "");
  if (trusted_authorities_file) set(CURLOPT_CAINFO, trusted_authorities_file->c_str());
  set(CURLOPT_USERNAME, username.c_str());
  set(CURLOPT_PASSWORD, password.c_str());
  set(CURLOPT_MAIL_FROM, message.from.address.c_str());
  set(CURLOPT_MAIL_RCPT, recipients.get());
  set(CURLOPT_UPLOAD, 1L);
  set(CURLOPT_READFUNCTION, read_next);
  set(CURLOPT_READDATA, &left);
  set(CURLOPT_HEADERFUNCTION, keep_line);  // gets each line that the relay sends
  set(CURLOPT_HEADERDATA, &last_line);
  // Relays close idle connections with a goodbye, which libcurl would take for the reply to the next message.
  set(CURLOPT_FORBID_REUSE, 1L);
  set(CURLOPT_TIMEOUT, 60L);
  set(CURLOPT_NOSIGNAL, 1L);
  set(CURLOPT_ERRORBUFFER, reason);

  http::Transfer transfer{.easy = easy.get()};
  transfers.perform(transfer);
  if (transfer.result == CURLE_OK) return {};
  log_refusal(last_line);
  return fail(*reason ? reason : curl_easy_strerror(transfer.result));
}
