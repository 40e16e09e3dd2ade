# ZORVAN_SOURCE_DATE: the programs' build date in UTC, as 2026-12-26T17:30:00. A server admits only the clients that have
# its own, so the date follows from the sources and not from when or where they are compiled.

# The time of the checked-out commit in seconds; empty in a tree without git.
function(zorvan_commit_time result)
    set(${result} "" PARENT_SCOPE)
    if(NOT EXISTS ${PROJECT_SOURCE_DIR}/.git)
        return()
    endif()
    # The tree may belong to another user, and git knows it only by its path without links.
    file(REAL_PATH ${PROJECT_SOURCE_DIR} tree)
    set(git git -c safe.directory=${tree} -C ${tree})
    execute_process(COMMAND ${git} log -1 --no-show-signature --format=%ct
                    OUTPUT_VARIABLE time OUTPUT_STRIP_TRAILING_WHITESPACE ERROR_QUIET)
    if(time STREQUAL "")
        message(WARNING "git cannot tell the commit's time: this build will not meet workstations built from a clone")
    endif()
    set(${result} "${time}" PARENT_SCOPE)

    # So that a plain build after a pull has the new date too.
    execute_process(COMMAND ${git} rev-parse --path-format=absolute --git-path logs/HEAD
                    OUTPUT_VARIABLE history OUTPUT_STRIP_TRAILING_WHITESPACE ERROR_QUIET)
    if(EXISTS "${history}")
        set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${history})
    endif()
endfunction()

# A bare copy of the files knows no commit, and copying changes their times. It gets the day of the release, and a time of
# day that is a checksum of the sources, so that copies which differ still do not meet.
function(zorvan_content_time result)
    file(GLOB_RECURSE sources platform/* common/* station/* receiver/*)
    list(FILTER sources INCLUDE REGEX "\\.(cpp|h)$")
    set(sums "")
    foreach(source IN LISTS sources)
        file(MD5 ${source} sum)
        string(APPEND sums ${sum})
    endforeach()
    string(MD5 sum "${sums}")
    string(SUBSTRING ${sum} 0 8 sum)
    set(release_day 1798243200) # 2026-12-26
    math(EXPR time "${release_day} + 0x${sum} % 86400")
    set(${result} ${time} PARENT_SCOPE)
endfunction()

function(zorvan_source_date result)
    # `git archive` writes its commit's time over the placeholder.
    set(archive_time "$Format:%ct$")

    set(time "$ENV{SOURCE_DATE_EPOCH}")
    if(time STREQUAL "")
        zorvan_commit_time(time)
    endif()
    if(time STREQUAL "" AND archive_time MATCHES "^[0-9]+$")
        set(time ${archive_time})
    endif()
    if(time STREQUAL "")
        zorvan_content_time(time)
    endif()

    # This variable is the only way to make CMake format a given moment.
    set(ENV{SOURCE_DATE_EPOCH} ${time})
    string(TIMESTAMP date "%Y-%m-%dT%H:%M:%S" UTC)
    set(${result} ${date} PARENT_SCOPE)
endfunction()

zorvan_source_date(ZORVAN_SOURCE_DATE)
