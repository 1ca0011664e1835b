// Endpoints that find out which model made a video. Anyone may have a video inspected, store it here, and add notes.
#include "lib/deprecated/http_server_common/request.h"
#include "lib/ffmpeg_utils/ffprobe/ffprobe.h"
#include "lib/files/mapped_file.h"
#include "lib/files/media/geotags.h"
#include "lib/hashing/hashing.h"
#include "lib/log/log.h"
#include "lib/runtime/client.h"
#include "lib/text/text.h"
#include "service/web/lumora_web/http_server/endpoints/video_info/provenance.h"
#include "service/web/lumora_web/http_server/form.h"
#include "service/web/lumora_web/state/server_state.h"

namespace {

// The file may have 256 << 20 = 268,435,456 bytes, which is 256 MiB.
constexpr FormSizes largest_form{.file = 256 << 20, .text = 2048};

// Reading, uploading and writing notes each call this first, so they draw on one shared budget.
Result<void, RateLimitExceeded> rate_limit(const Call& call) {
  return call.server.rate_limiters.video_info_read_only.rate_limit_request(call.request);
}

// Holds what the endpoints need after the inspection: the path for tools that open the file
// themselves, the mapped bytes for hashing, the typed finding for the database row and the
// provenance for the response.
struct InspectedVideo {
  std::filesystem::path path;
  MappedFile file;
  std::optional<video_info::VideoInfo> finding;
  Provenance provenance;
};

// Prepares a video for both endpoints that accept one. `endpoint_in_log` serves only to tell them
// apart in the log.
Result<InspectedVideo, CommonWebError> inspect(http::FormPart& part, std::string_view endpoint_in_log) {
  if (part.size == 0) return fail(CommonWebError::bad_input("empty file"));
  auto path = part.file();
  // Each step runs only if the one before it succeeded and otherwise hands on its error, so the
  // single check below covers all three. Geotags go before the file is mapped, so the checksum and
  // the copy in the bucket are made from the stripped bytes.
  auto removed = path ? remove_geotags_from_file(*path) : fail(path.error());
  auto file = removed ? MappedFile::open(*path) : fail(removed.error());
  if (!file) {
    log_error("{}: problem reading uploaded file: {}", endpoint_in_log, file.error().display());
    return fail(CommonWebError::from_error_with_message("could not read uploaded file", file.error()));
  }
  InspectedVideo video{*path, *std::move(file)};
  // Finding no marks isn't an error: `finding` stays empty and the client is told "unrecognized".
  if (auto finding = video_info::VideoInfo::from_bytes(video.file.bytes())) video.finding = *std::move(finding);
  video.provenance = to_provenance(video.finding, runtime::offload(runtime::Effort::Long, [&] {
                                     return video_info::encoder_tag(video.file.bytes());
                                   }));
  return video;
}

// ---- Inspecting a video ----

struct VideoInfoReadOnlyForm {
  static constexpr FormSizes largest = largest_form;
};

// Flattened puts the fields of the provenance next to `success` and not in an object of their own.
struct VideoInfoReadOnlyResponse {
  bool success = true;
  reflect::Flattened<Provenance> provenance;
};

Result<VideoInfoReadOnlyResponse, CommonWebError> read_info(Call& call, Form<VideoInfoReadOnlyForm> form) {
  TRY(rate_limit(call));
  auto video = TRY(inspect(form.file, "video_info"));
  return VideoInfoReadOnlyResponse{.provenance = std::move(video.provenance)};
}

// ---- Inspecting and storing a video ----

struct VideoInfoUploadForm {
  std::optional<std::string> maybe_filename;

  static constexpr FormSizes largest = largest_form;
};

struct VideoInfoUploadResponse {
  bool success = true;
  UploadedVideoToken uploaded_video_token;
  reflect::Flattened<Provenance> provenance;
};

// Spreads the copies over directories named by the first four characters of the checksum: "abcd12"
// would go to uploads/a/b/c/d/abcd12.mp4. The same bytes get the same name again. A failed upload
// is only logged, so the request goes on without a copy.
void keep_copy(const BucketClient& bucket, const std::filesystem::path& file, const std::string& sha1) {
  auto name = fmt::format("uploads/{}/{}/{}/{}/{}.mp4", sha1[0], sha1[1], sha1[2], sha1[3], sha1);
  if (auto kept = bucket.upload_file_bytes(name, file, "video/mp4"); !kept)
    log_warn("seedance video bucket upload failed for {}: {}", name, kept.error().display());
}

// The bounds are exclusive and must ascend, since the first one above the count wins. 480x360 has
// 172,800 pixels, which is too many for "tiny" and gives "half_k", and 1920x1080 has 2,073,600 and
// gives "two_k".
std::string_view size_class(uint64_t pixels) {
  constexpr std::pair<uint64_t, std::string_view> below[] = {{130'000, "tiny"},      {500'000, "half_k"},
                                                             {1'400'000, "one_k"},   {4'400'000, "two_k"},
                                                             {6'300'000, "three_k"}, {11'000'000, "four_k"}};
  for (auto [bound, name] : below)
    if (pixels < bound) return name;
  return "huge";
}

// Fills in the dimensions if it can and never fails the upload. An ffprobe error is logged, a file
// for which it reports no dimensions is passed over silently, and in both cases the three columns
// stay empty.
void probe_dimensions(const std::filesystem::path& file, mysql_queries::UploadedVideo& video) {
  auto probed = ffmpeg_utils::ffprobe_get_dimensions(file);
  if (!probed) log_warn("video_info upload: ffprobe failed; storing without dimensions: {}", probed.error().display());
  if (!probed || !*probed) return;
  video.maybe_width = (*probed)->width;
  video.maybe_height = (*probed)->height;
  video.maybe_resolution = size_class((*probed)->width * (*probed)->height);
}

// Builds the row step by step and writes it last, after the copy and the probing, because the row
// carries the dimensions.
Result<VideoInfoUploadResponse, CommonWebError> upload(Call& call, Form<VideoInfoUploadForm> form) {
  TRY(rate_limit(call));
  auto video = TRY(inspect(form.file, "video_info upload"));
  // A file name in the form wins over that of the file part even if it is blank, so sending " "
  // stores no name at all. The form's limit of 256 MiB keeps the size within 32 bits.
  mysql_queries::UploadedVideo row{
      .sha1_checksum = sha1_hash_bytes_as_crockford(video.file.bytes()),
      .filesize_bytes = static_cast<uint32_t>(form.file.size),
      .upload_ip_address = get_request_ip(call.request),
      .maybe_filename = trim_or_empty(form->maybe_filename ? form->maybe_filename : form.file.file_name)};
  if (video.finding) record_finding(*video.finding, row);
  // The bucket is optional, and without one the video is recorded but not copied.
  if (const auto& bucket = call.server.partner_video_bucket) keep_copy(*bucket, video.path, row.sha1_checksum);
  probe_dimensions(video.path, row);
  // Has to come before the upsert, so that nothing is written if some of the work above was
  // skipped.
  TRY(runtime::check_no_work_was_skipped());
  // Uploading the same bytes again updates the existing row and returns its token.
  auto token = TRY(mysql_queries::upsert_uploaded_video(call.server.mysql, row));
  return VideoInfoUploadResponse{.uploaded_video_token = std::move(token), .provenance = std::move(video.provenance)};
}

// ---- Notes, which anyone who knows their token may replace ----

struct VideoInfoNoteRequest {
  UploadedVideoToken uploaded_video_token;
  // If this is set, the note with this token is replaced and uploaded_video_token isn't used.
  // Otherwise a new note is added to that video.
  std::optional<UploadVideoNoteToken> maybe_uploaded_video_note_token;
  std::optional<std::string> maybe_filename;
  std::optional<UploadedVideoNoteReportedModelType> maybe_reported_model_type;
  std::optional<std::string> maybe_reported_model_name;
  std::optional<UploadedVideoNoteReportedWebsite> maybe_website;
  std::optional<std::string> maybe_other_website, maybe_comments, maybe_email_address;
  // Leaving one of these out means false, also when an existing note is replaced.
  std::optional<bool> can_share_report, was_scammed;
};

struct VideoInfoNoteResponse {
  bool success = true;
  UploadVideoNoteToken uploaded_video_note_token;
};

// Builds the whole note from the request, so a field that is left out of a replacement is cleared,
// not kept. Comments, names and addresses that contain only spaces are stored as absent.
Result<VideoInfoNoteResponse, CommonWebError> write_note(Call& call, VideoInfoNoteRequest request) {
  TRY(rate_limit(call));
  mysql_queries::UploadedVideoNote note{.maybe_filename = request.maybe_filename,
                                        .maybe_reported_model_type = request.maybe_reported_model_type,
                                        .maybe_reported_model_name = trim_or_empty(request.maybe_reported_model_name),
                                        .maybe_website = request.maybe_website,
                                        .maybe_other_website = trim_or_empty(request.maybe_other_website),
                                        .maybe_comments = trim_or_empty(request.maybe_comments),
                                        .maybe_email_address = trim_or_empty(request.maybe_email_address),
                                        .can_share_report = request.can_share_report.value_or(false),
                                        .was_scammed = request.was_scammed.value_or(false)};
  auto ip_address = get_request_ip(call.request);
  // Holds a value on both paths below: the token from the request after an update, or the new one
  // after an insert. That makes the dereference in the response valid.
  auto token = request.maybe_uploaded_video_note_token;
  if (token) TRY(mysql_queries::update_uploaded_video_note(call.server.mysql, *token, note, ip_address));
  else
    token = TRY(
        mysql_queries::insert_uploaded_video_note(call.server.mysql, request.uploaded_video_token, note, ip_address));
  return VideoInfoNoteResponse{.uploaded_video_note_token = *token};
}

}  // namespace

http::Response video_info_read_info_handler(Call& call) { return answer(call, read_info); }
http::Response video_info_upload_handler(Call& call) { return answer(call, upload); }
http::Response video_info_notes_handler(Call& call) { return answer(call, write_note); }
