// A status bar of numbered panes, each a text or a progress gauge. Panes count from 1; one that
// does not exist is ignored, and an empty one takes no room.
#pragma once

#include "toolkit/screens/bars/bar_definitions.h"

#include <QStatusBar>

namespace ravo {

class TQNStatusBar : public QStatusBar {
public:
    explicit TQNStatusBar(const std::vector<VoletBarreEtat>& panes, QWidget* parent = nullptr);

    void setText(int pane, const QString& text);
    QString text(int pane) const;

    // A maximum of 0 puts the gauge away.
    void setProgress(int pane, int position, int maximum, const QString& suffix = {});

private:
    template <typename Widget>
    Widget* paneAs(int pane) const;

    std::vector<QWidget*> panes_;
};

} // namespace ravo
