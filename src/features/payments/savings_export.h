// What the manager of the employees' savings is told of them: a file, then the list to check it by.
#pragma once

#include "core/report-objects/computed_report.h"

namespace ravo {

namespace GenreEdition {
constexpr int ExportEpargne = 46;
}

class TExportEpargneSalariale : public TObjetEditionCalculee {
public:
    enum Genre { Epargne = 0, ParticipationAuxResultats = 1 };

    int genreExport = Epargne;
    Operand constanteBrut;
    Operand constanteAnciennete;

protected:
    void CreeEnvironnement() override;
    void EnregistreGestionnaires() override;
    Lancement LanceImpression() override;
    bool composeRangs() override;
    void TesteSelection(ScreenAnswer& reponse) override;

private:
    struct Fiche {
        F_SAL salarie;
        QString nom;
        QString identifiant;
        QString resident;
        QString soumisCSG;
        QString pays;
        QString statut;
        int civilite = 0;
        Day naissance;
        Day entree;
        Day sortie;
        Day dernierContrat;
        double anciennete = 0;
        double brut = 0;
    };

    Fiche ficheDe(const F_SAL& salarie);
    // A cumul is summed over the period; any other constant is worked out at its end.
    double CalculeMontantsEpargne(const F_SAL& salarie, const Operand& constante);
    Answer enterConstante(FieldCall& call, QString& libelle);

    bool liste_ = false; // the second run
    Fiche fiche_;
    QString libelleBrut_;
    QString libelleAnciennete_;
};

} // namespace ravo
