# z_check_folders(FOLDERS...): holds the tree to the list of its folders, bottom first. Configuring fails when a folder
# with a CMakeLists.txt is missing from the list, and building fails when a file includes what stands later in it.
function(z_check_folders)
    file(GLOB lists RELATIVE ${PROJECT_SOURCE_DIR} CONFIGURE_DEPENDS
        */CMakeLists.txt */*/CMakeLists.txt */*/*/CMakeLists.txt)
    # The plug-ins and the tools add their sub-folders themselves.
    list(FILTER lists EXCLUDE REGEX "^(build[^/]*|plugins|tools)/")
    foreach(list IN LISTS lists)
        cmake_path(GET list PARENT_PATH folder)
        if(NOT folder IN_LIST ARGN)
            message(FATAL_ERROR "${folder} would not be built: add it to the folders in CMakeLists.txt.")
        endif()
    endforeach()
    add_custom_target(include_order ALL
        COMMAND bash cmake/include_order.sh ${ARGN}
        WORKING_DIRECTORY ${PROJECT_SOURCE_DIR} VERBATIM)
endfunction()
