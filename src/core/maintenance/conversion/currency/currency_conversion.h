// The change of a company's payroll currency. Everything stored as an amount of money is converted,
// and the payroll currency and its equivalence change places in the parameters. What is money is
// said by the flags of constants, cumuls, items, natures and indicators: a rate or an hour stays.
#pragma once

#include "core/datamodel/records/F_PAI.h"

#include <functional>

namespace ravo {

struct MonnaiesDeConversion {
    TMonnaie tenue;       // of the payroll until now
    TMonnaie equivalence; // that of the payroll afterwards
    Real taux;
    ShortString<3> cotation; // one of the two: the rate is a number of units of the other
    ShortString<15> centimeTenue;
    ShortString<15> centimeEquivalence;

    // Those of the open company. The program's own take the place of what it does not say.
    static MonnaiesDeConversion deLaSociete();

    // 1000 francs at 6.55957 are 152.45 euros. `genre` is a kind of decimals.
    double converti(double montant, int genre) const;
};

// Shown as it goes; false stops the conversion, which then leaves the company as it was.
struct AvancementConversion {
    static constexpr int Passes = 43;
    static constexpr int Etapes = 5;

    int passe = 0;
    int etapes = 0; // those that are done
    int faits = 0;  // records of the pass
    int total = 0;
};

struct ResultatConversion {
    enum Issue {
        Faite,
        FaiteSansCopie,    // which could not take its name
        MonnaiesInvalides, // the same one twice, or no rate
        SansMarques,       // not even the net pay is marked as money: see below
        DejaFaite,         // the copy is there
        SauvegardeImpossible,
        TexteTropLong, // an amount kept as text, which its field cannot hold once converted
        Interrompue,
        Echec,
    };

    Issue issue = Faite;
    QString detail = {}; // the path of the copy, the employee, or the pass that failed
};

// Where the copy made before a conversion lies, beside the company.
QString cheminSauvegardeAvantConversion();

// One transaction, on a company that nobody else is using. The copy takes its name when it ends
// well: it marks the company, which is not converted again while the copy is there.
ResultatConversion
convertMonnaie(const MonnaiesDeConversion& monnaies,
               const std::function<bool(const AvancementConversion&)>& avancement = {});

// What is money in the standard plan becomes so in the company's copy of it. Items first get the
// marks that go with their formula. Each is one transaction.
enum class ReprisePlan { Faite, PlanAbsent, Refusee };
ReprisePlan B_EURO_RecopieIndicateursConstantes();
ReprisePlan B_EURO_RecopieIndicateursRubriques();

} // namespace ravo
