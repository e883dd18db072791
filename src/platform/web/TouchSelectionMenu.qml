import QtQuick

// Shown for what a finger has selected in a page, in place of the engine's own menu, which speaks
// English. The engine knows its properties and signals, and puts it above the words.
Item {
    id: menu
    property bool isCutEnabled
    property bool isCopyEnabled
    property bool isPasteEnabled
    signal cutTriggered
    signal copyTriggered
    signal pasteTriggered
    signal contextMenuTriggered

    Rectangle {
        function inside(place, room) { return Math.max(0, Math.min(place, room)) }
        x: inside(menu.x + (menu.width - width) / 2, menu.parent.width - width) - menu.x
        y: inside(menu.y, menu.parent.height - height) - menu.y
        width: buttons.width
        height: menu.height
        radius: 8
        color: "#e6282c2c"

        Row {
            id: buttons
            Repeater {
                model: [
                    {title: "剪切", isShown: menu.isCutEnabled, run: menu.cutTriggered},
                    {title: "拷贝", isShown: menu.isCopyEnabled, run: menu.copyTriggered},
                    {title: "粘贴", isShown: menu.isPasteEnabled, run: menu.pasteTriggered}
                ]
                Text {
                    visible: modelData.isShown
                    width: 60
                    height: menu.height
                    text: modelData.title
                    color: "white"
                    font.pixelSize: 14
                    horizontalAlignment: Text.AlignHCenter
                    verticalAlignment: Text.AlignVCenter
                    MouseArea { anchors.fill: parent; onClicked: modelData.run() }
                }
            }
        }
    }
}
