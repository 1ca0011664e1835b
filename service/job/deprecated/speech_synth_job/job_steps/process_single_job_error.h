#pragma once
#include <cerrno>
#include <cstring>

#include "lib/result/result.h"

struct ProcessSingleJobError {
  Error error;
  bool is_filesystem_full = false;  // cached models must be deleted to free space

  ProcessSingleJobError(Error error) : error(std::move(error)) {}

  // Detects a full disk by the system's message, with which errors about files end.
  static ProcessSingleJobError from_io_error(Error error) {
    ProcessSingleJobError job_error(std::move(error));
    job_error.is_filesystem_full = job_error.error.message().ends_with(strerror(ENOSPC));
    return job_error;
  }
  std::string debug() const { return is_filesystem_full ? "FilesystemFull" : "Other(" + error.debug() + ")"; }
};

template <class T>
using JobResult = Result<T, ProcessSingleJobError>;

// Wrap functions that write to the disk in this: TRY(on_disk(...)). A full disk is then reported as such.
template <class T>
JobResult<T> on_disk(Result<T> result) {
  if (!result) return fail(ProcessSingleJobError::from_io_error(std::move(result).error()));
  return result;
}
