/*
 * Downloads the file to disk, obtains an upload URL from the partner site and sends the file
 * there, logging whichever step fails.
 */
#include "service/web/lumora_web/http_server/endpoints/generate/vezero_uploads.h"

#include "api_clients/vezero_web_client/requests.h"
#include "lib/http_client/download.h"
#include "lib/log/log.h"
#include "lib/url_utils/extension.h"

Result<std::string, CommonWebError> copy_to_vezero(const VezeroWebClient& client, const std::string& url,
                                                   std::string_view site_in_log) {
  auto file = http_download_url_to_file(url, UrlFrom::OurselvesOrProvider);
  if (!file) {
    log_warn("Error downloading media file from CDN: {}", file.error().display());
    return fail(file.error());
  }
  // Comes after the download, so an unreachable file requests no upload. A URL without an
  // extension is announced as png.
  auto prepared = prepare_file_upload(client, extract_extension_from_url_str(url).value_or("png"));
  if (!prepared) {
    log_warn("Error preparing {} file upload: {}", site_in_log, prepared.error().debug());
    return fail(prepared.error());
  }
  auto copy = upload_file(client.host, prepared->upload_url, file->path());
  if (!copy) log_warn("Error uploading file to {}: {}", site_in_log, copy.error().debug());
  return copy;
}
