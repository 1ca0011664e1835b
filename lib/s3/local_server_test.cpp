// Tests the bucket server that ./dev run and ./dev test start, tools/dev/s3/server.js.
#include <gtest/gtest.h>

#include <fstream>
#include <thread>

#include "lib/files/scoped_temp_dir.h"
#include "lib/hashing/hashing.h"
#include "lib/s3/signature.h"
#include "lib/time/time.h"
#include "tests/testing/eventually.h"
#include "tests/testing/running_program.h"
#include "tests/testing/test_database.h"

// Runs the real server as a child process on a temporary folder. Tests may fill the folder before
// `start`, and call `start` again to see what a new process makes of the files that the previous
// one left.
class LocalS3Server : public testing::Test {
 protected:
  void start() {
    server.reset();  // a signal ends it at once, whatever it is doing
    const Settings settings = {{"NODE_PATH", ".cache/s3/node_modules"},
                               {"ACCESS_KEY", "key"},
                               {"SECRET_KEY", "secret"},
                               {"REGION_NAME", "us-east-1"},
                               {"PUBLIC_BUCKET_NAME", "public"},
                               {"PRIVATE_BUCKET_NAME", "private"}};
    server.emplace("/usr/bin/env", settings,
                   std::vector<std::string>{"node", "tools/dev/s3/server.js", folder.path(), "0"});
    // The address is known only once the process listens, and may differ after a restart, so it is
    // set on each start. `name_in_host` stays false, which puts the bucket's name in the path.
    bucket.endpoint = "http://" + server->listening_address();
  }
  // Creates parent folders first, because an ofstream can't, and would fail without a word.
  void write(const std::string& file, std::string_view text) {
    std::filesystem::create_directories((folder.path() / file).parent_path());
    std::ofstream(folder.path() / file) << text;
  }
  // Sends the request unsigned, as a page would. An HTTP error status is still a response; only a
  // failed exchange stops the test in `must`.
  http::ClientResponse ask(std::string method, std::string path, http::Headers headers = {}) {
    return must(
        http::fetch({.method = std::move(method), .url = bucket.endpoint + path, .headers = std::move(headers)}));
  }
  // Uploads a text to public/a, and announces this hash of it. If it announces more bytes than there are, the client
  // disconnects before the end.
  Result<http::ClientResponse, http::ClientError> put(const s3::Bucket& to, std::string text, std::string_view hash,
                                                      size_t missing_bytes = 0) {
    http::ClientRequest request{.method = "PUT", .url = s3::object_url(to, "a"), .body = std::move(text)};
    // The content type signed here must equal the header added next, or the signature wouldn't
    // match the request.
    request.headers = s3::signed_headers(to, "PUT", request.url, "text/new", hash, utc_now());
    request.headers.add("Content-Type", "text/new");
    // With the text "new" and one missing byte, the header announces 4 bytes and only 3 follow.
    // The server waits for the last one until the short timeout ends the connection, so the caller
    // gets an error instead of a response.
    if (missing_bytes) {
      request.headers.add("Content-Length", std::to_string(request.body.size() + missing_bytes));
      request.timeout = std::chrono::milliseconds(300);
    }
    return http::fetch(request);
  }

  // Declared before `server`, and so destroyed after it: the process is gone before its folder is.
  ScopedTempDir folder = must(ScopedTempDirCreator::auto_setup().new_tempdir("s3 server"));
  std::optional<RunningProgram> server;
  s3::Bucket bucket{.name = "public", .region = "us-east-1", .access_key = "key", .secret_key = "secret"};
};

// The files are named as in the folders that developers already have.
TEST_F(LocalS3Server, SendsObjectsAndRangesToPagesButNothingPrivate) {
  // Both objects exist, so a refusal for the private one can't be explained by a missing file. The
  // public name has characters that need care in a URL: a non-ASCII letter, a blank, a plus and a
  // percent sign.
  for (std::string object : {"public/dir/ü +%.txt", "private/a"}) {
    write(object + "._S3rver_object", "0123456789");
    write(object + "._S3rver_object.md5", md5_hash_bytes("0123456789"));
    write(object + "._S3rver_metadata.json", R"({"content-type":"text/plain","cache-control":"max-age=60"})");
  }
  start();
  // The name above, percent-encoded: ü is the two UTF-8 bytes C3 BC, the blank 20, the plus 2B and
  // the percent sign 25.
  const std::string object = "/public/dir/%C3%BC%20%2B%25.txt",
                    etag = fmt::format("\"{}\"", md5_hash_bytes("0123456789"));
  const http::Headers preflight = {{"Origin", "http://page"}, {"Access-Control-Request-Method", "GET"}};
  // The object has ten bytes, 0 to 9. So "bytes=7-99" is cut to 7-9, "bytes=-2" means the last
  // two, and "bytes=10-" starts behind the end and gets 416. An outdated If-Range yields the whole
  // object. In a path, a plain plus means itself and not a blank, and %2F counts as a slash, which
  // is why encoded ".." parts must be refused too.
  const struct {
    std::string method, path;
    http::Headers headers;
    std::string expected;  // the status, the Content-Range, and the body or the code of the error
  } cases[] = {
      {"GET", object, {}, "200  0123456789"},
      {"GET", object + "?version=2", {}, "200  0123456789"},
      {"GET", "/public/dir%2F%C3%BC%20+%25.txt", {}, "200  0123456789"},
      {"HEAD", object, {}, "200  "},
      {"GET", object, {{"Range", "bytes=2-4"}}, "206 bytes 2-4/10 234"},
      {"GET", object, {{"Range", "bytes=7-99"}}, "206 bytes 7-9/10 789"},
      {"GET", object, {{"Range", "bytes=7-"}}, "206 bytes 7-9/10 789"},
      {"GET", object, {{"Range", "bytes=-2"}}, "206 bytes 8-9/10 89"},
      {"GET", object, {{"Range", "bytes=10-"}}, "416 bytes */10 InvalidRange"},
      {"GET", object, {{"Range", "bytes=7-"}, {"If-Range", "\"older\""}}, "200  0123456789"},
      {"GET", object, {{"If-None-Match", etag}}, "304  "},
      {"OPTIONS", object, preflight, "200  "},
      {"OPTIONS", "/private/a", preflight, "403  AccessDenied"},
      {"GET", "/private/a", {}, "403  AccessDenied"},
      {"GET", "/public/..%2Fprivate/a", {}, "400  InvalidURI"},
      {"GET", "/public/dir%2F..%2F%2E%2E%2Fprivate%2Fa", {}, "400  InvalidURI"},
      {"GET", "/public/a%00", {}, "400  InvalidURI"},
      {"GET", "/public/%E4", {}, "400  InvalidURI"},
      {"GET", "/public/dir", {}, "404  NoSuchKey"},
      {"PUT", object, {}, "403  AccessDenied"},
      {"DELETE", object, {}, "403  AccessDenied"},
  };
  for (const auto& c : cases) {
    auto response = ask(c.method, c.path, c.headers);
    auto body = response.body;
    // Errors come as XML, of which only the code is compared. The 6 is the length of "<Code>": if
    // that is found at 5 and "</Code>" at 23, the code has 23 - 5 - 6 = 12 characters, as
    // "InvalidRange" has.
    if (auto code = body.find("<Code>"); code != std::string::npos)
      body = body.substr(code + 6, body.find("</Code>") - code - 6);
    // Without a Content-Range two blanks follow each other, as in "200  0123456789".
    EXPECT_EQ(fmt::format("{} {} {}", response.status, response.headers.get("Content-Range").value_or(""), body),
              c.expected)
        << c.method << " " << c.path;
  }

  auto found = ask("GET", object).headers, allowed = ask("OPTIONS", object, preflight).headers;
  EXPECT_EQ(found.get("Content-Type"), "text/plain");
  EXPECT_EQ(found.get("Cache-Control"), "max-age=60");
  EXPECT_EQ(found.get("ETag"), etag);
  EXPECT_EQ(found.get("Access-Control-Allow-Origin"), "*");
  EXPECT_EQ(allowed.get("Access-Control-Allow-Origin"), "*");
  EXPECT_EQ(allowed.get("Access-Control-Allow-Headers"), "*");
}

TEST_F(LocalS3Server, StoresObjectsCompletelyOrNotAtAll) {
  // A server was killed during an upload, and another time after one, before and while it removed the upload's folder.
  write(".uploads/upload-1/object", "incomplete");
  // This upload was received completely, and its hash and metadata are already in the public
  // folder (written below), but its object isn't. The next start has to finish the move, so that
  // "old" can be read.
  write(".uploads/upload-2.complete/name", "public/a");
  write(".uploads/upload-2.complete/object", "old");
  // An empty folder is what remains if the removal was interrupted after its files were deleted.
  // It names no object, and the start has to cope with that.
  std::filesystem::create_directories(folder.path() / ".uploads/upload-3.complete");
  write("public/a._S3rver_object.md5", md5_hash_bytes("old"));
  write("public/a._S3rver_metadata.json", R"({"content-type":"text/old"})");
  start();
  // Type and body are compared together, so that the metadata of one upload with the bytes of
  // another would show.
  auto stored = [&] {
    auto response = ask("GET", "/public/a");
    return fmt::format("{} {}", response.headers.get("Content-Type").value_or(""), response.body);
  };
  EXPECT_EQ(stored(), "text/old old");

  auto with_wrong_key = bucket;
  with_wrong_key.secret_key = "wrong";
  const auto hash = sha256_hash_bytes("new");
  EXPECT_EQ(must(put(with_wrong_key, "new", hash)).status, 403);
  // The signature is right for the announced hash, but the body has a different one, so the status
  // is 400 and not 403.
  EXPECT_EQ(must(put(bucket, "new", sha256_hash_bytes("other"))).status, 400);
  // Here the body is framed in signed chunks, "3" being the length of "new". The server must
  // decline this form, since storing it as it is would make the framing part of the object.
  EXPECT_EQ(must(put(bucket, "3;chunk-signature=0\r\nnew\r\n", "STREAMING-AWS4-HMAC-SHA256-PAYLOAD")).status, 501);
  EXPECT_FALSE(put(bucket, "new", hash, 1));
  // None of the four failed uploads may have changed the object.
  EXPECT_EQ(stored(), "text/old old");
  EXPECT_EQ(must(put(bucket, "new", hash)).status, 200);
  EXPECT_EQ(stored(), "text/new new");
  // Covers the leftovers from before the start as well as the aborted uploads. It is polled,
  // because folders may be removed after the response was sent.
  EXPECT_TRUE(eventually([&] { return std::filesystem::is_empty(folder.path() / ".uploads"); }));

  // Uploads with the same name must not mix, and readers must see one of them.
  std::atomic<int> running = 4;
  std::vector<std::jthread> uploads;
  for (char letter : {'a', 'b', 'c', 'd'})
    uploads.emplace_back([&, letter] {
      // Each thread has its own letter and sends sizes from 100,000 to 1,000,000 bytes, so a
      // mixture of two uploads shows as a second letter or an odd size.
      for (int i = 1; i <= 10; ++i) {
        std::string text(i * 100'000, letter);
        EXPECT_EQ(must(put(bucket, text, sha256_hash_bytes(text))).status, 200);
      }
      --running;
    });
  // Reads go on until the last thread has finished its ten uploads, so that many of them fall
  // between or into writes.
  while (running) {
    auto response = ask("GET", "/public/a");
    const auto& text = response.body;
    EXPECT_TRUE(text == "new" || (text.size() % 100'000 == 0 && text == std::string(text.size(), text[0])));
    // The ETag must belong to the same upload as the body, even if the object is replaced during
    // the request.
    EXPECT_EQ(response.headers.get("ETag"), fmt::format("\"{}\"", md5_hash_bytes(text)));
  }
  // Joins the threads, so no upload can change the object between here and the restart.
  uploads.clear();
  auto last = stored();
  start();
  EXPECT_EQ(stored(), last);
}
