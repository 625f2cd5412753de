#!/bin/sh
# cmake/compile.sh COMPILER ARGUMENTS...: compiles with the compiler's cache, in the folder of the build. One cache serves
# all checkouts: what it keeps depends on no path of this one.
export CCACHE_BASEDIR="${0%/cmake/compile.sh}" CCACHE_NOHASHDIR=1 CCACHE_PCH_EXTSUM=1
# The cache leaves paths with a blank as they are. So such a checkout has a part of its own, or others would take its
# headers for theirs, and not be built anew with their own.
case $CCACHE_BASEDIR in *' '*) export CCACHE_NAMESPACE="$CCACHE_BASEDIR" ;; esac
# The compiler names the headers it read. Asking the preprocessor for them first takes a quick build an eighth longer.
export CCACHE_DEPEND=1
export CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime,locale
# Whoever has no home to write to keeps the cache with the build.
[ -w "${HOME:-}" ] || export CCACHE_DIR="${CCACHE_DIR:-$PWD/ccache}"

kind= made= names= before=
for argument; do
  shift
  # The cache makes most paths relative itself, but none behind -Xclang.
  set -- "$@" "${argument#"$PWD"/}"
  case $before in
    -x) kind=$argument ;;
    -o) made=$argument ;;
    -MF) names=$argument ;;
  esac
  before=$argument
done
[ "$kind" = c++-header ] || exec ccache "$@"

# A precompiled header holds the paths of its checkout. So each checkout makes its own, and the cache knows it by the
# sums of the headers in it. An old one must be gone first: the compiler would read it in place of the changed headers.
rm -f "$made" "$made.sum"
# clang would refuse it once a header has an earlier date, as copied ones do; what is newer is built anew anyway.
case $made in *.pch) set -- "$@" -Xclang -fno-pch-timestamp ;; esac
"$@" || exit
sums=$(sed 's/^[^ ].*: *//; s/ *\\$//' "$names" | xargs sha256sum) && echo "$sums" | cut -d ' ' -f 1 >"$made.sum"
