#pragma once

#include "api/practice/LXCorrectTypeCommand.h"
#include "app/Draft.h"
#include "app/routes/PracticeRoutes.h"
#include "app/views/PlainLook.h"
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
    void showDraft();
    void pictureTapped();
    QString missing() const; // what the student is told; null when the form is complete
    void submit();
    void send();

    routes::Correction route_;
    QList<LXCorrectTypeListData> pickList_; // subjects, or kinds of errors, which no row shows
    // There is one draft for questions, and one for each thing that has an error.
    Draft draft_{QString("correction %1 %2").arg(route_.isInVideo).arg(route_.fid)};
    ui::Label* subject_ = nullptr;
    ui::TextArea* content_ = nullptr;
    ui::ImageView* thumbnail_ = nullptr;
};
