#!/bin/sh
# libcrypto-functions.sh NM LIBCRYPTO ARCHIVE...
# Lists the functions of libcrypto that the archives call, for LibCryptoLoader.cpp.
set -eu
nm=$1 library=$2
shift 2
called=$("$nm" --undefined-only "$@" | awk '$1 == "U" { print $2 }')
"$nm" --dynamic --defined-only "$library" |
  awk -v called="$called" '
    BEGIN { split(called, names); for (i in names) isCalled[names[i]] = 1 }
    $2 == "T" { sub(/@.*/, "", $3); if ($3 in isCalled) print "LIBCRYPTO_FUNCTION(" $3 ")" }' | sort -u
