#pragma once

#include <QColor>

/// The terminal page is dark in both themes.
namespace tidewell::pageStyle {

inline const QColor background(0x1C, 0x1F, 0x24);
inline const QColor strip(0x15, 0x17, 0x1B);

// What lies over the terminal.
inline const QColor overlay(0x2B, 0x30, 0x36);
inline const QColor text(0xF2, 0xF2, 0xF2);
inline const QColor secondText(0xB7, 0xBD, 0xBF);
inline const QColor hint(0x98, 0x9F, 0xA3);

inline const QColor gray(0x98, 0x98, 0x9D);
inline const QColor orange(0xFF, 0x9F, 0x0A);
inline const QColor green(0x32, 0xD7, 0x4B);
inline const QColor red(0xFF, 0x45, 0x3A);

} // namespace tidewell::pageStyle
