#pragma once

#include <memory>
#include <string>
#include <vector>

namespace cobaltine {

/// The titles of window and icon, with the stacks that programs save them on. Titles are shared: a program
/// may push a long one often.
struct Titles {
    using Text = std::shared_ptr<const std::string>;

    Text window = std::make_shared<const std::string>();
    Text icon = window;
    std::vector<Text> windowStack;
    std::vector<Text> iconStack;

    // Whether programs set and ask for titles in hexadecimal digits, and whether as UTF-8.
    bool setHex = false;
    bool setUtf = false;
    bool queryHex = false;
    bool queryUtf = false;
};

} // namespace cobaltine
