#include "toolkit/fields/displays/static_value.h"

#include "core/forms/field_text.h"
#include "toolkit/windows/layout/containers.h"
#include "toolkit/windows/screen_window.h"

#include <QApplication>
#include <QHelpEvent>
#include <QLabel>
#include <QPainter>
#include <QToolTip>

namespace ravo {
namespace {

// A line that is too long for its place, such as a name in a title, gets smaller letters; what
// still doesn't fit ends with "…", and its tool tip has it all.
class FittedLabel : public QLabel {
protected:
    void paintEvent(QPaintEvent* event) override
    {
        const double room = contentsRect().width();
        const double needed = QFontMetricsF(font()).horizontalAdvance(text());
        if (wordWrap() || needed <= room)
            return QLabel::paintEvent(event);
        QFont fitted = font();
        const double smallest = std::min(fitted.pointSizeF(), QApplication::font().pointSizeF());
        fitted.setPointSizeF(std::max(fitted.pointSizeF() * room / needed, smallest));
        QPainter painter(this);
        painter.setFont(fitted);
        painter.setPen(palette().color(foregroundRole()));
        painter.drawText(contentsRect(), int(alignment()) | Qt::TextSingleLine,
                         QFontMetricsF(fitted).elidedText(text(), Qt::ElideRight, room));
    }

    bool event(QEvent* event) override
    {
        const bool cut = !wordWrap() && QFontMetrics(font()).horizontalAdvance(text()) > width();
        if (event->type() != QEvent::ToolTip || !cut)
            return QLabel::event(event);
        QToolTip::showText(static_cast<QHelpEvent*>(event)->globalPos(), text(), this);
        return true;
    }
};

} // namespace

TEdit2Static::TEdit2Static(TMyMDIChild& ecran, const ScreenItem& item)
    : TEditChamps(ecran, item), text_(new FittedLabel)
{
    text_->setTextFormat(Qt::PlainText);
    text_->setAlignment(alignmentOf(item.champ) | Qt::AlignVCenter);
    text_->setWordWrap(item.flag("Multiligne"));
    applyTextStyle(*text_, item.attribute("Style"));
    if (item.has("LG"))
        text_->setMinimumWidth(item.champ.LG * fontMetrics().horizontalAdvance(u'0'));
    if (item.flag("Lien")) {
        QFont underlined = text_->font();
        underlined.setUnderline(true);
        text_->setFont(underlined);
        text_->setForegroundRole(QPalette::Link);
        text_->setCursor(Qt::PointingHandCursor);
    }
    setEditor(text_);
}

void TEdit2Static::AfficheDonnee()
{
    text_->setText(displayText(descripteur(), donnee()));
}

void TEdit2Static::FixeEtat(Answer state)
{
    TEditChamps::FixeEtat(state);
    if (state == Answer::Totalled || state == Answer::Calculated)
        text_->setText(*stateText(descripteur(), state));
}

void TEdit2Static::mousePressEvent(QMouseEvent* event)
{
    event->setAccepted(item().flag("Lien"));
}

void TEdit2Static::mouseReleaseEvent(QMouseEvent* event)
{
    const bool clicked = event->button() == Qt::LeftButton && rect().contains(event->pos());
    if (item().flag("Lien") && clicked && ecran().leaveField())
        commit();
}

} // namespace ravo
