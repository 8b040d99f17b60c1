// The leave that employees have asked for, and whether it is in the events.
#pragma once

#include "core/datamodel/records/FWF_CONGE.h"
#include "core/datamodel/records/F_GHR.h"
#include "core/payroll/constants/payroll_data.h"
#include "core/report-objects/simple_reports.h"

namespace ravo {

namespace GenreEdition {
constexpr int DemandesDeConges = 54;
}

// Either the list of the requests, or what their transfer is going to count.
class TObjetConge : public TObjetEditionRien {
public:
    enum Variante { Liste, Apercu };

    bool ValideEvenement(const F_SAL& candidat, bool force) override;

protected:
    void CreeEnvironnement() override;
    void EnregistreGestionnaires() override;
    Lancement LanceImpression() override;
    void AvantColonneSalarie(Colonne& colonne) override;
    bool FicheSuivante(bool premiere) override;
    void BlocsFicheVariante(Blocs& blocs) override;

private:
    enum class Etats : Byte { Toutes, ADeverser, Deversees };

    std::vector<FWF_CONGE> demandesDe(const F_SAL& salarie);
    QString nomDuSalarie(const ShortString<10>& matricule);

    Etats etats_ = Etats::Toutes;
    bool tempsPartiel_ = false; // the part-timers alone
    TBaseF apart_;
    std::vector<FWF_CONGE> demandes_;
    std::size_t rang_ = 0;
    FWF_CONGE demande_;
    F_GHR nature_;
    double nombre_ = 0; // to be transferred
    Day validite_;
    DonneesDePaie donnees_;
};

} // namespace ravo
