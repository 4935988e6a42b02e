#!/usr/bin/env bash
# Runs a command on another release of Debian, in a copy of what is committed here:
#
#     sudo tools/on_debian.sh trixie make test
#
# The first call installs that release below /var/tmp. It stays there, with all that is installed
# and built on it: some 10 GB.
set -euo pipefail
cd "$(dirname "$0")/.."
[ $# -ge 2 ] || { sed -n '2,7s/^# \?//p' "$0"; exit 2; }
release=$1
shift
root=/var/tmp/orvanpdf-on-$release

if [ ! -d "$root/checkout" ]; then
    command -v debootstrap > /dev/null || apt-get install -y -qq debootstrap > /dev/null
    # shellcheck disable=SC2016  # apt fills it in
    mirror=$(apt-get indextargets --format '$(REPO_URI)' 'Label: Debian' | head -n 1)
    debootstrap --variant=minbase --include=ca-certificates,git,make "$release" "$root" "$mirror"
    git init --quiet "$root/checkout"
fi
git -C "$root/checkout" fetch --quiet "$PWD" HEAD
git -C "$root/checkout" reset --quiet --hard FETCH_HEAD

# What shows this machine the way to others shows it there as well.
for file in /etc/{hosts,resolv.conf,npmrc} /etc/ssl/certs/ca-certificates.crt; do
    [ ! -e "$file" ] || cp "$file" "$root$file"
done

# The mounts are seen by this command only, and end with it.
# shellcheck disable=SC2016
exec unshare --mount bash -c '
    for folder in proc sys dev dev/pts dev/shm; do mount --bind "/$folder" "$0/$folder"; done
    exec chroot "$0" env HOME=/root LANG=C.UTF-8 bash -c "cd /checkout && exec \"\$@\"" bash "$@"
' "$root" "$@"
