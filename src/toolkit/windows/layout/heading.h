// The screens that fill the workspace, and what names them in place of a title bar.
#pragma once

#include "core/forms/screen_description.h"

#include <QLabel>

namespace ravo {

class TMyMDIChild;

// A list does: over another one it would be a second window to close.
bool opensMaximised(const ScreenItem& root);

class ScreenHeading : public QLabel {
public:
    explicit ScreenHeading(TMyMDIChild& ecran);
    // A screen that shows a title of its own needs no other.
    void refresh(bool maximised);

private:
    const TMyMDIChild& ecran_;
};

} // namespace ravo
