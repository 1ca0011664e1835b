#pragma once
// Takes what a provider has made over into its creator's library, and ends the job with it.
#include "schema/public/enums/media_files.h"
#include "service/job/provider_poller/poller.h"

// What a file is taken for; its bytes are not looked at.
struct FileFormat {
  std::string_view label, extension, mime_type;
  MediaFileClass media_class;
  MediaFileType media_type;
};

struct ProviderResult {
  std::string url;
  std::optional<std::string> cover_url;  // the job does without a cover that can't be had
  FileFormat format;
  MediaFileOriginProductCategory product;
  bool names_generation_provider = true;
  bool is_of_operation = false;  // the log then speaks of that, and else of the job
};

struct StoringError {
  enum class Step : uint8_t { Download, Hash, Upload, Insert, MarkDone } step;
  std::string_view label;
  Error cause;
  bool is_gone = false;  // what was to be downloaded
  std::string display() const;
};

// The files enter the library together with the job's end or not at all, so a later pass may simply try again.
Result<PollOutcome, StoringError> complete_job(const JobDependencies& with, const PendingProviderJob& job,
                                               const ProviderResult& result);

// Tells the health endpoint how it went, and the log of a failure. The provider's word is "operation" or the like.
PollOutcome count_completion(const Worker& worker, const PendingProviderJob& job, std::string_view providers_word,
                             const Result<PollOutcome>& completed);

// JPEG where the path ends so, else PNG.
FileFormat guess_image_format_from_url(std::string_view url);
