// Which amounts of a period each payroll item feeds, by the marks that the item's screen gives it.
#pragma once

#include "core/datamodel/records/F_RUB.h"
#include "core/payroll/constants/paid_history.h"
#include "features/dadsu/rules/parameters.h"
#include "features/dadsu/rules/records/F_TDU_PERIODE.h"

#include <span>

namespace ravo {

// The columns of an item that are named here; ColonneRubrique has those that follow.
namespace Colonne {
constexpr int Nombre = int(Element::Nombre);
constexpr int Base = int(Element::Base);
constexpr int TauxSalarial = int(Element::TauxSalarial);
constexpr int MontantSalarial = int(Element::MontantSalarial);
constexpr int TauxPatronal = int(Element::TauxPatronal);
constexpr int MontantPatronal = int(Element::MontantPatronal);
} // namespace Colonne

// Sums that are no field of the period.
struct TotauxPeriode {
    double complementFiscal = 0; // A
    double heuresChomage = 0;    // B
    double aDeduire = 0;         // C
    double derniereLigne = 0;    // D: what the paid leave fund takes for his pay
    double preavis = 0;
    // Of the tax on salaries, by rate.
    double basesTaxeNormale = 0;
    double basesTaxeMajoree = 0;
    double basesTaxeSecond = 0;
    double montantTaxe = 0;
    double fondsCompensation = 0;
    double heuresTravaillees = 0;
};

struct MontantsPeriode {
    F_TDU_PERIODE& periode;
    TotauxPeriode totaux;
};

// The public pension schemes have amounts of their own.
struct SituationPeriode {
    Byte genre = GenreDADSU::Complete;
    bool retraitePublique = false; // a contribution goes to one of them
    bool fonctionnaire = false;    // by his professional status
    bool fondsCompensation = false;
    bool parti = false;
};

struct RegleMontant {
    enum Rubriques : Byte { Cotisations = 1, Autres = 2, Toutes = 3 };
    enum Condition : Byte { Aucune, Publique, Fonctionnaire, FondsCompensation, Depart };

    Rubriques rubriques;
    char ensemble; // the letter of a Declaration
    int bit;
    int colonne;
    // Where the sum goes: one of the two.
    Real F_TDU_PERIODE::*champ = nullptr;
    double TotauxPeriode::*total = nullptr;
    unsigned genres = 0xFFFF; // one bit for each GenreDADSU
    Condition condition = Aucune;
    // A field of the item that must have this value.
    Byte F_RUB::*detail = nullptr;
    int valeur = 0;
    double facteur = 1;
};

// An item with the rules that apply to it.
class RubriqueDeclaree {
public:
    explicit RubriqueDeclaree(const F_RUB& rubrique);

    void add(MontantsPeriode& montants, const HistoriqueDePaie& paie, const Periode& jours,
             const SituationPeriode& situation) const;
    bool isCotisation() const;

    F_RUB rubrique;

private:
    struct Marque {
        const RegleMontant* regle;
        int sens;
    };
    std::vector<Marque> marques_;
};

// 0 no social-security base, 1 one, 2 that of the CSG.
int UGENUTIL_ModeBaseDAS(const F_RUB& rubrique);

} // namespace ravo
