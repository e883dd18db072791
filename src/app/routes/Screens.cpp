#include "app/routes/Screens.h"

namespace screens {
namespace {

class NotBegunScreen : public LXViewController {
public:
    explicit NotBegunScreen(QString name) : name_(std::move(name)) {}

    QString name() const override { return name_; }
    void viewDidLayout() override { showTipsWithText("暂未开始", "", {}, view()); }

private:
    QString name_;
};

} // namespace

Ref notBegun(const QString& name) { return std::make_shared<NotBegunScreen>(name); }

} // namespace screens
