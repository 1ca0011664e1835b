# Runs the tests, the benchmarks and the server.

dev_test() {
  take_build_options "$@"
  need_packages "${BUILD_PACKAGES[@]}" "${SERVICE_PACKAGES[@]}"
  refuse_traps
  build
  select_tests "${arguments[0]:-}"
  begin_throw_away_run
  # The tests run in an unusual time zone, because nothing may depend on the machine's. This notation works without time
  # zone files.
  TZ=XXX-5:30 attend tests \
    ctest --test-dir "$BUILD" -j 4 --timeout 600 --output-on-failure --no-tests=error "${selection[@]}" ||
    die "$(list_failures "$BUILD/Testing/Temporary/LastTest.log")"
}

# Lists the test cases that started but didn't pass, from a log of ctest. A case may have crashed its whole program.
list_failures() {
  printf '\nFailed tests (their complete output is in %s):\n' "$1"
  awk '
    / Testing: / { program = $3; failures = 0 }
    /^\[ RUN |^<end of output>/ && name { print "  " program ": " name; ++failures; name = "" }
    /^\[ RUN / { name = $4 }
    /^\[ +(OK|SKIPPED) / && $4 == name { name = "" }
    /^Test Failed/ && !failures { print "  " program ", outside its test cases" }
  ' "$1"
}

# dev_exec COMMAND...: first builds the programs that the command names, such as build/lib_tests.
dev_exec() {
  need_packages "${SERVICE_PACKAGES[@]}"
  if [[ " $*" == *[\ /]"$BUILD"/* || ! -x $BUILD/migrate_database ]]; then
    build_named_programs "$@" >&2 # because standard output belongs to the command
  fi
  begin_throw_away_run
  "$@"
}

# build_named_programs WORD...: builds migrate_database, and those of the words that are paths of programs in $BUILD.
build_named_programs() {
  local word targets=()
  need_packages "${BUILD_PACKAGES[@]}"
  build migrate_database # first, because this also updates the list of targets
  for word; do
    word=${word#"$PWD/"}
    word=${word#./}
    [[ $word != "$BUILD"/* ]] || ! alone "$BUILD" is_target "${word#"$BUILD"/}" || targets+=("${word#"$BUILD"/}")
  done
  [[ ${#targets[@]} == 0 ]] || build "${targets[@]}"
}

is_target() {
  ninja -C "$BUILD" -t query "$1" &>/dev/null
}

begin_throw_away_run() {
  begin_run "$(mktemp -d "${TMPDIR:-/tmp}/lumora-test.XXXXXX")"
  start_services
  migrate
}

# select_tests FILTER: selects the test programs whose name contains the filter. If there are none, selects the test
# cases whose name contains it, and only the programs that have such cases.
select_tests() {
  local filter=$1 program programs=() matching=()
  selection=()
  [[ -n $filter ]] || return 0
  mapfile -t programs < <(ctest --test-dir "$BUILD" -N | sed -n 's/^ *Test *#[0-9]*: //p')
  for program in "${programs[@]}"; do
    [[ $program != *"$filter"* ]] || matching+=("$program")
  done
  if [[ ${#matching[@]} == 0 ]]; then
    export GTEST_FILTER="*$filter*"
    for program in "${programs[@]}"; do
      ! "$BUILD/$program" --gtest_list_tests | grep -q '^  ' || matching+=("$program")
    done
  fi
  [[ ${#matching[@]} != 0 ]] || die "No test name contains '$filter'"
  selection=(-R "^($(IFS='|' && echo "${matching[*]}"))\$")
}

dev_run() {
  need_packages "${BUILD_PACKAGES[@]}" "${SERVICE_PACKAGES[@]}"
  build_server provider_stand_in thumbnail_sweep_job
  mkdir -p .local
  exec 9>.local/lock
  flock -n 9 || die "./dev run is already running here"
  begin_run .local
  start_services
  migrate
  add_demonstration_account
  start_providers "${BIND_ADDRESS:-127.0.0.1:12345}"
  export ALLOW_PRIVATE_DOWNLOADS=true # because the results are on this machine
  start_server "${BIND_ADDRESS:-127.0.0.1:12345}"
  start_thumbnail_worker
  follow_logs "$LOCAL_SERVICES_DIR"/{lumora_web,thumbnail_sweep_job,provider_stand_in}.log
  # Says "localhost", because browsers then keep the cookies for pages that are served from localhost.
  echo "Lumora is running at http://${BIND_ADDRESS/#127.0.0.1:/localhost:}; the logs are in .local/"
  wait "$server" || die "The server has exited: $(tail -n 20 "$LOCAL_SERVICES_DIR/lumora_web.log")"
}

start_thumbnail_worker() {
  local address
  address=127.0.0.1:$(free_port)
  HTTP_BIND_ADDRESS=$address VIDEO_THUMBNAIL_TEMP_DIR=$LOCAL_SERVICES_DIR/thumbnails \
    start_program thumbnail_sweep_job "$address"
}

# Shows new requests, warnings and errors on the terminal, except warnings about settings that are not set.
follow_logs() {
  local log
  for log; do
    launch "$(basename "$log")" bash -c 'tail -c "+$2" -f "$1" | grep --line-buffered -P "$3"' - \
      "$log" "$(($(stat -c %s "$log") + 1))" '^\S+ (ERROR |WARN (?!easyenv::)|INFO .* IP=\[)'
  done
}

add_demonstration_account() {
  mariadb --no-defaults --socket="$MARIADB_SOCKET" --user=lumora --password=lumora lumora <tools/dev/demonstration.sql
}

# start_providers ADDRESS: starts the stand-in for third-party services, and makes the server use it for those whose key
# isn't configured. ADDRESS is where the server will listen.
start_providers() {
  local address
  address=127.0.0.1:$(free_port)
  BIND_ADDRESS=$address FAL_API_KEY=development-only start_program provider_stand_in "$address"
  if ! has_key FAL_API_KEY; then
    export FAL_API_KEY=development-only FAL_API_URL=http://$address FAL_WEBHOOK_URL=http://$1/v1/webhooks/fal
    export FAL_WEBHOOK_KEYS_URL=http://$address/.well-known/jwks.json
  fi
  has_key RESEND_API_KEY || export RESEND_API_KEY=development-only RESEND_API_URL=http://$address
  has_key THUMBNAIL_GENERATOR_API_URL || export THUMBNAIL_GENERATOR_API_URL= # thumbnail_sweep_job creates the previews
}

# has_key NAME: succeeds if the server will use the developer's own value. The file of secrets can't replace a value
# that lumora-web.development.env sets.
has_key() {
  local file=configs/lumora_web/lumora-web.development
  [[ -n ${!1:-} ]] || { ! grep -q "^$1=" "$file.env" && grep -qs "^$1=" "$file-secrets.env"; }
}

# Runs all benchmarks, measures one path of the server, or runs one of the programs in tests/bench.
dev_bench() {
  need_packages "${BUILD_PACKAGES[@]}" "${SERVICE_PACKAGES[@]}" wrk
  case ${1:-} in
    "") bench_everything ;;
    /*) bench_server "$1" ;;
    *) bench_program "$@" ;;
  esac
}

bench_everything() {
  local programs
  mapfile -t programs < <(basename -s .cpp tests/bench/*.cpp)
  prepare_bench "${programs[@]}"
  printf '%-64s%12s%12s%8s\n' '' measured yardstick ratio
  local program failed=0
  for program in "${programs[@]}"; do
    "$BUILD/tests/bench/$program" || failed=1
  done
  return "$failed"
}

bench_program() {
  prepare_bench "$1"
  "$BUILD/tests/bench/$1" "${@:2}"
}

prepare_bench() {
  build migrate_database "$@"
  begin_throw_away_run
}

bench_server() {
  build_server
  begin_throw_away_run
  start_server "127.0.0.1:$(free_port)"
  wrk --threads 2 --connections 64 --duration 10 --latency "http://$BIND_ADDRESS$1"
}

# build_server [TARGET...]: builds the server and the given targets.
build_server() {
  build migrate_database lumora_web "$@"
}

# Applies the migrations that the database lacks.
migrate() {
  local log=$LOCAL_SERVICES_DIR/migrate.log
  "$BUILD/migrate_database" &>"$log" || die "The database could not be migrated: $(<"$log")"
}

# start_server ADDRESS: starts the server and waits until it listens there.
start_server() {
  export BIND_ADDRESS=$1 SERVER_ENVIRONMENT=${SERVER_ENVIRONMENT:-development}
  ! answers "$BIND_ADDRESS" || die "Another program already listens at $BIND_ADDRESS. Set BIND_ADDRESS=HOST:PORT to choose another address"
  start_program lumora_web "$BIND_ADDRESS"
  server=$!
}

# start_program NAME ADDRESS: starts a program and waits until it listens there. Its output goes to NAME.log, which is
# shown if the program doesn't start.
start_program() {
  local log=$LOCAL_SERVICES_DIR/$1.log
  launch "$1" "$BUILD/$1" &>"$log"
  wait_until "$1" answers "$2" || die "$(<"$log")"$'\n'"$1 did not start"
}
