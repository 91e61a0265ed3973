#!/bin/sh
# Compiles by way of ccache, as CMakeLists.txt asks: clones and worktrees share what is done already.
export CCACHE_BASEDIR="${0%/scripts/*}" CCACHE_NOHASHDIR=1 CCACHE_INODECACHE=1
export CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime

# Where a precompiled header lies already, ccache compares that one in place of what it is made from,
# and hands out another version's.
for word; do
  case $word in *.gch) rm -f "$word" ;; esac
done
exec ccache "$@"
