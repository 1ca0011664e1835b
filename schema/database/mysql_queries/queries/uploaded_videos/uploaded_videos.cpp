/*
 * Stores uploaded videos and the notes on them. Tokens are generated here while a row is built,
 * not by the database. A video is stored by an upsert followed by a lookup, because its content
 * may already have a row, while a note is a plain insert or update.
 */
#include "schema/database/mysql_queries/queries/uploaded_videos/uploaded_videos.h"

#include "schema/database/mysql_queries/insert_rows.h"

namespace mysql_queries {

namespace {

// Flattened puts the fields of the video next to the token, as columns of the same row.
struct UploadedVideoRow {
  UploadedVideoToken token = UploadedVideoToken::generate();
  reflect::Flattened<UploadedVideo> video;
};

}  // namespace

Result<UploadedVideoToken, DatabaseError> upsert_uploaded_video(Transactor db, const UploadedVideo& video) {
  // The token, checksum, size and upload_ip_address aren't in the update list, so an existing row
  // keeps them. The address of the repeated upload goes to maybe_updated_ip_address instead.
  TRY(insert_rows(db, "INSERT INTO uploaded_videos", std::vector<UploadedVideoRow>{{.video = video}}, R"(
      ON DUPLICATE KEY UPDATE
        maybe_filename = VALUES(maybe_filename),
        maybe_width = VALUES(maybe_width),
        maybe_height = VALUES(maybe_height),
        maybe_resolution = VALUES(maybe_resolution),
        maybe_detected_model_family = VALUES(maybe_detected_model_family),
        maybe_detected_model_type = VALUES(maybe_detected_model_type),
        maybe_report = VALUES(maybe_report),
        maybe_updated_ip_address = VALUES(upload_ip_address),
        version = version + 1)"));
  // After a repeated upload the token generated above was never stored, so the valid one has to be
  // read back by checksum.
  return db.fetch_one<UploadedVideoToken>("SELECT token FROM uploaded_videos WHERE sha1_checksum = ?",
                                          video.sha1_checksum);
}

namespace {

struct UploadedVideoNoteRow {
  UploadVideoNoteToken token = UploadVideoNoteToken::generate();
  UploadedVideoToken uploaded_video_token;
  reflect::Flattened<UploadedVideoNote> note;
  std::string comment_create_ip_address;
};

}  // namespace

Result<UploadVideoNoteToken, DatabaseError> insert_uploaded_video_note(Transactor db, const UploadedVideoToken& video,
                                                                       const UploadedVideoNote& note,
                                                                       const std::string& ip_address) {
  // The token is generated as the row is built, so it can be returned without another query.
  UploadedVideoNoteRow row{.uploaded_video_token = video, .note = note, .comment_create_ip_address = ip_address};
  TRY(db.insert("uploaded_video_notes", row));
  return row.token;
}

Result<void, DatabaseError> update_uploaded_video_note(Transactor db, const UploadVideoNoteToken& token,
                                                       const UploadedVideoNote& note, const std::string& ip_address) {
  // The values are bound by position, so their order must match the SET list, with the token last.
  // An empty optional overwrites the old value.
  TRY(db.execute(R"(
      UPDATE uploaded_video_notes
      SET maybe_filename = ?, maybe_reported_model_type = ?, maybe_reported_model_name = ?, maybe_website = ?,
        maybe_other_website = ?, maybe_comments = ?, maybe_email_address = ?, can_share_report = ?, was_scammed = ?,
        maybe_comment_update_ip_address = ?, version = version + 1
      WHERE token = ?)",
                 note.maybe_filename, note.maybe_reported_model_type, note.maybe_reported_model_name,
                 note.maybe_website, note.maybe_other_website, note.maybe_comments, note.maybe_email_address,
                 note.can_share_report, note.was_scammed, ip_address, token));
  return {};
}

}  // namespace mysql_queries
