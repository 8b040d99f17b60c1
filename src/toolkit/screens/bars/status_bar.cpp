#include "toolkit/screens/bars/status_bar.h"

#include "core/runtime/texts.h"

#include <QLabel>
#include <QProgressBar>

namespace ravo {

TQNStatusBar::TQNStatusBar(const std::vector<VoletBarreEtat>& panes, QWidget* parent)
    : QStatusBar(parent)
{
    setSizeGripEnabled(false);
    for (const VoletBarreEtat& pane : panes) {
        const bool shared = pane.width == VoletBarreEtat::shared;
        QWidget* widget;
        if (pane.progress) {
            widget = new QProgressBar;
        } else {
            auto* label = new QLabel;
            label->setTextFormat(Qt::PlainText);
            label->setContentsMargins(8, 0, 8, 0);
            label->setAlignment(shared ? Qt::AlignLeft | Qt::AlignVCenter : Qt::AlignCenter);
            widget = label;
        }
        widget->setMinimumWidth(shared ? 1 : pane.width);
        if (!shared)
            widget->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Preferred);
        // A passing message covers the first pane only.
        if (panes_.empty())
            addWidget(widget, shared);
        else
            addPermanentWidget(widget, shared);
        panes_.push_back(widget);
        setText(int(panes_.size()), programText(textKey(u"SB", pane.text, 4)));
        setProgress(int(panes_.size()), 0, 0);
    }
}

template <typename Widget>
Widget* TQNStatusBar::paneAs(int pane) const
{
    return pane >= 1 && pane <= std::ssize(panes_) ? qobject_cast<Widget*>(panes_[pane - 1])
                                                   : nullptr;
}

void TQNStatusBar::setText(int pane, const QString& text)
{
    if (auto* label = paneAs<QLabel>(pane)) {
        label->setText(text);
        label->setHidden(text.isEmpty() && pane > 1);
    }
}

QString TQNStatusBar::text(int pane) const
{
    const auto* label = paneAs<QLabel>(pane);
    return label ? label->text() : QString();
}

void TQNStatusBar::setProgress(int pane, int position, int maximum, const QString& suffix)
{
    if (auto* gauge = paneAs<QProgressBar>(pane)) {
        gauge->setHidden(maximum == 0);
        gauge->setRange(0, std::max(maximum, 1));
        gauge->setValue(position);
        gauge->setFormat(("%p % " + suffix).trimmed());
    }
}

} // namespace ravo
