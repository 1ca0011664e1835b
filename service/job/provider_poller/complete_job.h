#pragma once
// Stores a provider's result in the media library of the job's creator, and completes the job.
#include "schema/public/enums/media_files.h"
#include "service/job/provider_poller/poller.h"

// The format that a file is assumed to have. Its content is not checked.
struct FileFormat {
  std::string_view label, extension, mime_type;
  MediaFileClass media_class;
  MediaFileType media_type;
};

struct ProviderResult {
  std::string url;
  std::optional<std::string> cover_url;  // if it can't be downloaded, the job is completed without a cover
  FileFormat format;
  MediaFileOriginProductCategory product;
  bool names_generation_provider = true;
  bool is_of_operation = false;  // if true, log lines name the operation instead of the job
};

struct StoringError {
  enum class Step : uint8_t { Download, Hash, Upload, Insert, MarkDone } step;
  std::string_view label;
  Error cause;
  bool may_be_gone = false;  // the link may have expired, so the job is given up once it is older than a day
  std::string display() const;
};

// Adds the files to the library and marks the job as done in one transaction, so that a later pass can simply try again
// after a failure.
Result<PollOutcome, StoringError> complete_job(const JobDependencies& with, const PendingProviderJob& job,
                                               const ProviderResult& result);

// Counts the outcome for the health endpoint, and logs a failure. `providers_word` is the provider's term for a job,
// such as "operation".
PollOutcome count_completion(const Worker& worker, const PendingProviderJob& job, std::string_view providers_word,
                             const Result<PollOutcome>& completed);

// Returns JPEG if the path ends in .jpg or .jpeg, and PNG otherwise.
FileFormat guess_image_format_from_url(std::string_view url);
