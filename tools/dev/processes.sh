# Starts and stops the processes of one command. Each process has a file $LOCAL_SERVICES_DIR/NAME.pid.

# Prepares the folder of a run, and makes sure that all of its processes stop when this script ends, even if it is
# killed. The folder is then deleted, unless it is .local/.
begin_run() {
  LOCAL_SERVICES_DIR=$(mkdir -p "$1" && cd "$1" && pwd)
  export LOCAL_SERVICES_DIR
  rm -f "$LOCAL_SERVICES_DIR"/*.pid # if this folder was copied, these processes belong to the original
  trap end_run EXIT
  trap 'exit 130' INT
  trap 'exit 143' TERM HUP
  setsid ./dev guard $$ &>/dev/null </dev/null &
  guard=$!
}

end_run() {
  trap '' INT TERM HUP
  local file stopping=()
  # Stops the programs first, then the services that they use.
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

# Waits until the script has ended, and then does what end_run does, in case the script was killed. Until then, it holds
# the lock of ./dev run, because the next run would forget the processes.
guard() {
  tail --pid="$1" -f /dev/null 9>&-
  end_run
}

# launch NAME COMMAND...: starts a command in a separate session, so that Ctrl-C reaches only this script, which stops
# everything in order.
launch() {
  local name=$1
  shift
  setsid "$@" </dev/null 9>&- &
  echo $! >"$LOCAL_SERVICES_DIR/$name.pid"
}

# attend NAME COMMAND...: launches a command, waits for it and returns its status.
attend() {
  launch "$@"
  wait $!
}

# wait_until NAME COMMAND...: waits until the command succeeds. Fails if the program NAME has exited, or after a minute.
wait_until() {
  local pid deadline=$((SECONDS + 60))
  pid=$(<"$LOCAL_SERVICES_DIR/$1.pid")
  shift
  until "$@"; do
    is_running "$pid" && ((SECONDS < deadline)) || return 1
    sleep 0.05
  done
}

# stop NAME: stops a program and its children, and kills them after ten seconds.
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

# is_running PID: a zombie process doesn't count as running.
is_running() {
  grep -qs '^State:[[:space:]]*[^Z[:space:]]' "/proc/$1/status"
}

# answers HOST:PORT: succeeds if something accepts connections there.
answers() {
  (exec 3<>"/dev/tcp/${1%:*}/${1##*:}") 2>/dev/null
}
