#!/usr/bin/env bash
# The browser journeys need Chromium: named by CHROMIUM, found on PATH, or installed on a Debian machine as root. Most of
# them run in its shell without a window, in half the time; those with a camera or documents need the full browser.
set -euo pipefail
if [ -n "${CHROMIUM:-}" ] && [ -x "$CHROMIUM" ]; then exit 0; fi
found() { for name in "$@"; do if command -v "$name" >/dev/null; then return 0; fi; done; return 1; }
missing=()
found chromium chromium-browser google-chrome || missing+=(chromium)
found chromium-headless-shell || missing+=(chromium-headless-shell)
if [ "${#missing[@]}" = 0 ]; then exit 0; fi
if [ "$(id -u)" = 0 ] && command -v apt-get >/dev/null 2>&1; then
  echo "Installing for the browser journeys: ${missing[*]}"
  apt-get update -qq >/dev/null || true
  DEBIAN_FRONTEND=noninteractive apt-get install -y -qq "${missing[@]}" >/dev/null && exit 0
fi
# Without the shell everything runs in the full browser.
found chromium chromium-browser google-chrome && exit 0
echo "The browser journeys need Chromium: install it, or set CHROMIUM to its path." >&2
exit 1
