#pragma once
// Functions with which uploads determine the type of their file, and store it.
#include "lib/files/media/decode_basic_audio_info.h"
#include "service/media_storage/media_storage.h"
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/uploader.h"

struct UploadMediaSuccessResponse {
  bool success = true;
  MediaFileToken media_file_token;
};

// Removes from the uploaded file where it was taken, and returns its path. Use this for every file that is stored.
// `FormPart::file()` also returns a path, but if you store that file, everybody can see where a photo was taken.
Result<std::filesystem::path, MediaFileUploadError> remove_geotags_from_upload(http::FormPart& file);

// Returns the MIME type that the file's first bytes indicate, or nullopt if it is unknown.
Result<std::optional<std::string>, MediaFileUploadError> sniff_upload(const std::filesystem::path& file);
// Returns the file's MIME type, and fails if it is not one of these.
Result<std::string, MediaFileUploadError> permitted_mime_type(const std::filesystem::path& file,
                                                              std::span<const std::string_view> permitted);
std::unexpected<MediaFileUploadError> refuse_mime_type(std::string_view mime_type);
std::unexpected<MediaFileUploadError> refuse_unknown_mime_type(const std::optional<std::string>& mime_type);
// Returns the MIME type as error messages repeat it to the client: without any characters that could have a meaning
// there.
std::string shown_mime_type(std::string_view mime_type);
// Returns the extension with its period, or an empty string for an unknown type. Objects get this extension instead of
// that of the client's file name, which must not become part of a public URL.
std::string extension_of_mime_type(std::string_view mime_type);

// Fails if the file is not really audio or video.
Result<BasicAudioInfo, MediaFileUploadError> decode_uploaded_audio(const std::filesystem::path& file);
// Returns the duration, and fails like decode_uploaded_audio(). Returns nullopt for formats that aren't decoded.
Result<std::optional<uint64_t>, MediaFileUploadError> audio_duration_millis(const std::filesystem::path& file,
                                                                            std::string_view mime_type);

// Rejects an intermediate file that belongs to a prompt.
Result<void, MediaFileUploadError> check_intermediate_file(std::optional<bool> is_intermediate,
                                                           const std::optional<PromptToken>& prompt);

// Returns a row with what is known from the uploader and their form.
mysql_queries::InsertMediaFileGenericArgs upload_row(const Uploader& uploader, std::optional<Visibility> visibility,
                                                     const std::optional<std::string>& generation_provider);
// Media whose form names a generation provider count as generated, even if that provider is our own system.
mysql_queries::FileUploadOrigin origin_of_medium(const mysql_queries::InsertMediaFileGenericArgs& row);

Result<UploadMediaSuccessResponse, MediaFileUploadError> store_upload(const Call& call, MediaFileToStore file);
