#!/bin/sh
# Compiles by way of ccache, as CMakeLists.txt asks: clones and worktrees share what is done already.
export CCACHE_BASEDIR="${0%/scripts/*}" CCACHE_NOHASHDIR=1 CCACHE_INODECACHE=1
export CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime

# What macros and comments say counts in precompiled headers, too, so their files are compared whole.
# One that lies there already would be compared in their place.
for word; do
  case $word in *.gch)
    rm -f "$word"
    export CCACHE_DEPEND=1
    ;;
  esac
done
exec ccache "$@"
