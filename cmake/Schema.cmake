# ravo_schema(TARGET target PREFIX folder FILES pattern...)
# Generates the records that the schema files describe (see data/schema/README.md) into a target.
# Their headers are included as "<folder>/<record>.h"; each call needs a folder of its own.
#
# The generator runs while CMake configures, and a change to a schema file configures again. The
# headers therefore exist before anything is compiled, and no target waits for another.
function(ravo_schema)
    cmake_parse_arguments(arg "" "TARGET;PREFIX" "FILES" ${ARGN})
    file(GLOB schemas CONFIGURE_DEPENDS ${arg_FILES})
    file(GLOB generator ${PROJECT_SOURCE_DIR}/tools/schema/*.py)
    set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${schemas} ${generator})

    set(root ${PROJECT_BINARY_DIR}/generated)
    execute_process(
        COMMAND ${RAVO_PYTHON} -B ${PROJECT_SOURCE_DIR}/tools/schema/generate.py
            ${root} ${arg_PREFIX} ${schemas}
        COMMAND_ERROR_IS_FATAL ANY)
    file(GLOB sources ${root}/${arg_PREFIX}/*.cpp)
    target_sources(${arg_TARGET} PRIVATE ${sources})
    target_include_directories(${arg_TARGET} PUBLIC ${root})
endfunction()
