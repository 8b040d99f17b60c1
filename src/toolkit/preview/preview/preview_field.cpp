#include "toolkit/preview/preview/preview_field.h"

#include "core/platform/paths.h"
#include "toolkit/preview/preview/preview_zone.h"
#include "toolkit/preview/spool_renderer.h"

#include <QVBoxLayout>

namespace ravo {

TChampPreview::TChampPreview(TMyMDIChild& ecran, const ScreenItem& item) : TEditChamps(ecran, item)
{
    auto* area = new QWidget;
    area->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    (new QVBoxLayout(area))->setContentsMargins({});
    setEditor(area);
}

TChampPreview::~TChampPreview() = default;

void TChampPreview::AfficheDonnee()
{
    const QString path = productPath(donnee().text());
    if (!SpoolReader().open(path, false))
        return;
    auto renderer = std::make_unique<TRealPrint>(SpooledDocument{.spool = SpoolFile::kept(path)});
    if (!renderer->PrepareImpression())
        return;
    zone_ = std::make_unique<TPreviewZone>(*renderer, editor());
    renderer_ = std::move(renderer);
    zone_->setFocusPolicy(Qt::NoFocus);
    zone_->wheeledPastEdge = [this](int direction) { turnPage(direction); };
    editor()->layout()->addWidget(zone_.get());
    zone_->ChargePage(1);
}

int TChampPreview::page() const
{
    return zone_ ? zone_->page() : 0;
}

void TChampPreview::turnPage(int direction)
{
    if (const int wanted = page() + direction; renderer_->LitPage(wanted))
        zone_->ChargePage(wanted);
}

} // namespace ravo
