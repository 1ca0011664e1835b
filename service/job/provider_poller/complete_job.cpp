/*
 * Turns a provider's finished result into a file in the public bucket and rows in the database.
 * The result is downloaded and stored first, then the optional cover, and only then does one
 * transaction lock the job, insert the rows and mark the job done. A failure travels up as a
 * StoringError that carries its step, from which callers word their logs and alerts. A failed
 * result ends the attempt, while a failed cover is only logged.
 */
#include "service/job/provider_poller/complete_job.h"

#include "lib/files/filesys/filesys.h"
#include "lib/http_client/download.h"
#include "lib/log/log.h"
#include "lib/url_utils/url.h"
#include "schema/database/mysql_queries/queries/generic_inference/mark_jobs.h"
#include "service/media_storage/media_storage.h"
#include "service/media_storage/result_row.h"

using Step = StoringError::Step;

namespace {

constexpr std::string_view cover = "thumbnail";

// Returns true if a download may have failed because its link has expired. Hosts report that in many ways: S3 with 403,
// others with 400, 401, 404 or 410, or with a web page and the status 200. But they also send web pages during
// maintenance. So the job is given up only if its download still fails like this after a day.
bool may_have_expired(const std::string& url, int status) {
  // 408 and 429 ask for another attempt, so they say nothing about the link. For example, 403 and
  // 200 give true, 429 and 503 give false, and a URL that can't be parsed gives true whatever the
  // status.
  bool may_be_tried_again = status == 408 || status == 429;
  return ((status / 100 == 4 || status / 100 == 2) && !may_be_tried_again) || !Url::parse(url);
}

// Holds references to the arguments of complete_job, so it must not outlive that call.
struct Completion {
  const JobDependencies& with;
  const PendingProviderJob& job;
  const ProviderResult& result;
  // Built from `job` and `result`, so it must stay declared after them: members are initialized in
  // the order of their declaration.
  const std::string subject = result.is_of_operation ? "operation " + job.request_id : "job " + job.job_token.text;

  Result<StoredObject, StoringError> take_into_bucket(const std::string& url, const FileFormat& format) const {
    log_info("Downloading {} for {} from: {}", format.label, subject, url);
    auto file = http_download_url_to_file(url, UrlFrom::OurselvesOrProvider);
    if (!file)
      return fail(
          StoringError{Step::Download, format.label, file.error(), may_have_expired(url, file.error().status_code)});
    // A size that can't be read counts as 0 and is thus reported as an empty file.
    auto size = filesys::file_size(file->path()).value_or(0);
    log_info("Downloaded {} {}bytes for {}", size, format.label == cover ? "thumbnail " : "", subject);
    // `may_be_gone` stays false here, so an empty file never makes the job Gone, however old the
    // job is.
    if (size == 0) return fail(StoringError{Step::Download, format.label, Error("the file is empty")});

    auto row = result_row(job);
    row.media_class = format.media_class;
    row.media_type = format.media_type;
    row.maybe_mime_type = format.mime_type;
    row.origin_product_category = result.product;
    row.creator_set_visibility = *job.creator_set_visibility;
    // The row made from the job may name the provider. Results that must not reveal it have the
    // name removed before the row is stored.
    if (!result.names_generation_provider) row.maybe_generation_provider.reset();
    auto object = store_object(with.public_bucket,
                               {.file = file->path(),
                                .extension = std::string(format.extension),
                                .row = std::move(row),
                                .upload_line = fmt::format("Uploading {} to public bucket at path", format.label)});
    if (object) return *std::move(object);
    // Whatever fails in store_object other than the upload is reported as Hash.
    auto step = object.error().step == MediaStorageError::Step::Upload ? Step::Upload : Step::Hash;
    return fail(StoringError{step, format.label, object.error().cause});
  }

  std::optional<StoredObject> take_cover_into_bucket() const {
    if (!result.cover_url) return std::nullopt;
    auto object = take_into_bucket(*result.cover_url, guess_image_format_from_url(*result.cover_url));
    if (!object) {
      log_warn("Failed to create {} for {}: {}. Continuing without cover.",
               result.is_of_operation ? "thumbnail cover image" : "thumbnail", subject, object.error().display());
      return std::nullopt;
    }
    // The cover is marked as a system file and names neither job nor provider, so the result's row
    // is the one that leads back to the job.
    object->row.is_intermediate_system_file = true;
    object->row.maybe_source_job_token.reset();
    object->row.maybe_generation_provider.reset();
    return *std::move(object);
  }

  // Returns false if another process has completed or failed the job in the meantime. That is possible because the
  // polling lock can be lost during a long download.
  Result<bool, StoringError> enter_and_mark_done(const StoredObject& object,
                                                 const std::optional<StoredObject>& cover_object) const {
    // Lives outside the transaction, so that after a failure it still tells which step was
    // reached.
    auto step = Step::Insert;
    auto ended = with.worker.mysql.transaction([&](mysql::Transaction& transaction) -> Result<bool> {
      // Set again inside, so that the step starts over if the function is run more than once.
      step = Step::Insert;
      // The lock comes before the inserts. If the job is no longer pending, the transaction ends
      // without having added a row.
      if (!TRY(mysql_queries::lock_pending_job(transaction, job.job_token))) return false;
      // A copy, because `object` is const and the cover's token is known only once the cover has
      // been inserted. This is why the cover goes in first.
      auto row = object.row;
      if (cover_object) {
        auto inserted = TRY(insert_media_file_generic(transaction, cover_object->path, cover_object->row));
        log_info("Created thumbnail media file {} for {}.", inserted.token, subject);
        row.maybe_cover_image_media_file_token = inserted.token;
      }
      auto file = TRY(insert_media_file_generic(transaction, object.path, row)).token;
      log_info("Created media file {} for {}. Marking job {}complete.", file, subject,
               result.is_of_operation ? job.job_token.text + " " : "");
      // From here on an error counts as MarkDone, including one that arises when the transaction
      // is committed.
      step = Step::MarkDone;
      TRY(mysql_queries::mark_generic_inference_job_successfully_done_by_token(
          transaction, job.job_token, {InferenceResultType::MediaFile, file.text}));
      return true;
    });
    if (ended) return *ended;
    if (step == Step::MarkDone) log_error("Error marking job {} done: {}", job.job_token, ended.error().debug());
    return fail(StoringError{step, result.format.label, ended.error()});
  }
};

}  // namespace

// Yields, for example, "error downloading video: " followed by the cause. MarkDone leaves the
// switch and gets its text from the return below it.
std::string StoringError::display() const {
  auto doing = [&]() -> std::string {
    switch (step) {
      case Step::Download: return fmt::format("downloading {}", label);
      case Step::Hash: return fmt::format("hashing {}", label);
      case Step::Upload: return fmt::format("uploading {} to bucket", label);
      case Step::Insert: return "inserting media file record";
      case Step::MarkDone: break;
    }
    return "marking job done";
  };
  return fmt::format("error {}: {}", doing(), cause.debug());
}

// Stores the cover last. A result that can't be downloaded is tried again in every pass, and each pass would otherwise
// leave a cover behind.
Result<PollOutcome, StoringError> complete_job(const JobDependencies& with, const PendingProviderJob& job,
                                               const ProviderResult& result) {
  Completion completion{with, job, result};
  auto object = completion.take_into_bucket(result.url, result.format);
  // Must precede the general failure check. With a 403, a job of two hours returns the error and
  // stays pending, whereas one older than a day returns Gone, and the polling loop then marks it
  // as failed.
  if (!object && object.error().may_be_gone && job.is_older_than_a_day) return PollOutcome::Gone;
  if (!object) return fail(object.error());
  auto cover_object = completion.take_cover_into_bucket();
  log_info("Uploaded {} for {}. Creating media file record.", result.format.label, completion.subject);
  // Both answers lead to Answered, since a job that another process has ended needs no further
  // work here.
  if (TRY(completion.enter_and_mark_done(*object, cover_object)))
    log_info("Job {} completed successfully.", job.job_token);
  else log_warn("Another process has already completed or failed job {}.", job.job_token);
  return PollOutcome::Answered;
}

PollOutcome count_completion(const Worker& worker, const PendingProviderJob& job, std::string_view providers_word,
                             const Result<PollOutcome>& completed) {
  // A failure to store is still Answered: the provider did respond, and NotAnswered would make the
  // pass look like an outage of the provider.
  if (!completed) {
    log_warn("Error processing completed {} {} for job {}: {}", providers_word, job.request_id, job.job_token,
             completed.error().debug());
    worker.job_stats.increment_failure_count();
    return PollOutcome::Answered;
  }
  // Gone is passed on without being counted as a success or a failure.
  if (*completed == PollOutcome::Answered) worker.job_stats.increment_success_count();
  return *completed;
}

FileFormat guess_image_format_from_url(std::string_view url) {
  // Cuts off the query and fragment, so "/a.jpg?x=1" is judged as "/a.jpg". Without either,
  // find_first_of returns npos and the whole URL is kept.
  auto path = url.substr(0, url.find_first_of("?#"));
  if (path.ends_with(".jpg") || path.ends_with(".jpeg"))
    return {cover, ".jpg", "image/jpeg", MediaFileClass::Image, MediaFileType::Jpg};
  return {cover, ".png", "image/png", MediaFileClass::Image, MediaFileType::Png};
}
