/*
 * Lets the kinds of project share the same code for saving. A caller passes one of the constants
 * below, which determines the types in the row and the name of the stored object, to store_project
 * for a new document or to replace_project for an existing token. The forms hold the texts that
 * accompany the file.
 */
#pragma once
// Documents of the editors. They are JSON files, stored unchanged. When the user saves a document again, it replaces
// the file under the same token.
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/uploaded_file.h"

// The views don't own their text, so it must outlive the settings; the constants below refer to
// literals.
struct ProjectUploadSettings {
  MediaFileProjectType project_type;
  MediaFileType media_type;
  std::string_view prefix, extension;
};
inline constexpr ProjectUploadSettings scene_3d{MediaFileProjectType::Scene3d, MediaFileType::SceneJson, "scene_",
                                                ".scn.json"};
// This kind, the mood board and the video timeline share a prefix, so only the extension, such as
// ".editor.json" or ".mood.json", tells their objects apart.
inline constexpr ProjectUploadSettings editor_2d{MediaFileProjectType::Editor2d, MediaFileType::EditorJson, "zentile_",
                                                 ".editor.json"};
inline constexpr ProjectUploadSettings mood_board{MediaFileProjectType::MoodBoard, MediaFileType::MoodJson, "zentile_",
                                                  ".mood.json"};
inline constexpr ProjectUploadSettings video_timeline{MediaFileProjectType::VideoTimeline, MediaFileType::TimelineJson,
                                                      "zentile_", ".timeline.json"};

struct NewProjectMultipartForm {
  std::string uuid_idempotency_token;
  std::optional<std::string> maybe_title;
  std::optional<Visibility> maybe_visibility;
};
// Has no title or visibility, because a replacement leaves those of the row unchanged.
struct UpdateProjectMultipartForm {
  std::string uuid_idempotency_token;
};

// `row` contains the values that differ between files of this kind.
Result<UploadMediaSuccessResponse, MediaFileUploadError> store_project(const Call& call,
                                                                       const ProjectUploadSettings& kind,
                                                                       http::FormPart& file,
                                                                       mysql_queries::InsertMediaFileGenericArgs row);

// Yes leaves the media_type of the row alone, so that a scene stored as scene_ron remains one. No
// overwrites it with the type of the kind.
enum class KeepsMediaType : bool { No, Yes };
Result<UploadMediaSuccessResponse, MediaFileUploadError> replace_project(const Call& call,
                                                                         const ProjectUploadSettings& kind,
                                                                         http::FormPart& file, const Uploader& uploader,
                                                                         const MediaFileToken& token,
                                                                         KeepsMediaType keeps_media_type);
