# Builds, formats and checks the sources.

BUILD=build

dev_build() {
  take_build_options "$@"
  need_packages "${BUILD_PACKAGES[@]}"
  build "${arguments[@]}"
}

# Sets BUILD, and puts all arguments that are not options into `arguments`.
take_build_options() {
  arguments=()
  local argument
  for argument; do
    case $argument in
      --sanitize) BUILD=build-sanitize ;;
      -*) die "Unknown option: $argument" ;;
      *) arguments+=("$argument") ;;
    esac
  done
}

# Runs CMake unless the build folder is ready. After that, Ninja runs it again when a CMakeLists.txt or the set of sources
# changes.
configure() {
  ! is_configured || return 0
  local sanitize=OFF
  [[ $BUILD == build ]] || sanitize=ON
  rm -f "$BUILD/build.ninja" # otherwise, a failure here would count as success the next time
  # Uses Debian's compiler, with which the libraries were built, even if another g++ comes first in PATH.
  CXX=${CXX:-/usr/bin/g++} cmake --fresh -G Ninja -S . -B "$BUILD" -DSANITIZE="$sanitize"
}

# If this folder was copied or moved, the build folder still refers to the sources of the old one. If Debian was upgraded
# to a new release, which has another version of CMake, it refers to libraries that no longer exist.
is_configured() {
  [[ -f $BUILD/build.ninja ]] &&
    [[ $(sed -n 's/^CMAKE_HOME_DIRECTORY:INTERNAL=//p' "$BUILD/CMakeCache.txt") -ef . ]] &&
    [[ -d $BUILD/CMakeFiles/$(cmake --version | sed -n 's/^cmake version //p') ]]
}

build() {
  alone "$BUILD" build_in_folder "$@"
}

build_in_folder() {
  configure
  ninja -C "$BUILD" -j "$JOBS" "$@"
}

# Lists all sources, including new files that git does not track yet.
sources() {
  local file
  git ls-files -z --cached --others --exclude-standard '*.cpp' '*.h' | while IFS= read -rd '' file; do
    [[ ! -f $file ]] || printf '%s\0' "$file"
  done
}

dev_format() {
  need_packages clang-format-19
  sources | xargs -0 -r clang-format-19 -i
}

# dev_lint [PATH-REGEX...]
dev_lint() {
  need_packages "${BUILD_PACKAGES[@]}" clang-tidy-19
  alone "$BUILD" configure
  refuse_traps
  # Clang can't read the header that g++ has precompiled, so this includes the original instead. The path is in quotes
  # if the name of the folder contains a blank.
  mkdir -p .cache/lint
  sed -E 's# -include (\\"[^"]*|[^ "]*)cmake_pch\.hxx(\\")?# -include lib/precompiled.h#; s# -fpch-preprocess##' \
    "$BUILD/compile_commands.json" >.cache/lint/compile_commands.json
  run-clang-tidy-19 -quiet -p .cache/lint -j "$JOBS" "$@"
}
