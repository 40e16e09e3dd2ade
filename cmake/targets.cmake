# One static library per folder, and one precompiled header per kind of code.

# Compiles the headers given after `name` once; targets take them over with zorvan_reuse_headers.
function(zorvan_precompile name)
    cmake_parse_arguments(PARSE_ARGV 1 ARG "" "" "HEADERS;LINK")
    file(CONFIGURE OUTPUT ${PROJECT_BINARY_DIR}/${name}.cpp CONTENT "// CMake wants a source file in every target.\n")
    add_library(${name} OBJECT EXCLUDE_FROM_ALL ${PROJECT_BINARY_DIR}/${name}.cpp)
    set_target_properties(${name} PROPERTIES AUTOMOC OFF AUTORCC OFF)
    target_link_libraries(${name} PRIVATE ${ARG_LINK})
    target_precompile_headers(${name} PRIVATE ${ARG_HEADERS})
endfunction()

function(zorvan_reuse_headers target headers)
    target_precompile_headers(${target} REUSE_FROM ${headers})
endfunction()

set(ZORVAN_CORE_HEADERS
    <algorithm> <array> <atomic> <chrono> <deque> <functional> <map> <memory> <mutex> <optional> <set> <thread>
    <unordered_map> <variant> <vector> <QByteArray> <QDateTime> <QDir> <QObject> <QString> <QStringList> <QVariant>)
set(ZORVAN_WIDGET_HEADERS
    <QApplication> <QBoxLayout> <QCheckBox> <QComboBox> <QDialog> <QLabel> <QLineEdit> <QMenu> <QPainter>
    <QPushButton> <QTableView>)
zorvan_precompile(core_headers HEADERS ${ZORVAN_CORE_HEADERS} LINK Qt6::Core)
zorvan_precompile(widget_headers HEADERS ${ZORVAN_CORE_HEADERS} ${ZORVAN_WIDGET_HEADERS} LINK Qt6::Widgets)

# The sources of a folder and its sub-folders. A file named *main.cpp belongs to a program, not to the library.
function(zorvan_sources result folder)
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${folder}/*.cpp ${folder}/*.h ${folder}/*.qrc)
    list(FILTER sources EXCLUDE REGEX "main\\.cpp$")
    set(${result} ${sources} PARENT_SCOPE)
endfunction()

# zorvan_library(name folder dependency...). A library links only what lies below it, so a call upwards does not link.
function(zorvan_library name folder)
    zorvan_sources(sources ${folder})
    add_library(${name} STATIC ${sources} ${PROJECT_BINARY_DIR}/core_headers.cpp)
    # CMake 3.25 does not run moc again when the only change is a new header.
    if(NOT sources STREQUAL "${${name}_KNOWN_SOURCES}")
        file(REMOVE ${CMAKE_CURRENT_BINARY_DIR}/${name}_autogen/timestamp)
        set(${name}_KNOWN_SOURCES "${sources}" CACHE INTERNAL "")
    endif()
    target_include_directories(${name} PUBLIC ${PROJECT_SOURCE_DIR})
    target_link_libraries(${name} PUBLIC ${ARGN})
    if(Qt6::Widgets IN_LIST ARGN)
        zorvan_reuse_headers(${name} widget_headers)
    else()
        zorvan_reuse_headers(${name} core_headers)
    endif()
endfunction()
