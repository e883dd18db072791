// The least that a Qt Quick program can be: what FirstFrame.cpp compares the application with.

#include <QGuiApplication>
#include <QQuickWindow>

int main(int count, char** arguments) {
    const QGuiApplication application(count, arguments);
    QQuickWindow window;
    window.resize(375, 667);
    window.show();
    return QGuiApplication::exec();
}
