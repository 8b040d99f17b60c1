// What the payslips of a period give the yearly declaration of training: who was employed, what he
// was paid, and what he earned by training outside working time.
#pragma once

#include "core/database/company/bases.h"
#include "core/datamodel/records/F_CERFA2483.h"
#include "core/datamodel/records/F_DAS0.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/payroll_data.h"
#include "core/payroll/training/declared_training.h"

#include <map>

namespace ravo {

class PaieDeclaree {
public:
    PaieDeclaree(F_CERFA2483& declaration, const Periode& periode)
        : f_(declaration), periode_(periode)
    {
    }

    // Which items and cumuls count. False when the company has no parameters for them.
    [[nodiscard]] bool readParametres();
    void addSalarie(const F_SAL& salarie, FormationsDeclarees& formations);
    // Those who work now and then count once the pay of all is known.
    void addIntermittents();
    // The employees some of whose payslips it could not find.
    int sansBulletin() const { return sansBulletin_; }

private:
    using Filtre = HistoriqueDePaie::Filtre;
    using Rubriques = std::map<int, int>; // with their sign

    double montants(const Rubriques& rubriques, Element colonne, const Filtre& filtre = {}) const;
    double masse(const Filtre& filtre) const;
    void addSejour(const F_RENSSAL& sejour, const Filtre& filtre);
    void addSalaires(const F_RENSSAL& sejour, const Filtre& filtre);
    void addSalairesDesCDD(const F_RENSSAL& sejour, const Filtre& filtre);
    double effectif(const F_RENSSAL& sejour, const Filtre& filtre);
    double heuresDuContrat(const Filtre& filtre) const;
    double valeurDeConstante(const QString& code);
    double horaireCollectif(const ShortString<5>& etablissement);
    double difOuvert(const F_SAL& salarie, const F_RENSSAL& personne);

    F_CERFA2483& f_;
    const Periode periode_;
    const File<F_DAS0> das_ = openFile<F_DAS0>();
    TBaseF fichiers_;
    DonneesDePaie donnees_;
    HistoriqueDePaie paie_; // of the employee being counted
    Rubriques masse_;
    Rubriques allocations_;
    Rubriques formationCDD_; // whose base is the pay of fixed terms
    double horaire_ = 0;
    double smic_ = 0;
    double masseTotale_ = 0;
    double intermittents_ = 0;
    int sansBulletin_ = 0;
};

} // namespace ravo
