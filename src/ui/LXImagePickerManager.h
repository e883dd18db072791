#pragma once

#include "platform/core/Weak.h"
#include "platform/view/pictures/Image.h"
#include "platform/view/screens/Screen.h"

class LXImagePickerManagerDelegate {
public:
    virtual void selectWithImage(const ui::Image& image) = 0;
    virtual void selectNothing() {} // the student changed her mind

protected:
    ~LXImagePickerManagerDelegate() = default;
};

/// Lets the student take a photo or choose one, and hands it to the screen that asked, made to fit
/// the display.
class LXImagePickerManager {
public:
    static LXImagePickerManager& defaultManager();

    /// The screen to serve, which is also the delegate.
    template <class Screen>
    void setMyViewController(Screen* screen) {
        myViewController_ = screen;
        delegate_ = screen;
    }
    void showInView(); // asks where the picture comes from

private:
    enum class Source { Camera, Album };
    void open(Source source);
    void picked(const QImage& picture, Source source);

    platform::Weak<ui::Screen> myViewController_;
    platform::Weak<LXImagePickerManagerDelegate> delegate_;
    platform::Weak<ui::Screen> picker_; // the camera or the album, while it is up
};
