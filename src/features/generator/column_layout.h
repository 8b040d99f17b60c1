// The columns of a list side by side, as they print: <Champ TypeChamp="46"/>. A title is dragged to
// move its column, and its edge to widen it.
#pragma once

#include "features/generator/list_template.h"
#include "toolkit/windows/field_control.h"

class QTableWidget;

namespace ravo {

class TColonnesGA : public TEditChamps {
public:
    static constexpr FieldKind type = FieldKind(46);

    TColonnesGA(TMyMDIChild& ecran, const ScreenItem& item);

    // Called at each redisplay, to call montre().
    std::function<void()> remplit;
    void display(const std::vector<ColonneGA>& colonnes, int courante);
    // From the left; empty without a column.
    std::vector<int> choisies() const;

    // What the user did. The screen then shows the columns again.
    std::function<void(int colonne, int place)> deplacee;
    std::function<void(int colonne, int largeur)> elargie;
    std::function<void()> ouverte;
    std::function<void()> choisie;

    void AfficheDonnee() override;
    bool usesKey(const QKeyEvent& event) const override;

private:
    QTableWidget* table_;
    bool filling_ = false;
};

} // namespace ravo
