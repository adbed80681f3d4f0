# Most of a file's compile time goes into headers, so the files of a folder are compiled together, as one unit.
# Two files of a unit cannot use the same name in their anonymous namespaces.
option(TORVEX_FILE_BY_FILE "Compile each file alone, which finds missing includes" OFF)

# Large folders are cut into several units, so that a changed file is running within 15 s. Each word begins a new unit:
# "h p" makes a-g, h-o and p-z. The cuts are fixed so that a new file never regroups others.
set(cuts_of_src/combat g p)
set(cuts_of_src/coop p)
set(cuts_of_src/coop/messages h)
set(cuts_of_src/core/profile profile_l profile_s)
set(cuts_of_src/core/run run)
set(cuts_of_src/hazards m)
set(cuts_of_src/hero p)
set(cuts_of_src/npcs m)
set(cuts_of_src/progression m)
set(cuts_of_src/ui/hud h)
set(cuts_of_src/ui/panels g n)
set(cuts_of_src/world l m s)
set(cuts_of_tests/combat g)
set(cuts_of_tests/core p)
set(cuts_of_tests/engine i p)

# Sets `result` to the files that the compiler is given for the sources after it, whose paths are absolute.
function(torvex_units result)
  if(TORVEX_FILE_BY_FILE)
    set(${result} ${ARGN} PARENT_SCOPE)
    return()
  endif()
  set(units)
  foreach(source ${ARGN})
    file(RELATIVE_PATH source ${PROJECT_SOURCE_DIR} ${source})
    cmake_path(GET source PARENT_PATH folder)
    cmake_path(GET source FILENAME name)
    set(unit ${folder})
    foreach(cut ${cuts_of_${folder}})
      if(name STRGREATER_EQUAL cut)
        set(unit ${folder}-from-${cut})
      endif()
    endforeach()
    list(APPEND units ${unit})
    # A relative path, so that the unit reads the same in every work tree and ccache can share it.
    string(APPEND text_of_${unit} "#include \"${source}\"\n")
  endforeach()
  list(REMOVE_DUPLICATES units)
  set(files)
  foreach(unit ${units})
    string(REPLACE "/" "." file ${unit})
    set(file ${CMAKE_CURRENT_BINARY_DIR}/units/${file}.cpp)
    file(CONFIGURE OUTPUT ${file} CONTENT "${text_of_${unit}}")
    list(APPEND files ${file})
  endforeach()
  set_source_files_properties(${files} PROPERTIES INCLUDE_DIRECTORIES ${PROJECT_SOURCE_DIR})
  set(${result} ${files} PARENT_SCOPE)
endfunction()

# CMake would also name the list of headers by its absolute path, and ccache would then share nothing between work trees.
set(CMAKE_CXX_COMPILE_OPTIONS_USE_PCH -Xclang -include-pch -Xclang <PCH_FILE>)

# Makes a target that precompiles the headers after its name, for others to REUSE_FROM.
# Library headers only: ccache trusts this list, so a header of ours in it could serve one work tree another's code.
function(torvex_precompile name)
  add_library(${name} OBJECT ${PROJECT_SOURCE_DIR}/src/pch.cpp)
  target_link_libraries(${name} PUBLIC options)
  target_precompile_headers(${name} PRIVATE ${ARGN})
  # The result names its own work tree. So it is never cached, and ccache compares the .sum file in its place.
  set_target_properties(${name} PROPERTIES CXX_COMPILER_LAUNCHER "")
  file(CONFIGURE OUTPUT CMakeFiles/${name}.dir/cmake_pch.hxx.pch.sum CONTENT "${ARGN}")
endfunction()
