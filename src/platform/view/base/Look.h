#pragma once

#include <QColor>
#include <QFont>
#include <QSizeF>
#include <QString>

namespace ui {

inline QColor rgb(int red, int green, int blue, double alpha = 1) {
    return QColor(red, green, blue, qRound(alpha * 255));
}

/// The system font; sizes are points of the screen.
QFont systemFont(double size);
QFont boldSystemFont(double size);
QFont namedFont(const QString& name, double size); // the system font where there is none such

enum class Alignment { Left, Center, Right };

/// Bars and bands of the screen, in points.
inline constexpr double statusBandHeight = 20;
inline constexpr double navigationBarHeight = 64; // the status band included
inline constexpr double tabBarHeight = 49;

/// The logical size of the screen.
QSizeF screenSize();
inline double screenWidth() { return screenSize().width(); }
inline double screenHeight() { return screenSize().height(); }

} // namespace ui
