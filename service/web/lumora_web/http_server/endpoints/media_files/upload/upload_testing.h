/*
 * Writes multipart bodies by hand, sends them to a test server, and then finds the stored object
 * through the newest row of media_files. A test normally calls upload(), which supplies an
 * idempotency token and passes through send() to send_form(), where the headers are added. The
 * functions that look at results start from the row with the highest id, so after a refused upload
 * they describe an earlier one, and a test of a refusal must check the response itself.
 */
#pragma once
// Sends forms to the upload endpoints and reads what they have stored.
#include <gmock/gmock.h>

#include <fstream>

#include "lib/easyenv/env.h"
#include "lib/files/filesys/filesys.h"
#include "lib/files/temporary_file.h"
#include "lib/http_client/http_client.h"
#include "lib/random/random.h"
#include "schema/buckets/bucket_paths/bucket_paths.h"
#include "service/web/lumora_web/testing/test_server.h"
#include "tests/testing/stand_in.h"

struct File {
  std::string name, bytes;
};
using Fields = std::vector<std::pair<std::string, std::string>>;

// The boundary is the fixed text "b" that send_form() announces, so no value may contain a line
// that starts with "--b". Nothing is escaped either. The field title=x becomes a part with
// name="title", an empty line and x; the closing "--b--" follows even if there are no fields and
// no file.
inline std::string form_of(const Fields& fields, const std::optional<File>& file) {
  std::string body;
  for (const auto& [name, value] : fields)
    body += fmt::format("--b\r\nContent-Disposition: form-data; name=\"{}\"\r\n\r\n{}\r\n", name, value);
  if (file)
    body += fmt::format("--b\r\nContent-Disposition: form-data; name=\"file\"; filename=\"{}\"\r\n\r\n{}\r\n",
                        file->name, file->bytes);
  return body + "--b--\r\n";
}

struct StoredUpload {
  std::string public_bucket_directory_hash, maybe_public_bucket_prefix, maybe_public_bucket_extension;
};

class Uploads : public testing::Test {
 protected:
  void TearDown() override {
    // Allows fewer mappings than before, because one that existed at the start may have gone in
    // the meantime.
    EXPECT_LE(mapped_temporary_files(), mapped_before_) << "the space of a file that stays mapped is never freed";
  }

  http::Response send_form(std::string path, std::string body, http::Headers headers = {}) {
    headers.add("Content-Type", "multipart/form-data; boundary=b");
    if (!counts_for_limits) headers.add("boundfree", "");
    return server.ask("POST", std::move(path), headers, std::move(body));
  }
  http::Response send(std::string_view endpoint, std::string body, http::Headers headers = {}) {
    return send_form(fmt::format("/v1/media_files/upload{}", endpoint), std::move(body), std::move(headers));
  }
  http::Response upload(std::string_view endpoint, Fields fields, std::optional<File> file,
                        http::Headers headers = {}) {
    // The endpoints refuse a token that was used before, so each upload gets a fresh one. A test
    // that wants to repeat a token, or send a malformed one, puts it into `fields`, and then
    // nothing is added.
    if (std::ranges::find(fields, "uuid_idempotency_token", &Fields::value_type::first) == fields.end())
      fields.insert(fields.begin(), {"uuid_idempotency_token", generate_random_uuid()});
    return send(endpoint, form_of(fields, file), std::move(headers));
  }
  // The columns go into the SQL text as they are. JSON_ARRAY packs them into one string, so that a
  // test can compare several at once: "id, maybe_title" gives something like [7, "x"].
  std::string newest(std::string_view columns) {
    return must(Transactor(server.db).fetch_one<std::string>(
        fmt::format("SELECT JSON_ARRAY({}) FROM media_files ORDER BY id DESC LIMIT 1", columns)));
  }
  // Returns the bytes of the newest file, or of the object that has another suffix under the same hash.
  std::optional<std::string> object(std::optional<std::string> other_suffix = {}) {
    auto path = path_of_newest(std::move(other_suffix));
    return download(path.full_object_path());
  }
  // Looks in the directory of the newest file for an object with a name of its own, where object()
  // can only exchange the suffix.
  std::optional<std::string> object_beside(std::string_view name) {
    return download(fmt::format("{}/{}", path_of_newest({}).directory, name));
  }
  // Returns the type that browsers are told when they download the newest file.
  std::string served_type() {
    // The two parts are joined without a separator, so one of them must supply the slash.
    auto url = must(get_env_string_required("MEDIA_BUCKET_URL")) + path_of_newest({}).full_object_path();
    return std::string(must(http::fetch({.url = url})).headers.get("Content-Type").value_or("none"));
  }

  // send_form() reads this for each request, so a test can switch it between two uploads.
  bool counts_for_limits = false;
  StandIn thumbnails;
  SetEnvironment thumbnail_service{"THUMBNAIL_GENERATOR_API_URL", thumbnails.url() + "/tasks"};
  TestServer server;
  // Her preference differs from the default of Uploader, which is Public, so a test can tell which
  // of the two an upload has used.
  UserToken ann =
      make_user(server.db, {.username = "ann", .columns = {{"preferred_tts_result_visibility", "private"}}});

 private:
  // Counts the places in this program's memory where a TemporaryFile is mapped.
  static int mapped_temporary_files() {
    int count = 0;
    std::ifstream maps("/proc/self/maps");
    // Looks at what follows the last slash of each line. In a line without a slash, rfind()
    // returns npos, adding 1 gives 0, and the whole line is compared; it begins with an address
    // and therefore doesn't count.
    for (std::string line; std::getline(maps, line);) count += line.substr(line.rfind('/') + 1).starts_with("lumora-");
    return count;
  }
  bucket_paths::MediaFileBucketPath path_of_newest(std::optional<std::string> other_suffix) {
    auto row =
        must(Transactor(server.db).fetch_one<StoredUpload>("SELECT * FROM media_files ORDER BY id DESC LIMIT 1"));
    return bucket_paths::MediaFileBucketPath::from_object_hash(
        row.public_bucket_directory_hash, row.maybe_public_bucket_prefix,
        other_suffix.value_or(row.maybe_public_bucket_extension));
  }
  std::optional<std::string> download(std::string_view name) {
    auto file = must(TemporaryFile::create());
    // Any failed download gives nullopt, not just that of a missing object.
    if (!server.state->public_bucket.download_file_to_disk(name, file.path())) return std::nullopt;
    return must(filesys::file_read_bytes(file.path()));
  }

  const int mapped_before_ = mapped_temporary_files();
};
