/*
 * Sends multipart forms to the upload endpoints of a test server and checks the reply, the stored
 * row, the event and the object in the bucket. post() builds the request and returns the status
 * and body as one text, which the tests compare whole or by its start. new_token() makes a fresh
 * idempotency field, so a test that wants a repetition must keep the returned fields. last() reads
 * the newest row and therefore has to be called before the next upload.
 */
#include "lib/files/media/geotags.h"
#include "lib/hashing/hashing.h"
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/upload_testing.h"
#include "tests/testing/media.h"
#include "tests/testing/rows_as_text.h"

using testing::StartsWith;

namespace {

class MediaUploads : public Uploads {
 protected:
  std::string post(const std::string& endpoint, const Fields& fields, const std::optional<File>& file,
                   http::Headers who = {}) {
    // The boundary must be the one that form_of writes between the parts, or the server couldn't
    // separate them.
    who.add("Content-Type", "multipart/form-data; boundary=b");
    if (!counts_for_limits) who.add("boundfree", "");
    auto response = server.ask("POST", "/v1/media_uploads/" + endpoint, who, form_of(fields, file));
    return fmt::format("{} {}", response.status, response.body);
  }
  static Fields new_token() { return {{"uuid_idempotency_token", generate_random_uuid()}}; }
  std::string last(std::string_view columns, std::string_view table = "media_uploads") {
    return newest_row_as_text(server.db, columns, table);
  }

  const File wav{"a.wav", make_media({"-f", "lavfi", "-i", "sine=duration=1"}, "wav")};
};

TEST_F(MediaUploads, AFileIsStoredUnchangedAndOnlyOnce) {
  auto as_ann = server.signed_in(ann);
  auto token = new_token();
  auto reply = post("upload_audio", token, wav, as_ann);
  EXPECT_EQ(reply, fmt::format(R"(200 {{"success":true,"upload_token":"{}"}})", last("token")));
  EXPECT_EQ(last("media_source, maybe_original_mime_type, maybe_original_audio_encoding, maybe_creator_user_token, "
                 "checksum_sha2"),
            "unknown audio/x-wav pcm_s16le user_ann " + sha256_hash_bytes(wav.bytes));
  EXPECT_EQ(last("event_type, maybe_target_user_token, maybe_target_entity_token", "firehose_entries"),
            "media_uploaded user_ann " + last("token"));
  auto hash = last("public_bucket_directory_hash");
  // The first five characters of the hash become nested directories: a hash abcdefg would give
  // a/b/c/d/e/abcdefg.
  auto object = fmt::format("/media_upload/{}/{}/original_upload.bin", fmt::join(hash.substr(0, 5), "/"), hash);
  auto copy = must(TemporaryFile::create());
  must(server.state->public_bucket.download_file_to_disk(object, copy.path()));
  EXPECT_TRUE(must(filesys::file_read_bytes(copy.path())) == wav.bytes);

  // A repeated token gets the first upload's reply, even at another endpoint, without a file and
  // without a session.
  EXPECT_EQ(post("upload_image", token, std::nullopt), reply);
  auto list = [&](const std::string& type, const http::Headers& who) {
    return server.ask("GET", "/v1/media_uploads/by_session/" + type, who);
  };
  // The comparison stops at created_at, whose value differs from run to run.
  EXPECT_THAT(
      list("audio", as_ann).body,
      StartsWith(fmt::format(R"({{"success":true,"uploads":[{{"token":"{}","media_type":"audio",)"
                             R"("maybe_original_filename":"a.wav","original_file_size_bytes":{},)"
                             R"("original_duration_millis":1000,"creator_set_visibility":"private","created_at")",
                             last("token"), wav.bytes.size())));
  EXPECT_EQ(list("image", as_ann).body, R"({"success":true,"uploads":[]})");
  EXPECT_EQ(list("audio", {}).status, 401);
  EXPECT_EQ(list("Audio", as_ann).status, 404);
}

TEST_F(MediaUploads, RecordingsAreDistinguishedFromFiles) {
  auto photo = make_geotagged_photo();
  // Without a stated source, the file name decides: browsers name recorded data "blob" by default,
  // so that counts as a recording. A stated source wins over the name, in both directions. The
  // third name isn't valid UTF-8 and is still accepted.
  std::tuple<std::string, std::string, std::string> cases[] = {{"", "blob", "device_api device_media_recorded"},
                                                               {"device", "a.png", "device_api device_media_recorded"},
                                                               {"", "caf\xe9.png", "unknown media_uploaded"},
                                                               {"file", "blob", "file media_uploaded"}};
  for (const auto& [source, name, recorded] : cases) {
    auto fields = new_token();
    fields.emplace_back("source", source);
    fields.emplace_back("title", "no UTF-8 \xE9, and nothing that is read here");
    EXPECT_THAT(post("upload_image", fields, File{name, photo}), StartsWith("200"));
    EXPECT_EQ(last("media_source") + " " + last("event_type", "firehose_entries"), recorded);
  }
  // Runs after the uploads, which need the tagged bytes. The stored checksum matches the stripped
  // photo, so images lose their geotags before they are hashed, whereas audio is kept byte for
  // byte.
  remove_geotags_from_bytes(photo);
  EXPECT_EQ(last("media_type, original_duration_millis, maybe_creator_user_token, creator_set_visibility, "
                 "checksum_sha2"),
            "image 0 public " + sha256_hash_bytes(photo));
}

TEST_F(MediaUploads, InvalidUploadsAreRejected) {
  // The cases get further step by step: token, other fields, contents, detected type, decoding.
  // Nine bytes are a bad request, while the eleven of "ten letters" reach the type detection. The
  // last file begins like a WAV, so its type is permitted and only decoding fails.
  std::tuple<std::string, Fields, std::optional<File>, std::string> cases[] = {
      {"upload", {{"uuid_idempotency_token", "undefined"}}, wav, "no uuid"},
      {"upload", {{"uuid_idempotency_token", "short"}}, wav, "idempotency token does not match the expected format"},
      {"upload", {{"dataset_token", "\xE9"}}, wav, "bad request"},
      {"upload", new_token(), File{"a", ""}, "missing file contents"},
      {"upload", new_token(), File{"a", "9 letters"}, "bad request"},
      {"upload", new_token(), File{"a", "ten letters"}, "unknown mimetype: None"},
      {"upload", new_token(), File{"a", make_picture("png")}, "unpermitted mime type: image/png"},
      {"upload_image", new_token(), wav, "unpermitted mime type: audio/xwav"},
      {"upload_audio", new_token(), File{"a", "RIFF    WAVEnothing"}, "could not decode file"},
  };
  for (const auto& [endpoint, fields, file, message] : cases)
    EXPECT_EQ(post(endpoint, fields, file), fmt::format(R"(400 {{"BadInput":"{}"}})", message));
  auto banned = server.signed_in(make_user(server.db, {.columns = {{"is_banned", true}}}));
  EXPECT_EQ(post("upload", new_token(), wav, banned), R"(401 "NotAuthorized")");
  counts_for_limits = true;
  // These four requests are invalid but still count, so the valid one after them is refused.
  for (int i = 0; i < 4; ++i) post("upload", {}, std::nullopt);
  EXPECT_EQ(post("upload", new_token(), wav), R"(429 "RateLimited")");
}

TEST_F(MediaUploads, SucceedEvenIfTheEventFeedFails) {
  must(Transactor(server.db).execute("RENAME TABLE firehose_entries TO elsewhere"));
  auto reply = post("upload", new_token(), wav);
  must(Transactor(server.db).execute("RENAME TABLE elsewhere TO firehose_entries"));
  EXPECT_EQ(reply, fmt::format(R"(200 {{"success":true,"upload_token":"{}"}})", last("token")));
}

TEST_F(MediaUploads, HaveNoRowIfTheBucketRejectsTheFile) {
  // Declared before the client that uses its address, and alive until the upload has been
  // answered. With no row left behind, the file has to be in the bucket before the row is
  // inserted.
  StandIn store;
  server.state->public_bucket =
      must(LegacyBucketClient::create("key", "secret", "region", "bucket", store.url(), {}, std::chrono::seconds(30)));
  EXPECT_EQ(post("upload", new_token(), wav), R"(500 "ServerError")");
  EXPECT_EQ(must(Transactor(server.db).fetch_one<int>("SELECT COUNT(*) FROM media_uploads")), 0);
}

}  // namespace
