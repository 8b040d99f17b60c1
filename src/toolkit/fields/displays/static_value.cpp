#include "toolkit/fields/displays/static_value.h"

#include "core/forms/field_text.h"
#include "toolkit/windows/layout/containers.h"
#include "toolkit/windows/screen_window.h"

#include <QLabel>
#include <QMouseEvent>

namespace ravo {

TEdit2Static::TEdit2Static(TMyMDIChild& ecran, const ScreenItem& item)
    : TEditChamps(ecran, item), text_(new QLabel)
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
