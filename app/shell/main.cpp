#include "app/tools/SelfTest.h"

#include <cstdio>
#include <string_view>

int main(int argc, char** argv) {
    if (argc > 1 && std::string_view(argv[1]) == "--selftest") return tidewell::SelfTest::run() ? 0 : 1;

    std::fputs("tidewell: окна пока нет; проверка программы: tidewell --selftest\n", stderr);
    return 2;
}
