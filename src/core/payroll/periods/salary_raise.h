// Raising the monthly salary or the hourly rate of many employees, with no window.
#pragma once

#include "core/payroll/periods/pay_arrears.h"
#include "core/payroll/periods/staff_change.h"

namespace ravo {

// To whole units, hourly rates too.
enum class ArrondiAugmentation : Byte { Superieur = 0, Inferieur, AuPlusPres, Aucun };

enum class GenreSalaire { Mensuel = 0, Horaire = 1 };
// Nothing for an employee who is paid in another way.
std::optional<GenreSalaire> genreDeSalaire(const F_RENSSAL& fiche);

struct RegleAugmentation {
    struct Tranche {
        Operand montant = {}; // added when the rate is 0
        double minimum = 0;   // of the values that are raised
        double maximum = 0;   // 0: all above the minimum
    };

    Operand taux = {}; // a percentage
    ArrondiAugmentation arrondi = ArrondiAugmentation::Superieur;
    std::array<Tranche, 2> tranches = {}; // by GenreSalaire
    // From its date of effect, closed months are owed what they would have paid more: the open
    // payslip pays that.
    bool avecRappel = false;
};

struct Augmentation {
    enum Issue {
        Augmente,
        NonConcerne,
        Verrouille,
        Constante,
        TropGrand,
        Negatif,
        HorsBornes,
        Parti, // his salary stays, and closed months owe him `rappel`
        Echec
    };

    Issue issue = Augmente;
    double ancien = 0;
    double nouveau = 0;
    // What he had before a raise that he already got since his last closing.
    std::optional<double> avantLaPremiere = {};
    RappelDeSalaire rappel = {};
    bool rappelSaisi = false; // on the open payslip, if there is one with room for it

    // Amounts that were typed on his payslip as a whole percentage of his former salary, such as a
    // premium for seniority or for weekends: they stay as they are.
    struct Prime {
        QString intitule;
        double montant = 0;
        int part = 0; // in %
    };
    std::vector<Prime> primes = {};
};

class AugmentationDesSalaires : public ChangementDuPersonnel {
public:
    AugmentationDesSalaires(FileOwner& fichiers, const RegleAugmentation& regle,
                            const OptionsChangement& options);

    // The employee on whom the owner's F_SAL stands, if he has that kind of salary. His pay state
    // stays as it is, unless his payslip has arrears to pay.
    Augmentation augmente(GenreSalaire genre);

private:
    Augmentation raise(GenreSalaire genre);
    double raised(double value, const Operand& amount);
    double beforeThisMonth(GenreSalaire genre) const;
    bool saisitRappel(const RappelDeSalaire& rappel);
    std::vector<Augmentation::Prime> primesDuSalaire(double ancien, double nouveau);
    bool store(F_CUMSAL& cumul, double value, GenreSalaire genre);

    FileOwner& fichiers_;
    const RegleAugmentation regle_;
};

} // namespace ravo
