#pragma once

#include "api/practice/LXCorrectTypeCommand.h"
#include "app/routes/PracticeRoutes.h"
#include "app/views/PlainLook.h"
#include "platform/view/text/TextInput.h"
#include "ui/LXImagePickerManager.h"

/// The form that reports an error in a question or a video, or asks the teachers.
class LXCorrectionViewController : public LXViewController, public LXImagePickerManagerDelegate {
public:
    explicit LXCorrectionViewController(routes::Correction route) : route_(std::move(route)) {}

    void viewDidLoad() override;
    void load() override;
    void selectWithImage(const ui::Image& image) override;

private:
    bool asks() const { return route_.correctType == routes::Correction::Question; }
    void addQuestionRows(plain::Form& form);
    void pickSubject();
    void setSubject(const LXCorrectTypeListData& subject);
    void pictureTapped();
    QString missing() const; // what the student is told; null when the form is complete
    void submit();
    void send();

    routes::Correction route_;
    QList<LXCorrectTypeListData> pickList_; // subjects, or kinds of errors, which no row shows
    QString sid_;
    ui::Image picture_;
    QString onpic_; // its address once it is uploaded
    ui::Label* subject_ = nullptr;
    ui::TextField* title_ = nullptr;
    ui::TextArea* content_ = nullptr;
    ui::ImageView* thumbnail_ = nullptr;
};
