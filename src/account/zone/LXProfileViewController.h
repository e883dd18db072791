#pragma once

#include "account/RowTable.h"
#include "account/target/Choice.h"
#include "api/account/LXChangeUserDataCommand.h"
#include "api/client/UserDataCenter.h"
#include "app/LXViewController.h"
#include "ui/LXImagePickerManager.h"

class LXProfileTableViewCell;
using LXProfileTableView = RowTable<LXProfileTableViewCell>;

/// The student's profile and exam target. A change reaches the user's record once the service has
/// accepted it; the rows show it at once.
class LXProfileViewController : public LXViewController,
                                public LXPickerViewDelegate,
                                public LXImagePickerManagerDelegate {
public:
    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;

    void selectWithImage(const ui::Image& image) override;
    void selectPickerWith(const LXPickerRow* province, const LXPickerRow* city,
                          const QString& year) override;

private:
    void constructData(); // the rows show the record with the changes that are under way
    void pickAvatar();
    void pickSchool(const QString& ticked);
    void pickMajor(const QString& ticked);
    void editTargetSchools(const UserDataCenter& me);
    void bindPhone(bool forPassword);
    void changePassword();
    void sendChangeUserInfoRequestWith(
        const LXChangeUserDataCommand_input& fields,
        const QVariantMap& names = {}); // as the student's record has them

    LXProfileTableView* profileTableView_ = nullptr;
};
