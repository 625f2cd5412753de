#!/bin/sh
# cmake/compile.sh COMPILER ARGUMENTS...: compiles with the compiler cache. It knows a precompiled header by what the
# preprocessor reads, which would be the old one, if that still lay there.
for argument; do
  case $argument in *.gch) rm -f "$argument" ;; esac
done
# Whoever has no home to write to keeps the cache with the build.
[ -w "${HOME:-}" ] || export CCACHE_DIR="${CCACHE_DIR:-$PWD/ccache}"
exec ccache "$@"
