#pragma once

#include <QColor>
#include <QFont>
#include <QString>

namespace mirovo {

/// The app's look. Sizes are points of the phone's screen, which are Qt's logical pixels.
namespace theme {

inline constexpr QColor Accent{0x00, 0x67, 0xAD};
inline constexpr QColor SelectedTab{0x25, 0x74, 0xB3};
inline constexpr QColor PrimaryText{0x33, 0x33, 0x33};
inline constexpr QColor SecondaryText{0x66, 0x66, 0x66};
inline constexpr QColor HintText{0x99, 0x99, 0x99};
inline constexpr QColor Background{0xEF, 0xEF, 0xF4};
inline constexpr QColor Separator{0xE3, 0xE3, 0xE8};
inline constexpr QColor TagBorder{0xBA, 0xBA, 0xBA};
inline constexpr QColor Highlight{0xE6, 0xE8, 0xED};
inline constexpr QColor Disabled{0xC8, 0xC8, 0xC8};
/// Of a button in the navigation bar.
inline constexpr QColor DisabledBarText{0xBB, 0xBB, 0xBB};
inline constexpr QColor Warning{0xF0, 0x4B, 0x45};
inline constexpr QColor Price{0xF2, 0x7A, 0x1A};
inline constexpr QColor White{0xFF, 0xFF, 0xFF};
inline constexpr QColor Clear{0, 0, 0, 0};

inline constexpr int TextSize = 15;
inline constexpr int Margin = 15;
inline constexpr int RowHeight = 44;

QFont font(int size = TextSize);
QFont boldFont(int size = TextSize);

/// One of the colours above by its name, or "0067AD", "#0067AD", "#800067AD" (alpha first); invalid otherwise.
QColor color(const QString& text);

/// Gives the application its font and colours, and takes the desktop's margins and frames away.
void install();

} // namespace theme

} // namespace mirovo
