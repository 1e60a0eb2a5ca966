/// HarfBuzz publishes its tables with atomics of its own build, which the thread sanitizer cannot see. So do
/// GLib and Qt's picture readers. Mesa waits for its own threads in ways of its own.
extern "C" const char* __tsan_default_suppressions() {
    return "called_from_lib:libharfbuzz.so\n"
           "called_from_lib:libQt6Core.so\n"
           "called_from_lib:libQt6Gui.so\n"
           "race:swrast_dri.so\n"
           "race:libgallium\n"
           "race:libglib-2.0.so\n";
}

/// fontconfig keeps its configuration until the end, D-Bus its connections, Mesa its displays, and Qt a
/// question to the desktop.
extern "C" const char* __lsan_default_suppressions() {
    return "leak:libfontconfig\nleak:libdbus\nleak:QGenericUnixServices\nleak:libEGL_mesa\n";
}
extern "C" const char* __lsan_default_options() {
    return "print_suppressions=0";
}
