// The user's widgets, one under the other beside the workspace, in an installation that has the
// portal. Their links refresh them, set them up, or open the employee or payslip that they name.
#pragma once

#include "core/session/widgets/widget_store.h"

#include <QDockWidget>

class QTimer;
class QVBoxLayout;

namespace ravo {

class MainWindow;
class TOLEWebBrowser;

class TObjWidgetApplication : public QDockWidget {
public:
    explicit TObjWidgetApplication(MainWindow& window);
    ~TObjWidgetApplication() override;

    // The program's; null without the portal.
    static TObjWidgetApplication* Instance();

    TWidgets& widgets() { return widgets_; }
    // The company may have changed: its server, if it has another one, is asked.
    void FixeConnexion();
    // Shows or hides it, and remembers which.
    void Affiche(bool visible);
    // Builds the column again after the user has chosen others.
    void Charge();
    void ActualiseWidget(int montre);
    // Takes one widget out of the column, or puts it back.
    void Flotte(int montre, bool flotte);

protected:
    void closeEvent(QCloseEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    bool montre() const;
    bool suisLien(int montre, const QUrl& lien);
    void suisLesEcritures();
    void setUp(int montre);

    TWidgets widgets_;
    std::optional<QString> societe_; // whose server was asked last; empty when none was open
    QVBoxLayout* colonne_;
    std::vector<TOLEWebBrowser*> pages_;
    QTimer* veille_;
    std::uint64_t montrees_ = 0; // how many writes the widgets tell of
    std::uint64_t vues_ = 0;     // when last looked at
};

// Screens 20102 and 20103: which widgets show, in which order, and what one of them asks.
bool ChoixWidgets(TWidgets& widgets);
bool ParametresWidget(TWidgets& widgets, int indice);

// Creates the panel when the installation has the portal. The menu shows and hides it.
void installWidgets(MainWindow& window);
void registerWidgets();
void declareWidgetSamples();

} // namespace ravo
