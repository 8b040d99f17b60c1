// What is owed to each fund: employee by employee, as a statement, and as a slip to go with the
// payment.
#pragma once

#include "core/datamodel/records/F_ETC.h"
#include "core/report-objects/period_pay.h"
#include "features/reports/payroll/items/item_reports.h"

namespace ravo {

namespace GenreEdition {
constexpr int CotisationsSalariales = 3, CotisationsPatronales = 4, CotisationsGlobales = 5,
              EtatDesCotisations = 6, Bordereau = 23;
}

class TObjetCot : public TObjetEditionRubriques {
protected:
    void CreeEnvironnement() override;
};

// Only totals print: a line for each item and pair of rates, for each group and for the company.
class TObjetERC : public TObjetEditionRubriques {
protected:
    void CreeEnvironnement() override;
    void MemoriseChoix() override;
    void AvantTri() override;
    void ApresLigne(Colonne& colonne) override;
    std::vector<CleLigne> lignesDeLaRubrique() override;

    // The key under which the employees who pay into a fund are counted.
    static CleTotal effectifDeLaCaisse(int caisse, int type) { return {{caisse}, type, 1}; }

private:
    void compteUneFois(const Colonne& colonne, const CleTotal& cle);

    // For those who have several rows: the groups in which they have been counted, and for what.
    std::map<int, std::set<std::pair<QStringList, CleTotal>>> dejaComptes_;
};

// The same on a page for each establishment and fund.
class TObjetBordereauUnique : public TObjetERC {
public:
    bool secondFormulaire = false;

    bool Accepte() override;

protected:
    void CreeEnvironnement() override;
    void EnregistreGestionnaires() override;
    Lancement LanceImpression() override;
    bool FicheSuivante(bool premiere) override;
    void EtapeVersTotauxGroupe() override;
    void EtapeRemplissage() override;
    void EtapeRazTotauxGroupe() override;
    void TesteSelection(ScreenAnswer& reponse) override;

private:
    bool cotiseAuxCaisses(const F_SAL& salarie);
    void readOrganisme();
    Answer printEffectif(FieldCall& call);

    File<F_ETC> organisme_ = files().add<F_ETC>();
    std::map<QString, bool> etablissementsAffilies_;
    std::set<QString> etablissementsOublies_; // that owe something to the funds all the same
    LecteurDePaie paie_;
    int lignesImprimees_ = 0;
};

} // namespace ravo
