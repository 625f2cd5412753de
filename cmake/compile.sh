#!/bin/sh
# cmake/compile.sh COMPILER ARGUMENTS...: compiles with the compiler cache. It knows a precompiled header by what the
# preprocessor reads, which would be the old one, if that still lay there.
for argument; do
  case $argument in *.gch) rm -f "$argument" ;; esac
done
exec ccache "$@"
