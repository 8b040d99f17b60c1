// Stands between the program and its user for as long as it lives, to change some of what passes.
// The rest goes through.
#pragma once

#include "core/runtime/interaction.h"

namespace ravo {

class RelayedInteraction : public UserInteraction {
public:
    int showMessage(const BoxMessage& message) override { return user_.showMessage(message); }
    void showError(const QString& caption, const QString& text) override
    {
        user_.showError(caption, text);
    }
    void beep() override { user_.beep(); }
    std::optional<QString> chooseFile(const FileRequest& request) override
    {
        return user_.chooseFile(request);
    }
    std::optional<QString> askPassword(const QString& prompt) override
    {
        return user_.askPassword(prompt);
    }
    void setBusy(bool busy) override { user_.setBusy(busy); }
    bool showProgress(const QString& label, int done, int total) override
    {
        return user_.showProgress(label, done, total);
    }
    void endProgress() override { user_.endProgress(); }

protected:
    UserInteraction& user_ = interaction();
    std::optional<InteractionScope> scope_{std::in_place, *this};
};

} // namespace ravo
