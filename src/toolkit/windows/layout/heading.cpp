#include "toolkit/windows/layout/heading.h"

#include "toolkit/windows/layout/containers.h"
#include "toolkit/windows/screen_window.h"

#include <QBoxLayout>

namespace ravo {

namespace {

constexpr int mainListHandler = 10;

bool hasMainList(const ScreenItem& item)
{
    const DescripteurChamp& champ = item.champ;
    return (champ.TypeChamp == FieldKind::List && champ.NoFonction == mainListHandler) ||
           std::ranges::any_of(item.children, hasMainList);
}

bool hasTitle(const ScreenItem& item)
{
    return item.attribute("Style") == "titre" || std::ranges::any_of(item.children, hasTitle);
}

} // namespace

bool opensMaximised(const ScreenItem& root)
{
    return root.flag("Agrandi", hasMainList(root));
}

ScreenHeading::ScreenHeading(TMyMDIChild& ecran) : ecran_(ecran)
{
    setTextFormat(Qt::PlainText);
    setContentsMargins(14, 14, 14, 0); // as the screen below
    applyTextStyle(*this, "titre");
    QFont large = font();
    large.setPointSizeF(large.pointSizeF() * 1.3);
    setFont(large);
    hide();
    // What the decorator puts on top of a screen comes later, and so above this.
    static_cast<QBoxLayout*>(ecran.layout())->insertWidget(0, this);
    connect(&ecran, &QWidget::windowTitleChanged, this, &QLabel::setText);
}

void ScreenHeading::refresh(bool maximised)
{
    const ScreenItem& root = ecran_.description().root;
    setVisible(maximised && root.flag("Titre", !hasTitle(root)));
}

} // namespace ravo
