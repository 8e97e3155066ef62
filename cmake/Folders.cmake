# A folder of sources is an object library, found by where it lies, so that adding a file touches
# no list and no linker drops a file that only registers something.

# Each of cmake/Common<Name>.h is compiled once for all the targets that name it.
function(lit_common_header name)
  file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/units/Empty.cpp CONTENT "")
  add_library(common${name} OBJECT EXCLUDE_FROM_ALL ${CMAKE_BINARY_DIR}/units/Empty.cpp)
  target_link_libraries(common${name} PUBLIC ${ARGN})
  # In angle brackets, since an absolute path would differ from checkout to checkout.
  target_precompile_headers(common${name} PRIVATE <cmake/Common${name}.h>)
endfunction()

function(lit_use_common target name)
  get_target_property(libraries common${name} INTERFACE_LINK_LIBRARIES)
  target_link_libraries(${target} PRIVATE ${libraries})
  target_precompile_headers(${target} REUSE_FROM common${name})
  # The same flags as the precompiled header has, also in a program.
  target_compile_options(${target} PRIVATE -fPIC)
endfunction()

# The sources below <folder> but for those that match <except>. With LIT_UNITS, instead, one
# generated file for each sub-folder, which includes the sources there.
function(lit_sources result folder except)
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS RELATIVE ${CMAKE_SOURCE_DIR}
       ${CMAKE_SOURCE_DIR}/${folder}/*.cpp)
  list(FILTER sources EXCLUDE REGEX "${except}")
  if(LIT_UNITS)
    set(units)
    foreach(source ${sources})
      get_filename_component(unit ${source} DIRECTORY)
      string(APPEND text_${unit} "#include <${source}>\n")
      list(APPEND units ${unit})
    endforeach()
    list(REMOVE_DUPLICATES units)
    foreach(unit ${units})
      file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/units/${unit}.cpp CONTENT "${text_${unit}}")
    endforeach()
    list(TRANSFORM units REPLACE ".+" "${CMAKE_BINARY_DIR}/units/\\0.cpp" OUTPUT_VARIABLE sources)
  else()
    list(TRANSFORM sources PREPEND ${CMAKE_SOURCE_DIR}/)
  endif()
  set(${result} ${sources} PARENT_SCOPE)
endfunction()

# The names of the sub-folders of <folder>.
function(lit_sub_folders result folder)
  file(GLOB entries CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/${folder}/*)
  set(names)
  foreach(entry ${entries})
    if(IS_DIRECTORY ${entry})
      get_filename_component(name ${entry} NAME)
      list(APPEND names ${name})
    endif()
  endforeach()
  set(${result} ${names} PARENT_SCOPE)
endfunction()

# <folder> without its main.cpp becomes the object library <target>.
function(lit_folder target folder common)
  lit_sources(sources ${folder} "/main\\.cpp$")
  if(NOT sources)
    return()
  endif()
  add_library(${target} OBJECT EXCLUDE_FROM_ALL ${sources})
  lit_use_common(${target} ${common})
  set_property(GLOBAL APPEND PROPERTY LIT_FOLDERS ${target})
endfunction()

# Each sub-folder of <layer> becomes the target <layer>_<sub-folder>.
function(lit_folders layer common)
  lit_sub_folders(names ${layer})
  foreach(name ${names})
    lit_folder(${layer}_${name} ${layer}/${name} ${common})
  endforeach()
endfunction()

# Links the named layers, folders (by their targets) and KavroEngine into a program or library.
function(lit_link target)
  get_property(folders GLOBAL PROPERTY LIT_FOLDERS)
  foreach(folder ${folders})
    string(REGEX REPLACE "_.*" "" layer ${folder})
    if(layer IN_LIST ARGN OR folder IN_LIST ARGN)
      target_link_libraries(${target} PRIVATE ${folder})
    endif()
  endforeach()
  if("KavroEngine" IN_LIST ARGN)
    target_link_libraries(${target} PRIVATE KavroEngine)
  endif()
endfunction()

# The program <name> from <layer>/<folder>, which holds a main.cpp.
function(lit_program name layer folder)
  add_executable(${name} ${CMAKE_SOURCE_DIR}/${layer}/${folder}/main.cpp)
  lit_use_common(${name} Widgets)
  lit_link(${name} KavroEngine ${layer}_${folder})
endfunction()

# The deliverable lib<name>.so from Products/<folder>, once that has sources and a version script
# exports.map. It exports only what the script names, and stays loaded, as the engine does.
function(lit_library name folder)
  set(exports ${CMAKE_SOURCE_DIR}/Products/${folder}/exports.map)
  if(NOT TARGET Products_${folder} OR NOT EXISTS ${exports})
    return()
  endif()
  add_library(${name} SHARED)
  lit_link(${name} KavroEngine Products_${folder})
  target_link_libraries(${name} PRIVATE libraries)
  target_link_options(${name} PRIVATE LINKER:--version-script=${exports} ${LIT_LIBRARY_OPTIONS})
  set_property(TARGET ${name} APPEND PROPERTY LINK_DEPENDS ${exports})
endfunction()

set(LIT_LIBRARY_OPTIONS LINKER:-z,nodelete LINKER:-Bsymbolic-functions)
if(NOT LIT_SANITIZE)
  list(APPEND LIT_LIBRARY_OPTIONS LINKER:-z,defs)
endif()
