# Starts and stops MariaDB, Redis and the bucket server. Everything that belongs to them is in $LOCAL_SERVICES_DIR: the
# files NAME.port, NAME.pid and NAME.log, and the folder NAME with the data.

SERVICES=(mariadb redis s3)

# Starts the services, exports the settings with which programs and tests reach them, and waits until all respond.
start_services() {
  local name starting=()
  for name in "${SERVICES[@]}"; do
    free_port >"$LOCAL_SERVICES_DIR/$name.port"
  done
  export_service_settings
  for name in "${SERVICES[@]}"; do
    start_service "$name" &
    starting+=($!)
  done
  for name in "${starting[@]}"; do
    wait "$name"
  done
}

export_service_settings() {
  export MYSQL_URL="mysql://lumora:lumora@127.0.0.1:$(port_of mariadb)/lumora"
  export MARIADB_SOCKET="$LOCAL_SERVICES_DIR/mariadb.sock"
  export REDIS_0_URL="redis://127.0.0.1:$(port_of redis)"
  export S3_COMPATIBLE_ENDPOINT_URL="http://127.0.0.1:$(port_of s3)"
  export ACCESS_KEY=development-only SECRET_KEY=development-only REGION_NAME=us-east-1
  export PUBLIC_BUCKET_NAME=lumora-public PRIVATE_BUCKET_NAME=lumora-private
  export MEDIA_BUCKET_URL=$S3_COMPATIBLE_ENDPOINT_URL/$PUBLIC_BUCKET_NAME
  export PARTNER_BUCKET_NAME=lumora-partner PARTNER_BUCKET_ENDPOINT_URL=$S3_COMPATIBLE_ENDPOINT_URL
  export PARTNER_BUCKET_ACCESS_KEY=$ACCESS_KEY PARTNER_BUCKET_SECRET_KEY=$SECRET_KEY PARTNER_BUCKET_REGION_NAME=$REGION_NAME
}

# Tests also use this to restart a service: ./dev service stop redis, ./dev service start redis.
start_service() {
  local name=$1 log=$LOCAL_SERVICES_DIR/$1.log
  "prepare_$name"
  "launch_$name" "$(port_of "$name")" >>"$log" 2>&1
  wait_until "$name" "${name}_answers" || die "$name did not start: $(tail -n 20 "$log")"
}

stop_service() {
  stop "$1"
}

port_of() {
  cat "$LOCAL_SERVICES_DIR/$1.port"
}

# Prints a port below the range that the system uses for outgoing connections, so that a service can use it again after
# a restart. Another service of this run may have chosen the same one, but not use it yet.
free_port() {
  local port
  while port=$(shuf -n 1 -i 20000-31999) && { answers "127.0.0.1:$port" || is_chosen "$port"; }; do
    :
  done
  echo "$port"
}

is_chosen() {
  grep -qsx "$1" "$LOCAL_SERVICES_DIR"/*.port
}

# --- MariaDB

# Copies an empty database from the cache, because creating one takes seconds.
prepare_mariadb() {
  local data=$LOCAL_SERVICES_DIR/mariadb empty new
  [[ ! -d $data ]] || return 0
  empty=.cache/mariadb-$( (mariadbd --no-defaults --version && cat tools/dev/mariadb.{cnf,sql}) | sha256sum | head -c 12)
  if [[ ! -d $empty ]]; then
    # Uses relative paths, because mariadb-install-db can't handle paths with blanks.
    new=$(mktemp -d ./.cache/new.XXXXXX)
    # --force makes it work on a machine that can't resolve its own host name. The server that it starts deletes all
    # temporary tables in TMPDIR, so those of simultaneous runs must not share that folder.
    TMPDIR=$LOCAL_SERVICES_DIR mariadb-install-db --defaults-file=./tools/dev/mariadb.cnf --datadir="$new" \
      --user="$(id -un)" --skip-test-db --force \
      --auth-root-authentication-method=socket --auth-root-socket-user="$(id -un)" \
      --extra-file=./tools/dev/mariadb.sql >"$data.log" 2>&1 || die "Could not set up an empty database: $(<"$data.log")"
    mv -T "$new" "$empty" 2>/dev/null || rm -rf "$new"
  fi
  cp -r --reflink=auto "$empty" "$data.new"
  mv "$data.new" "$data"
}

# Each server gets its own folder for temporary tables, because it deletes those in the folder when it starts.
launch_mariadb() {
  local more=() # a test may add options, one per line
  [[ ! -f $LOCAL_SERVICES_DIR/mariadb.options ]] || mapfile -t more <"$LOCAL_SERVICES_DIR/mariadb.options"
  mkdir -p "$LOCAL_SERVICES_DIR/mariadb.tmp"
  launch mariadb mariadbd --defaults-file="$PWD/tools/dev/mariadb.cnf" --user="$(id -un)" --port="$1" \
    --datadir="$LOCAL_SERVICES_DIR/mariadb" --tmpdir="$LOCAL_SERVICES_DIR/mariadb.tmp" \
    --socket="$LOCAL_SERVICES_DIR/mariadb.sock" "${more[@]}"
}

# The client would wait forever if another program had taken the port. Newer clients require TLS unless told otherwise,
# but a test may start a server without it.
mariadb_answers() {
  timeout 10 mariadb --no-defaults --host=127.0.0.1 --port="$(port_of mariadb)" --user=lumora --password=lumora \
    --skip-ssl --execute='SELECT 1' &>/dev/null
}

# --- Redis

# Uses redis-check-rdb of the package redis-tools, because the package redis-server starts a server at every boot. Both
# are the same program, which acts as a server if it is called redis-server.
prepare_redis() {
  mkdir -p "$LOCAL_SERVICES_DIR/redis"
  ln -sf "$(command -v redis-check-rdb)" "$LOCAL_SERVICES_DIR/redis-server"
}

launch_redis() {
  launch redis "$LOCAL_SERVICES_DIR/redis-server" --bind 127.0.0.1 --port "$1" --dir "$LOCAL_SERVICES_DIR/redis" \
    --save 300 1 --databases 1024
}

redis_answers() {
  [[ $(redis-cli -p "$(port_of redis)" ping 2>/dev/null) == PONG ]]
}

# --- S3

prepare_s3() {
  mkdir -p "$LOCAL_SERVICES_DIR/s3"
  alone s3 install_s3
}

install_s3() {
  local installed=.cache/s3 new
  ! cmp -s tools/dev/s3/package-lock.json "$installed/package-lock.json" || return 0
  new=$(mktemp -d "$PWD/.cache/new.XXXXXX")
  cp tools/dev/s3/{package.json,package-lock.json,.npmrc} "$new"
  (cd "$new" && npm ci --loglevel=error >/dev/null) || die "Could not install the npm packages of the bucket server"
  rm -rf "$installed"
  mv -T "$new" "$installed"
}

launch_s3() {
  NODE_PATH=$PWD/.cache/s3/node_modules launch s3 node tools/dev/s3/server.js "$LOCAL_SERVICES_DIR/s3" "$1"
}

s3_answers() {
  answers "127.0.0.1:$(port_of s3)"
}
