# Warnings, linker and compiler cache, the same for every target.

option(LIT_STRICT "Warnings are errors" ON)
option(LIT_UNITS "Compile each sub-folder as one unit" OFF)
option(LIT_SANITIZE "Build with the address and undefined-behaviour sanitizers" OFF)

add_compile_options(-Wall -Wextra -fno-math-errno -fpch-preprocess -pipe
                    # Nobody replaces a function of ours at run time, so they may be inlined.
                    -fno-semantic-interposition
                    $<$<BOOL:${LIT_STRICT}>:-Werror>
                    # Takes every source of a unit for a header.
                    $<$<COMPILE_LANGUAGE:CXX>:-Wno-subobject-linkage>)
# The optimiser reports these on code that is sound.
add_compile_options(-Wno-maybe-uninitialized -Wno-stringop-overflow -Wno-array-bounds
                    -Wno-free-nonheap-object -Wno-restrict)

set(CMAKE_CXX_FLAGS_DEBUG "-O1 -g1 -D_GLIBCXX_ASSERTIONS")
set(CMAKE_CXX_FLAGS_QUICK "-O0 -g1 -D_GLIBCXX_ASSERTIONS")
set(CMAKE_CXX_FLAGS_RELEASE "-O3 -DNDEBUG")

if(LIT_SANITIZE)
  add_compile_options(-fsanitize=address,undefined -fno-sanitize-recover=undefined
                      -fno-omit-frame-pointer)
  add_link_options(-fsanitize=address,undefined)
endif()

find_program(LIT_MOLD mold)
if(LIT_MOLD)
  add_link_options(-fuse-ld=mold)
endif()

# A second checkout compiles almost nothing: the cache sees paths relative to the checkout and
# trusts what a precompiled header holds instead of when it was made. What was compiled while one of
# its headers was being changed isn't kept, or others would get the object of the former header.
find_program(LIT_CCACHE ccache)
if(LIT_CCACHE AND NOT CMAKE_CXX_COMPILER_LAUNCHER)
  set(CMAKE_CXX_COMPILER_LAUNCHER
      env CCACHE_SLOPPINESS=pch_defines,time_macros
      CCACHE_NOHASHDIR=1 CCACHE_INODECACHE=1 CCACHE_DEPEND=1 CCACHE_BASEDIR=${CMAKE_SOURCE_DIR}
      CCACHE_MAXSIZE=20G ${LIT_CCACHE})
endif()
