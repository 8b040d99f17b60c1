// A field that shows the pages of the spool file named by its value.
#pragma once

#include "toolkit/windows/field_control.h"

#include <memory>

namespace ravo {

class TPreviewZone;
class TRealPrint;

class TChampPreview : public TEditChamps {
public:
    TChampPreview(TMyMDIChild& ecran, const ScreenItem& item);
    ~TChampPreview() override;

    // Reads the spool again. One that holds no page leaves the field as it was, without a message.
    void AfficheDonnee() override;
    bool AccepteFocus() const override { return false; }
    bool focusOnClick() const override { return false; }

    // 0 while no spool has been shown.
    int page() const;

protected:
    void setEditable(bool) override {}

private:
    void turnPage(int direction);

    // In this order: the zone draws through the renderer.
    std::unique_ptr<TRealPrint> renderer_;
    std::unique_ptr<TPreviewZone> zone_;
};

} // namespace ravo
