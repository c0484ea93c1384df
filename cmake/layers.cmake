# Fails the build on an include against the layers. By hand: cmake -P cmake/layers.cmake
cmake_minimum_required(VERSION 3.25)

# From the bottom up. A file includes only its own line and those before it; folders of one line know each other.
set(layers
  "engine/core engine/math"
  engine/physics engine/nav engine/audio engine/net engine/render engine/input engine/ui
  vehicle
  traffic_ai/traffic traffic_ai/driver
  "game traffic_ai/police"
  "probes featurelab_demo"
  content/ContentFile content/sounds content/effects content/surfaces content/props content/cars content/screens
  content/missions content/settings content/places content/Content
  app room_server)

# The only ones that point the other way: the start of the including file's path, and the header.
set(exceptions
  "vehicle/core/VOKA_Component_Register traffic_ai/driver/VOKA_AI.h" # a car knows its driver module
  "vehicle/core/VOKA_OtherAddons        traffic_ai/driver/VOKA_AI.h"
  "vehicle/core/VOKA_CarController_Behavior traffic_ai/driver/VOKA_AI.h"
  "vehicle/replay/VOKA_ReplayWorldState traffic_ai/driver/VOKA_AI.h"
  "traffic_ai/traffic/NIVO_TrafficSpawner game/core/TARV_GameplayManager.h" # in a room it follows all players
  "traffic_ai/traffic/NIVO_TrafficSpawner game/core/TARV_Player.h"
  "traffic_ai/traffic/NIVO_TrafficSpawner game/multiplayer/NIVO_TrafficSpawnerRealtimeSync.h"
  "vehicle/customization/VOKA_Customizer game/core/TARV.h"           # logs through the framework
)

function(layer_of path result)
  set(index 0)
  foreach(line ${layers})
    string(REPLACE " " "|" folders "${line}")
    if(path MATCHES "^(${folders})[/.]")
      set(${result} ${index} PARENT_SCOPE)
      return()
    endif()
    math(EXPR index "${index} + 1")
  endforeach()
  message(FATAL_ERROR "${path} belongs to no layer of cmake/layers.cmake.")
endfunction()

function(check_include file own header)
  if(NOT DEFINED CACHE{layer_${header}})
    layer_of(${header} other)
    set(layer_${header} ${other} CACHE INTERNAL "")
  endif()
  if(layer_${header} LESS_EQUAL own)
    return()
  endif()
  foreach(exception ${exceptions})
    string(REGEX REPLACE " +" ".* " pattern "${exception}")
    if("${file} ${header}" MATCHES "^${pattern}$")
      return()
    endif()
  endforeach()
  message(SEND_ERROR "${file} includes ${header}, which stands above it (cmake/layers.cmake).")
endfunction()

get_filename_component(top ${CMAKE_CURRENT_LIST_DIR} DIRECTORY)
foreach(folder engine vehicle traffic_ai game probes featurelab_demo content app room_server)
  file(GLOB_RECURSE files RELATIVE ${top} ${top}/${folder}/*.h ${top}/${folder}/*.cpp)
  foreach(file ${files})
    layer_of(${file} own)
    file(STRINGS ${top}/${file} lines REGEX "^#include \"")
    string(REGEX MATCHALL "\"[^\"]+\"" headers "${lines}")
    string(REPLACE "\"" "" headers "${headers}")
    foreach(header ${headers})
      check_include(${file} ${own} ${header})
    endforeach()
  endforeach()
endforeach()
