# Processes that one command starts and ends. Each has a file $LOCAL_SERVICES_DIR/NAME.pid.

# Calls for the end of everything when this script ends, however it ends. Data outside .local/ is thrown away.
begin_run() {
  LOCAL_SERVICES_DIR=$(mkdir -p "$1" && cd "$1" && pwd)
  export LOCAL_SERVICES_DIR
  trap end_run EXIT
  trap 'exit 130' INT
  trap 'exit 143' TERM HUP
  setsid ./dev guard $$ &>/dev/null </dev/null 9>&- &
  guard=$!
}

end_run() {
  trap '' INT TERM HUP
  local file stopping=()
  # The programs first, then what they use.
  for file in "$LOCAL_SERVICES_DIR"/*.pid; do
    [[ " ${SERVICES[*]} " == *" $(basename "$file" .pid) "* ]] || stop "$(basename "$file" .pid)"
  done
  for file in "${SERVICES[@]}"; do
    stop "$file" &
    stopping+=($!)
  done
  wait "${stopping[@]}"
  [[ $LOCAL_SERVICES_DIR == "$PWD/.local" ]] || rm -rf "$LOCAL_SERVICES_DIR"
  [[ -z ${guard:-} ]] || kill "$guard" 2>/dev/null || true
}

# Does what end_run does when the script itself was killed outright.
guard() {
  tail --pid="$1" -f /dev/null
  end_run
}

# launch NAME COMMAND...: in a session of its own, so that Ctrl-C reaches only this script, which ends things in order.
launch() {
  local name=$1
  shift
  setsid "$@" </dev/null 9>&- &
  echo $! >"$LOCAL_SERVICES_DIR/$name.pid"
}

# Launches a program and waits for its end, which is then also this function's result.
attend() {
  launch "$@"
  wait $!
}

# wait_until NAME COMMAND...: waits for the command to succeed; fails when the program has ended, or after a minute.
wait_until() {
  local pid deadline=$((SECONDS + 60))
  pid=$(<"$LOCAL_SERVICES_DIR/$1.pid")
  shift
  until "$@"; do
    is_running "$pid" && ((SECONDS < deadline)) || return 1
    sleep 0.05
  done
}

# Ends a program and its children.
stop() {
  local file=$LOCAL_SERVICES_DIR/$1.pid pid patience=200
  [[ -f $file ]] || return 0
  pid=$(<"$file")
  kill -- "-$pid" 2>/dev/null || true
  while is_running "$pid"; do
    ((patience-- > 0)) || kill -KILL -- "-$pid" 2>/dev/null || true
    sleep 0.05
  done
  rm -f "$file"
}

# One that has ended but that nobody has waited for doesn't count.
is_running() {
  grep -qs '^State:[[:space:]]*[^Z[:space:]]' "/proc/$1/status"
}

# answers HOST:PORT
answers() {
  (exec 3<>"/dev/tcp/${1%:*}/${1##*:}") 2>/dev/null
}
