#include <arpa/inet.h>
#include <unistd.h>

#include "lib/encoding/unpacked_size.h"
#include "lib/http_client/addresses.h"
#include "lib/http_client/http_client.h"
#include "lib/http_client/transfers.h"
#include "lib/reflect/words.h"
#include "lib/runtime/anonymous_callers.h"
#include "lib/text/text.h"
#include "lib/url_utils/encode_url.h"

namespace http {

namespace {

using Kind = ClientError::Kind;

constexpr curl_off_t largest_redirect_body = 1 << 20;
constexpr size_t largest_headers = 256 << 10;  // of all responses to one request together, with trailers

template <auto Free>
struct FreeWith {
  void operator()(auto* pointer) const { Free(pointer); }
};
template <class T, auto Free>
using Owned = std::unique_ptr<T, FreeWith<Free>>;

// A request in progress: libcurl's handle, the data that it refers to, and the state of its callbacks.
class Fetch {
 public:
  explicit Fetch(const ClientRequest& request, bool decodes_body = true)
      : request_(request), decodes_body_(decodes_body), easy_(curl_easy_init()) {}
  Result<ClientResponse, ClientError> run();
  // Returns whether run() failed because the response names only encodings that don't exist.
  bool met_unknown_encoding() const;

 private:
  template <class V>
  void set(CURLoption option, V value) {
    curl_easy_setopt(easy_.get(), option, value);
  }
  void set_rules();
  void set_callbacks();
  Result<void, ClientError> set_headers();
  Result<void, ClientError> set_body();
  Result<void, ClientError> set_body_file();
  Result<void, ClientError> set_form();
  void set_method(std::string_view implied);

  size_t take_header(std::string_view line);
  size_t take_body(std::string_view bytes);
  size_t take_error_body(std::string_view bytes);
  size_t count_compressions() const;
  bool is_out_of_proportion() const;
  bool goes_into_file() const { return request_.into_file && response_.is_success(); }
  bool open_output();
  void finish_output();

  void refuse(Kind kind, std::string message) { refusal_ = ClientError{kind, std::move(message)}; }
  ClientError error() const;

  static Fetch& self(void* data) { return *static_cast<Fetch*>(data); }
  static int on_progress(void* data, curl_off_t, curl_off_t received, curl_off_t, curl_off_t sent);
  static curl_socket_t open_socket(void* data, curlsocktype, curl_sockaddr* address);
  static int check_connection(void* data, char* address, char*, int, int);

  const ClientRequest& request_;
  bool decodes_body_;
  Owned<CURL, curl_easy_cleanup> easy_;
  Owned<curl_slist, curl_slist_free_all> headers_;
  Owned<curl_mime, curl_mime_free> form_;
  Owned<FILE, fclose> body_file_, output_;
  char error_text_[CURL_ERROR_SIZE] = "";

  Transfer transfer_;
  curl_off_t bytes_moved_ = 0;
  uint64_t body_size_ = 0;
  size_t headers_size_ = 0;
  ClientResponse response_;
  std::optional<ClientError> refusal_;  // the reason if we ended the transfer ourselves
  bool is_within_headers_ = false;
  bool met_forbidden_address_ = false;
  bool has_cut_error_body_ = false;  // this also ends the transfer, but the response is valid
};

ClientError file_error(const std::filesystem::path& path) {
  return {Kind::File, fmt::format("{}: {}", path.string(), strerror(errno))};
}

// Returns the URL as it is sent, with spaces and non-ASCII characters escaped. Fails if it is incomplete.
Result<std::string, ClientError> checked_url(const std::string& url) {
  Owned<CURLU, curl_url_cleanup> parsed(curl_url());
  char* text = nullptr;
  auto code = curl_url_set(parsed.get(), CURLUPART_URL, url.c_str(), encode_url);
  if (code == CURLUE_OK) code = curl_url_get(parsed.get(), CURLUPART_URL, &text, 0);
  if (code != CURLUE_OK) return fail(ClientError{Kind::BadUrl, curl_url_strerror(code)});
  Owned<char, curl_free> owner(text);
  return std::string(text);
}

bool private_addresses_allowed() {
  const char* setting = getenv("ALLOW_PRIVATE_DOWNLOADS");
  return setting && (strcasecmp(setting, "true") == 0 || strcmp(setting, "1") == 0);
}

Result<ClientResponse, ClientError> Fetch::run() {
  auto url = TRY(checked_url(request_.url));
  set(CURLOPT_URL, url.c_str());
  set_rules();
  set_callbacks();
  TRY(set_headers());
  TRY(set_body());

  transfer_.easy = easy_.get();
  transfer_.idle_timeout = request_.idle_timeout;
  Transfers::of_this_thread().perform(transfer_);
  // libcurl doesn't report it if the connection was lost within the headers.
  if (is_within_headers_ && transfer_.result == CURLE_OK) transfer_.result = CURLE_PARTIAL_FILE;
  finish_output();
  if (refusal_ || (transfer_.result != CURLE_OK && !has_cut_error_body_)) return fail(error());

  char* last_url = nullptr;
  curl_easy_getinfo(easy_.get(), CURLINFO_EFFECTIVE_URL, &last_url);
  response_.url = last_url ? last_url : url;
  return std::move(response_);
}

void Fetch::set_rules() {
  set(CURLOPT_NOSIGNAL, 1L);
  set(CURLOPT_QUICK_EXIT, 1L);  // otherwise, a slow name lookup would block the thread after the timeout
  set(CURLOPT_PROTOCOLS_STR, "http,https");
  set(CURLOPT_REDIR_PROTOCOLS_STR, "http,https");
  set(CURLOPT_ERRORBUFFER, error_text_);
  set(CURLOPT_USERAGENT, "lumora-web/1.0");             // some services reject requests without one
  if (decodes_body_) set(CURLOPT_ACCEPT_ENCODING, "");  // all encodings that this libcurl supports
  set(CURLOPT_CAPATH, nullptr);  // otherwise, libcurl would read all certificates again for each connection
  // With HTTP/2, a connection that has gone dead would be used for all further requests to its host.
  set(CURLOPT_HTTP_VERSION, static_cast<long>(CURL_HTTP_VERSION_1_1));
  // Otherwise, a busy connection would stay open after the host's name has got a new address.
  set(CURLOPT_MAXLIFETIME_CONN, 60L);
  // A network fault may have cut an idle connection without a sign, and the request that reuses it then fails.
  set(CURLOPT_MAXAGE_CONN, 5L);
  set(CURLOPT_TCP_KEEPALIVE, 1L);
  set(CURLOPT_SUPPRESS_CONNECT_HEADERS, 1L);
  set(CURLOPT_FOLLOWLOCATION, request_.redirects > 0 ? 1L : 0L);
  set(CURLOPT_MAXREDIRS, static_cast<long>(request_.redirects));
  set(CURLOPT_CONNECTTIMEOUT_MS, static_cast<long>(request_.connect_timeout.count()));
  set(CURLOPT_TIMEOUT_MS, static_cast<long>(request_.timeout.count()));
}

void Fetch::set_callbacks() {
  set(CURLOPT_HEADERDATA, this);
  set(
      CURLOPT_HEADERFUNCTION,
      +[](char* data, size_t, size_t size, void* fetch) { return self(fetch).take_header({data, size}); });
  set(CURLOPT_WRITEDATA, this);
  set(
      CURLOPT_WRITEFUNCTION,
      +[](char* data, size_t, size_t size, void* fetch) { return self(fetch).take_body({data, size}); });
  set(CURLOPT_NOPROGRESS, 0L);
  set(CURLOPT_XFERINFODATA, this);
  set(CURLOPT_XFERINFOFUNCTION, on_progress);
  if (!request_.public_addresses_only || private_addresses_allowed()) return;
  set(CURLOPT_PROXY, "");  // a proxy would resolve the name itself, so we couldn't check the address
  set(CURLOPT_OPENSOCKETDATA, this);
  set(CURLOPT_OPENSOCKETFUNCTION, open_socket);
  set(CURLOPT_PREREQDATA, this);
  set(CURLOPT_PREREQFUNCTION, check_connection);
}

Result<void, ClientError> Fetch::set_headers() {
  auto append = [&](const std::string& line) { headers_.reset(curl_slist_append(headers_.release(), line.c_str())); };
  for (const Header& header : request_.headers) {
    if ((header.name + header.value).find_first_of(std::string_view("\r\n\0", 3)) != std::string::npos)
      return fail(ClientError{Kind::BadUrl, "line break in header " + quoted_text(header.name)});
    append(header.value.empty() ? header.name + ";" : header.name + ": " + header.value);
  }
  // libcurl itself closes the connection only if the response asks for it, too.
  if (request_.headers.get("Connection") == "close") set(CURLOPT_FORBID_REUSE, 1L);
  // Without a value, these stop libcurl from adding its own. The request's headers above take precedence.
  append("Expect:");
  if (request_.form.empty()) append("Content-Type:");
  set(CURLOPT_HTTPHEADER, headers_.get());
  return {};
}

Result<void, ClientError> Fetch::set_body() {
  if (!request_.form.empty()) return set_form();
  if (request_.body_file) return set_body_file();
  if (request_.method == "HEAD") {
    set(CURLOPT_NOBODY, 1L);
  } else if (!request_.body.empty() || request_.method != "GET") {
    set(CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(request_.body.size()));
    set(CURLOPT_POSTFIELDS, request_.body.data());
    set_method("POST");
  }
  return {};
}

void Fetch::set_method(std::string_view implied) {
  if (request_.method != implied) set(CURLOPT_CUSTOMREQUEST, request_.method.c_str());
}

Result<void, ClientError> Fetch::set_body_file() {
  body_file_.reset(fopen(request_.body_file->c_str(), "rbe"));
  if (!body_file_) return fail(file_error(*request_.body_file));
  std::error_code error;
  auto size = std::filesystem::file_size(*request_.body_file, error);
  if (error) return fail(ClientError{Kind::File, request_.body_file->string() + ": " + error.message()});
  set(CURLOPT_POST, 1L);
  set(CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(size));
  set(CURLOPT_READDATA, body_file_.get());
  set(
      CURLOPT_READFUNCTION, +[](char* into, size_t, size_t size, void* file) -> size_t {
        size_t got = fread(into, 1, size, static_cast<FILE*>(file));
        return got == 0 && ferror(static_cast<FILE*>(file)) ? CURL_READFUNC_ABORT : got;
      });
  set(CURLOPT_SEEKDATA, body_file_.get());  // to send the body again after a redirect or a lost connection
  set(
      CURLOPT_SEEKFUNCTION, +[](void* file, curl_off_t offset, int origin) {
        return fseeko(static_cast<FILE*>(file), offset, origin) == 0 ? CURL_SEEKFUNC_OK : CURL_SEEKFUNC_FAIL;
      });
  set_method("POST");
  return {};
}

Result<void, ClientError> Fetch::set_form() {
  form_.reset(curl_mime_init(easy_.get()));
  for (const UploadPart& part : request_.form) {
    curl_mimepart* added = curl_mime_addpart(form_.get());
    curl_mime_name(added, part.name.c_str());
    if (!part.file) curl_mime_data(added, part.bytes.data(), part.bytes.size());
    else if (curl_mime_filedata(added, part.file->c_str()) != CURLE_OK) return fail(file_error(*part.file));
    if (part.file_name) curl_mime_filename(added, part.file_name->c_str());
    if (part.content_type) curl_mime_type(added, part.content_type->c_str());
  }
  set(CURLOPT_MIMEPOST, form_.get());
  set_method("POST");
  return {};
}

size_t Fetch::take_header(std::string_view line) {
  transfer_.last_activity = runtime::Clock::now();
  size_t size = line.size();
  headers_size_ += size;
  if (headers_size_ > largest_headers) {
    refuse(Kind::TooLarge, fmt::format("the response headers are larger than {} bytes", largest_headers));
    return 0;
  }
  while (line.ends_with('\n') || line.ends_with('\r')) line.remove_suffix(1);
  if (line.empty()) is_within_headers_ = false;
  if (line.starts_with("HTTP/")) {  // the first line of a response; there are several after redirects
    is_within_headers_ = true;
    long status = 0;
    curl_easy_getinfo(easy_.get(), CURLINFO_RESPONSE_CODE, &status);
    response_.status = static_cast<int>(status);
    response_.headers = {};
  } else if (auto colon = line.find(':'); colon != line.npos) {
    response_.headers.add(line.substr(0, colon), std::string(trim_blanks(line.substr(colon + 1))));
  } else if (request_.public_addresses_only && count_compressions() > 1) {
    // The data between two layers never reaches take_body(), which checks the size, and decompressing it could block
    // the thread for any length of time.
    refuse(Kind::TooLarge, "the response is compressed more than once");
    return 0;
  }
  return size;
}

// Returns how many times the body is compressed. Encodings that don't exist are not counted.
size_t Fetch::count_compressions() const {
  constexpr std::string_view compressions[] = {"br", "compress", "deflate", "gzip", "x-compress", "x-gzip", "zstd"};
  size_t count = 0;
  for (const Header& header : response_.headers) {
    auto name = to_ascii_lower(header.name), encodings = to_ascii_lower(header.value);
    if (name != "content-encoding" && name != "transfer-encoding") continue;
    for (auto encoding : comma_separated(encodings)) count += std::ranges::count(compressions, encoding);
  }
  return count;
}

bool Fetch::met_unknown_encoding() const {
  return transfer_.result == CURLE_BAD_CONTENT_ENCODING && count_compressions() == 0;
}

bool Fetch::is_out_of_proportion() const {
  curl_off_t received = 0;
  curl_easy_getinfo(easy_.get(), CURLINFO_SIZE_DOWNLOAD_T, &received);
  // Version 8 of curl counts the latest bytes only after it has passed them on.
  return body_size_ > largest_unpacked_size(received + CURL_MAX_WRITE_SIZE);
}

size_t Fetch::take_error_body(std::string_view bytes) {
  std::string& body = response_.body;
  size_t room = request_.largest_error_body - body.size();
  body += bytes.substr(0, room);
  if (bytes.size() <= room) return bytes.size();
  // Doesn't cut within a word, because an error may repeat a secret, which callers can only remove if it is complete.
  if (auto last_break = body.find_last_of("\" \n"); last_break != body.npos) body.resize(last_break + 1);
  has_cut_error_body_ = true;
  return 0;
}

size_t Fetch::take_body(std::string_view bytes) {
  if (!response_.is_success()) return take_error_body(bytes);
  body_size_ += bytes.size();
  if (body_size_ > request_.largest_body) {
    refuse(Kind::TooLarge, fmt::format("the response is larger than {} bytes", request_.largest_body));
    return 0;
  }
  if (request_.has_room_for && !request_.has_room_for(body_size_)) {
    refuse(Kind::TooLarge, "there is not enough disk space for the response");
    return 0;
  }
  if (request_.public_addresses_only && is_out_of_proportion()) {
    refuse(Kind::TooLarge, "the decompressed response is too large for what was sent");
    return 0;
  }
  if (!goes_into_file()) {
    response_.body += bytes;
    return bytes.size();
  }
  if (!open_output()) return 0;
  size_t written = fwrite(bytes.data(), 1, bytes.size(), output_.get());
  if (written != bytes.size()) refusal_ = file_error(*request_.into_file);
  return written;
}

bool Fetch::open_output() {
  if (output_) return true;
  output_.reset(fopen(request_.into_file->c_str(), "wbe"));
  if (!output_) refusal_ = file_error(*request_.into_file);
  return output_ != nullptr;
}

// Closes the output file, and removes it if it is incomplete.
void Fetch::finish_output() {
  if (transfer_.result == CURLE_OK && goes_into_file()) open_output();  // an empty body becomes an empty file
  if (!output_) return;
  if (fclose(output_.release()) != 0) refusal_ = file_error(*request_.into_file);
  std::error_code ignored;
  if (refusal_ || transfer_.result != CURLE_OK) std::filesystem::remove(*request_.into_file, ignored);
}

int Fetch::on_progress(void* data, curl_off_t, curl_off_t received, curl_off_t, curl_off_t sent) {
  Fetch& fetch = self(data);
  if (std::exchange(fetch.bytes_moved_, received + sent) != received + sent)
    fetch.transfer_.last_activity = runtime::Clock::now();
  // libcurl reads the whole body of a redirect without calling take_body(), so its size is checked here.
  if (fetch.response_.status / 100 != 3 || received <= largest_redirect_body) return 0;
  fetch.refuse(Kind::TooLarge, fmt::format("the body of a redirect is larger than {} bytes", largest_redirect_body));
  return 1;
}

curl_socket_t Fetch::open_socket(void* data, curlsocktype, curl_sockaddr* address) {
  if (is_public_address(&address->addr))
    return socket(address->family, address->socktype | SOCK_CLOEXEC, address->protocol);
  self(data).met_forbidden_address_ = true;
  return CURL_SOCKET_BAD;
}

// A request may reuse an earlier request's connection without calling open_socket(), so this checks the address again
// before each request.
int Fetch::check_connection(void* data, char* address, char*, int, int) {
  sockaddr_in v4{.sin_family = AF_INET};
  sockaddr_in6 v6{.sin6_family = AF_INET6};
  if (inet_pton(AF_INET, address, &v4.sin_addr) == 1 && is_public_address(reinterpret_cast<sockaddr*>(&v4)))
    return CURL_PREREQFUNC_OK;
  if (inet_pton(AF_INET6, address, &v6.sin6_addr) == 1 && is_public_address(reinterpret_cast<sockaddr*>(&v6)))
    return CURL_PREREQFUNC_OK;
  self(data).met_forbidden_address_ = true;
  return CURL_PREREQFUNC_ABORT;
}

Kind kind_of(CURLcode code) {
  constexpr int too_large = 100;  // CURLE_TOO_LARGE, which version 7 of curl doesn't define
  if (code == too_large) return Kind::TooLarge;
  switch (code) {
    case CURLE_URL_MALFORMAT:
    case CURLE_UNSUPPORTED_PROTOCOL: return Kind::BadUrl;
    case CURLE_COULDNT_RESOLVE_PROXY:
    case CURLE_COULDNT_RESOLVE_HOST:
    case CURLE_COULDNT_CONNECT: return Kind::Connect;
    case CURLE_SSL_CONNECT_ERROR:
    case CURLE_PEER_FAILED_VERIFICATION:
    case CURLE_SSL_CACERT_BADFILE: return Kind::Tls;
    case CURLE_OPERATION_TIMEDOUT: return Kind::TimedOut;
    case CURLE_TOO_MANY_REDIRECTS: return Kind::TooManyRedirects;
    case CURLE_READ_ERROR:
    case CURLE_ABORTED_BY_CALLBACK: return Kind::File;
    default: return Kind::ConnectionLost;
  }
}

ClientError Fetch::error() const {
  if (refusal_) return *refusal_;
  CURLcode code = transfer_.result;
  if (met_forbidden_address_ && (code == CURLE_COULDNT_CONNECT || code == CURLE_ABORTED_BY_CALLBACK))
    return {Kind::ForbiddenAddress, "the host's IP address is not public"};
  return {kind_of(code), *error_text_ ? error_text_ : curl_easy_strerror(code)};
}

}  // namespace

Result<ClientResponse, ClientError> fetch(const ClientRequest& request) {
  if (!request.exempt_from_rate_limit && !runtime::may_call_third_parties())
    return fail(ClientError{Kind::RateLimited,
                            "anonymous callers at this address have sent too many requests to third parties"});
  auto start = runtime::Clock::now();
  Fetch first(request);
  auto response = first.run();
  if (request.method != "GET" || !first.met_unknown_encoding()) return response;

  // Some file hosts name an encoding that doesn't exist, such as "UTF-8" or "aws-chunked", for a plain file.
  ClientRequest again = request;
  auto elapsed = std::chrono::ceil<std::chrono::milliseconds>(runtime::Clock::now() - start);
  if (again.timeout.count()) again.timeout = std::max(again.timeout - elapsed, std::chrono::milliseconds(1));
  return Fetch(again, /*decodes_body=*/false).run();
}

}  // namespace http
