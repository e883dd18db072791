import QtQuick

// Hidden until the engine shows it, which draws none in a field: its own lies in the page's corner.
Image { opacity: 0 }
