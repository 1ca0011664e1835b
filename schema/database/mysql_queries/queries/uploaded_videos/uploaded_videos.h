#pragma once
// Videos that visitors have uploaded to find out which model made them, and the notes that visitors add to them.
#include "lib/mysql/mysql.h"
#include "schema/public/enums/uploaded_videos.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

struct UploadedVideo {
  std::string sha1_checksum;
  uint32_t filesize_bytes;
  std::string upload_ip_address;
  std::optional<std::string> maybe_filename;
  std::optional<uint32_t> maybe_width, maybe_height;
  std::optional<std::string> maybe_resolution;
  std::optional<UploadedVideoDetectedModelFamily> maybe_detected_model_family;
  std::optional<UploadedVideoDetectedModelType> maybe_detected_model_type;
  std::optional<std::string> maybe_report;
};
// Inserts one row per video content. If the same video is uploaded again, the row keeps its token and its first
// address, and gets the new findings.
Result<UploadedVideoToken, DatabaseError> upsert_uploaded_video(Transactor db, const UploadedVideo& video);

struct UploadedVideoNote {
  std::optional<std::string> maybe_filename;
  std::optional<UploadedVideoNoteReportedModelType> maybe_reported_model_type;
  std::optional<std::string> maybe_reported_model_name;
  std::optional<UploadedVideoNoteReportedWebsite> maybe_website;
  std::optional<std::string> maybe_other_website, maybe_comments, maybe_email_address;
  bool can_share_report, was_scammed;
};
// Doesn't check that the video exists.
Result<UploadVideoNoteToken, DatabaseError> insert_uploaded_video_note(Transactor db, const UploadedVideoToken& video,
                                                                       const UploadedVideoNote& note,
                                                                       const std::string& ip_address);
// Replaces the whole note. Does nothing if no note has this token.
Result<void, DatabaseError> update_uploaded_video_note(Transactor db, const UploadVideoNoteToken& token,
                                                       const UploadedVideoNote& note, const std::string& ip_address);

}  // namespace mysql_queries
