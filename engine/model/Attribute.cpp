#include "engine/model/Attribute.h"

#include <utility>

namespace cobaltine {

namespace {

void add(std::string& list, const std::string& parameter) {
    list += ';';
    list += parameter;
}

/// `base` is 30 for the foreground, 40 for the background, 50 for the underline.
void addColor(std::string& list, Attribute::Color color, int base) {
    using Kind = Attribute::Color::Kind;
    const std::string extended = std::to_string(base + 8);
    if (color.kind() == Kind::trueColor)
        add(list, extended + ";2;" + std::to_string(color.red()) + ";" + std::to_string(color.green()) + ";" +
                      std::to_string(color.blue()));
    if (color.kind() != Kind::ansi256) return;
    if (color.index() >= 16 || base == 50)
        add(list, extended + ";5;" + std::to_string(color.index()));
    else
        add(list, std::to_string(color.index() < 8 ? base + color.index() : base + 52 + color.index()));
}

const char* underlineParameter(const Attribute& attribute) {
    switch (attribute.underlineStyle) {
    case UnderlineStyle::none: return attribute.style.contains(CharacterStyle::underline) ? "4" : nullptr;
    case UnderlineStyle::single: return "4";
    case UnderlineStyle::doubled: return "4:2";
    case UnderlineStyle::curly: return "4:3";
    case UnderlineStyle::dotted: return "4:4";
    case UnderlineStyle::dashed: return "4:5";
    }
    return nullptr;
}

} // namespace

std::string Attribute::sgrParameters() const {
    std::string list = "0";
    const auto addStyles = [&](std::initializer_list<std::pair<CharacterStyle, const char*>> parameters) {
        for (const auto& [option, parameter] : parameters)
            if (style.contains(option)) add(list, parameter);
    };
    addStyles({{CharacterStyle::bold, "1"}, {CharacterStyle::dim, "2"}, {CharacterStyle::italic, "3"}});
    if (const char* underline = underlineParameter(*this)) add(list, underline);
    addStyles({{CharacterStyle::blink, "5"},
               {CharacterStyle::inverse, "7"},
               {CharacterStyle::invisible, "8"},
               {CharacterStyle::crossedOut, "9"}});
    addColor(list, fg, 30);
    addColor(list, bg, 40);
    if (!underlineColor) return list;
    if (underlineColor->kind() < Color::Kind::ansi256)
        add(list, "59");
    else
        addColor(list, *underlineColor, 50);
    return list;
}

} // namespace cobaltine
