// Spares the user one box for each row when a command is refused on many of them.
#pragma once

#include "core/runtime/relayed_interaction.h"

#include <vector>

namespace ravo {

// While it lives, the boxes that ask nothing are kept instead of shown. Questions and errors still
// reach the user at once.
class GatheredNotices : private RelayedInteraction {
public:
    // Shows what was kept in a single box, and lets later boxes through.
    void show();
    // Whether an error was reported: what follows would most likely fail in the same way.
    bool sawError() const { return sawError_; }

private:
    int showMessage(const BoxMessage& message) override;
    void showError(const QString& caption, const QString& text) override;

    std::vector<BoxMessage> notices_;
    bool sawError_ = false;
};

} // namespace ravo
