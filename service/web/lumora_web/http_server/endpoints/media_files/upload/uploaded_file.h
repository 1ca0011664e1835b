#pragma once
// What uploads do with their file: find out its type by its bytes, and store it.
#include "lib/files/media/decode_basic_audio_info.h"
#include "service/media_storage/media_storage.h"
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/uploader.h"

struct UploadMediaSuccessResponse {
  bool success = true;
  MediaFileToken media_file_token;
};

Result<std::filesystem::path, MediaFileUploadError> path_of_upload(http::FormPart& file);

// None for what nobody knows.
Result<std::optional<std::string>, MediaFileUploadError> sniff_upload(const std::filesystem::path& file);
// Refuses everything but these MIME types.
Result<std::string, MediaFileUploadError> permitted_mime_type(const std::filesystem::path& file,
                                                              std::span<const std::string_view> permitted);
std::unexpected<MediaFileUploadError> refuse_mime_type(std::string_view mime_type);
std::unexpected<MediaFileUploadError> refuse_unknown_mime_type(const std::optional<std::string>& mime_type);
// As it is repeated to the client: without the characters that could mean something there.
std::string shown_mime_type(std::string_view mime_type);
// With its period. The client's own file name has no part in public addresses.
std::string extension_of_mime_type(std::string_view mime_type);

// A file that is no sound or video in truth is refused.
Result<BasicAudioInfo, MediaFileUploadError> decode_uploaded_audio(const std::filesystem::path& file);
// The same, of the formats whose sound is looked at.
Result<std::optional<uint64_t>, MediaFileUploadError> audio_duration_millis(const std::filesystem::path& file,
                                                                            std::string_view mime_type);

// An intermediate file has no place in a prompt.
Result<void, MediaFileUploadError> check_intermediate_file(std::optional<bool> is_intermediate,
                                                           const std::optional<PromptToken>& prompt);

// What the uploader and his form tell about the file.
mysql_queries::InsertMediaFileGenericArgs upload_row(const Uploader& uploader, std::optional<Visibility> visibility,
                                                     const std::optional<std::string>& generation_provider);
// A picture, sound or film whose provider is named was generated there, even if that is we ourselves.
mysql_queries::FileUploadOrigin origin_of_medium(const mysql_queries::InsertMediaFileGenericArgs& row);

Result<UploadMediaSuccessResponse, MediaFileUploadError> store_upload(const Call& call, MediaFileToStore file);
