#pragma once
#include <cerrno>
#include <cstring>

#include "lib/result/result.h"

struct ProcessSingleJobError {
  Error error;
  bool is_filesystem_full = false;  // models have to make room

  ProcessSingleJobError(Error error) : error(std::move(error)) {}

  // Errors about files end with the system's reason.
  static ProcessSingleJobError from_io_error(Error error) {
    ProcessSingleJobError job_error(std::move(error));
    job_error.is_filesystem_full = job_error.error.message().ends_with(strerror(ENOSPC));
    return job_error;
  }
  std::string debug() const { return is_filesystem_full ? "FilesystemFull" : "Other(" + error.debug() + ")"; }
};

template <class T>
using JobResult = Result<T, ProcessSingleJobError>;

// For TRY around what writes to the disk.
template <class T>
JobResult<T> on_disk(Result<T> result) {
  if (!result) return fail(ProcessSingleJobError::from_io_error(std::move(result).error()));
  return result;
}
