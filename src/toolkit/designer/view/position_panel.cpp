#include "toolkit/designer/view/position_panel.h"

#include "core/printing/form/form.h"
#include "core/runtime/choice_tables.h"

#include <QFormLayout>
#include <QLabel>

namespace ravo {

namespace {

constexpr int CaptionTable = 7401;

} // namespace

TToolWindowPosition::TToolWindowPosition()
{
    constexpr int Characters = 22;
    auto* rows = new QFormLayout(this);
    rows->addRow(new QLabel("<b>" + codeTable(CaptionTable).title + "</b>"));
    for (int code = 0; QLabel * &value : values_) {
        value = new QLabel;
        value->setTextFormat(Qt::PlainText);
        value->setAlignment(Qt::AlignRight);
        value->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
        rows->addRow(LibelleCodeTable(CaptionTable, ++code).trimmed(), value);
    }
    setFixedWidth(fontMetrics().averageCharWidth() * Characters);
}

void TToolWindowPosition::AffichePositions(const QRect& twips, const QString& name)
{
    for (int rank = 0; const int length : {twips.x(), twips.y(), twips.width(), twips.height()})
        values_[rank++]->setText(FormateCentiemes(tenthsOfTwips(length), 0).replace(u'.', u',') +
                                 " cm");
    QLabel& shown = *values_.back();
    shown.setText(fontMetrics().elidedText(name, Qt::ElideRight, width() / 2));
    shown.setToolTip(name.toHtmlEscaped());
}

void TToolWindowPosition::clear()
{
    for (QLabel* value : values_)
        value->clear();
}

} // namespace ravo
