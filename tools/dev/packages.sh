# The Debian packages that the commands need. Each command first installs all that it needs, because a build takes
# longer than sudo remembers the password.

# Debian 12 has two versions of Boost. Its packages without a version are the older one, which lacks Boost.URL.
boost_version=
! grep -qs '^12' /etc/debian_version || boost_version=1.81

BUILD_PACKAGES=(
  g++ cmake ninja-build mold ccache pkg-config git ca-certificates
  libboost{,-context,-json,-url}"$boost_version"-dev
  libmariadb-dev libhiredis-dev libcurl4-openssl-dev libssl-dev libcrypt-dev libicu-dev libre2-dev
  libfmt-dev libcli11-dev libtomlplusplus-dev libyaml-cpp-dev
  zlib1g-dev libbrotli-dev libzstd-dev libarchive-dev
  libvips-dev libsndfile1-dev libasound2-dev libmd4c-dev libmd4c-html0-dev
  libgtest-dev libgmock-dev
)
# These don't include mariadb-server and redis-server, because those start a server at every boot.
SERVICE_PACKAGES=(mariadb-server-core mariadb-client-core redis-tools ffmpeg openssl curl)
# Node.js may be installed from another source than Debian.
command -v node >/dev/null && command -v npm >/dev/null || SERVICE_PACKAGES+=(nodejs npm)

need_packages() {
  alone packages install_missing "$@"
}

# Installs the packages that are missing. If there are none, this takes only one query of dpkg's list.
install_missing() {
  local missing
  command -v dpkg-query >/dev/null || return 0
  missing=$(comm -23 <(printf '%s\n' "$@" | sort) \
    <(dpkg-query -W -f '${Package} ${db:Status-Status}\n' "$@" 2>/dev/null | sed -n 's/ installed$//p' | sort))
  [[ -n $missing ]] || return 0
  echo "Installing" $missing >&2
  # Continues on failure, because the unreachable source may be one that isn't needed here.
  as_root apt-get update -qq || true
  as_root env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends \
    -o DPkg::Lock::Timeout=900 $missing >&2
}

as_root() {
  if ((EUID == 0)); then
    "$@"
  else
    sudo "$@"
  fi
}
