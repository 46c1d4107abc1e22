# The Debian package that tools/package makes: the program and velmoran-school with their libraries in one folder,
# and what stands in the menu and on the path.
set(folder lib/velmoran)
install(TARGETS Velmoran velmoran-school RUNTIME DESTINATION ${folder})
install(PROGRAMS ${CMAKE_CURRENT_LIST_DIR}/package/velmoran ${CMAKE_CURRENT_LIST_DIR}/package/velmoran-school DESTINATION bin)
install(FILES ${CMAKE_CURRENT_LIST_DIR}/package/velmoran.desktop DESTINATION share/applications)
install(FILES ${CMAKE_SOURCE_DIR}/platform/widgets/icons/unit.svg DESTINATION share/icons/hicolor/scalable/apps
  RENAME velmoran.svg)

set(CPACK_GENERATOR DEB)
set(CPACK_PACKAGE_NAME velmoran)
set(CPACK_PACKAGE_CONTACT "The developers of Velmoran")
set(CPACK_PACKAGE_DESCRIPTION_SUMMARY "Training office of a vocational college")
set(CPACK_PACKAGE_DESCRIPTION "Velmoran keeps a college's classes, curricula, marks, exams, diplomas and
timetables, and prints its papers. Clerks and teachers work in it side by side
on one shared database, which the tool velmoran-school makes.")
set(CPACK_PACKAGING_INSTALL_PREFIX /usr)
set(CPACK_STRIP_FILES ON)
set(CPACK_DEBIAN_FILE_NAME DEB-DEFAULT)
set(CPACK_DEBIAN_PACKAGE_SECTION education)
# The linked libraries are found by dpkg-shlibdeps; these are opened while the program runs: drawn icons, the way to a
# server, and letters as wide as those that the papers are laid out for.
set(CPACK_DEBIAN_PACKAGE_SHLIBDEPS ON)
set(CPACK_DEBIAN_PACKAGE_SHLIBDEPS_PRIVATE_DIRS ${CMAKE_LIBRARY_OUTPUT_DIRECTORY})
set(CPACK_DEBIAN_PACKAGE_DEPENDS "qt6-svg-plugins | libqt6svg6 (<< 6.5), tdsodbc, fonts-croscore")
# To type Vietnamese, by the user's own input method where he has one, and to restore backups.
set(CPACK_DEBIAN_PACKAGE_RECOMMENDS "ibus-unikey | fcitx5-unikey | fcitx5-bamboo | fcitx-unikey, unzip")
include(CPack)
