# Warnings, linker and compiler cache, the same for every target.

add_compile_options(-Wall -Wextra -Werror -fno-math-errno -fpch-preprocess)
# The optimiser reports these on code that is sound.
add_compile_options($<$<CONFIG:Release>:-Wno-maybe-uninitialized>
                    $<$<CONFIG:Release>:-Wno-stringop-overflow>
                    $<$<CONFIG:Release>:-Wno-array-bounds>
                    $<$<CONFIG:Release>:-Wno-free-nonheap-object>
                    $<$<CONFIG:Release>:-Wno-restrict>)

set(CMAKE_CXX_FLAGS_DEBUG "-O1 -g1")
set(CMAKE_CXX_FLAGS_RELEASE "-O3 -DNDEBUG")

option(LIT_SANITIZE "Build with the address and undefined-behaviour sanitizers" OFF)
if(LIT_SANITIZE)
  add_compile_options(-fsanitize=address,undefined -fno-sanitize-recover=undefined
                      -fno-omit-frame-pointer -Wno-maybe-uninitialized -Wno-stringop-overflow
                      -Wno-array-bounds)
  add_link_options(-fsanitize=address,undefined)
endif()


find_program(LIT_MOLD mold)
if(LIT_MOLD)
  add_link_options(-fuse-ld=mold)
endif()

# A second checkout compiles almost nothing: the cache sees paths relative to the checkout and
# trusts what a precompiled header holds instead of when it was made.
find_program(LIT_CCACHE ccache)
if(LIT_CCACHE AND NOT CMAKE_CXX_COMPILER_LAUNCHER)
  set(CMAKE_CXX_COMPILER_LAUNCHER
      ${CMAKE_COMMAND} -E env
      CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime
      CCACHE_NOHASHDIR=1 CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_MAXSIZE=20G ${LIT_CCACHE})
endif()
