// The print preview: the pages of a spool in a grid of one to twelve zones.
#pragma once

#include "toolkit/preview/spool_renderer.h"

#include <QDialog>

class QComboBox;
class QGridLayout;
class QLabel;
class QToolButton;

namespace ravo {

class TPreviewZone;

class TMDIBrouillon : public QDialog {
public:
    static constexpr int MostZones = 12;

    // The renderer is prepared already.
    explicit TMDIBrouillon(std::unique_ptr<TRealPrint> renderer, QWidget* parent = nullptr);
    ~TMDIBrouillon() override;

    // Over a modal screen, or when asked to, it is modal and the call returns once it is closed.
    // Otherwise it stays open by itself.
    static void Ouvre(std::unique_ptr<TRealPrint> renderer, bool modal = false);
    // A saved spool or a duplicate, which is left on disk. False, after a message, when it holds
    // no page.
    static bool OuvreFichier(const QString& spool, FabriqueImpression notifications = {},
                             bool modal = false);

    // The page of each zone that has one.
    QList<int> pagesShown() const;
    int zoom() const { return view_.zoom; }

    void done(int result) override;

private:
    struct View {
        int firstPage = 1;
        int columns = 1;
        int rows = 1;
        int zoom = 0; // TPreviewZone::WholePage

        int zones() const { return columns * rows; }
    };

    QLayout* buildToolBar();
    QToolButton* addButton(QLayout* bar, const QString& name, const QString& icon,
                           const QString& text, const QKeySequence& key,
                           std::function<void()> action);
    QComboBox* addCombo(QLayout* bar, const QString& name, const QString& label,
                        const QStringList& entries, void (TMDIBrouillon::*apply)());
    TPreviewZone* createZone();
    bool eventFilter(QObject* watched, QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    bool zoneKey(TPreviewZone& zone, const QKeyEvent& key);
    void showMenu(TPreviewZone& zone, QPoint where);

    void showView(View view);
    void showPagesFrom(int page);
    void goTo(int page, CodeNotification between);
    void previousPages();
    void nextPages();
    void lastPages();
    void turnPage(int direction);
    void ActiveNavigation();
    void ChangeZoom();
    void ChangeDisposition();
    void BasculeLoupe(const TPreviewZone& zone);
    void print();

    std::unique_ptr<TRealPrint> renderer_;
    View view_;
    std::optional<View> beforeMagnifier_;
    std::vector<TPreviewZone*> zones_;
    QGridLayout* grid_ = nullptr;
    QToolButton *first_ = nullptr, *previous_ = nullptr, *next_ = nullptr, *last_ = nullptr;
    QLabel* position_ = nullptr;
    QWidget* viewChoices_ = nullptr;
    QComboBox *zoomChoice_ = nullptr, *gridChoice_ = nullptr;
};

} // namespace ravo
