// The user interaction of the real program: numbered boxes, errors, file dialogs and progress.
#pragma once

#include "core/forms/field_descriptor.h"
#include "core/runtime/interaction.h"

#include <QPointer>

class QProgressDialog;

namespace ravo {

// Install it with an InteractionScope.
class WindowInteraction : public UserInteraction {
public:
    ~WindowInteraction() override;

    int showMessage(const BoxMessage& message) override;
    void showError(const QString& caption, const QString& text) override;
    void beep() override;
    std::optional<QString> chooseFile(const FileRequest& request) override;
    std::optional<QString> askPassword(const QString& prompt) override;
    void setBusy(bool busy) override;
    // Under a batch screen, which shows its own progress, this only reports Esc.
    bool showProgress(const QString& label, int done, int total) override;
    void endProgress() override;

private:
    QPointer<QProgressDialog> progress_;
};

// The values of a box screen: CodeChamp 1 to 3 are its lines, 4 all of them as one text.
constexpr int groupeBoite = 200;
// Families of a box that may show a page: the page, whose address is "pageAlerte" and its picture
// "imageAlerte", or the lines when the message has none.
constexpr int familleLignes = 1;
constexpr int famillePage = 2;

// A box that has fields of its own besides the lines; `binder` gives their values.
int MAIN_AfficheBoiteMessage(const BoxMessage& message, FieldBinder binder = {});

void MAIN_AfficheSablier(bool visible);

} // namespace ravo
