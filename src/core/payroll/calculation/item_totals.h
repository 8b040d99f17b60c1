// What an item adds to or subtracts from: the payroll's cumuls, and the amounts that are declared.
#pragma once

#include <QStringList>

#include <vector>

namespace ravo {

struct F_DAS0;
struct F_RUB;

// The pairs of sets that the declarations read. The letter is that of their texts (items.txt).
enum class Declaration : char {
    Das = 'A',
    Das2 = 'B',
    Dadsu = 'D',
    DadsuTemps = 'G',
    Divers = 'V',
    Divers2 = 'W',
    Prevoyance = 'P',
};

// +1 when the item adds to that amount, -1 when it subtracts, 0 for neither or both.
int sensDeclare(const F_RUB& rubrique, Declaration declaration, int bit);
void setSensDeclare(F_RUB& rubrique, Declaration declaration, int bit, int sens);
// The same for a cumul in the pay that is declared before deductions, which the company defines.
int sensNonDeduit(const F_DAS0& parametres, int cumul);

// One row of a grid of totals.
struct TotalRubrique {
    // The annual return keeps a contribution's four exclusive bases in two bits.
    enum class Regle {
        Simple,
        Cumul,
        TaxeSurSalaires,
        BaseBrute,
        BasePlafonnee,
        BaseCsg,
        BaseRisque,
        BaseCrds
    };

    QString code; // a cumul's constant, or the name of the declaration
    QString libelle;
    Regle regle = Regle::Simple;
    int numero = 0; // of the cumul, or of the bit
    Declaration declaration = Declaration::Das;
    bool base = false; // of contributions: two items that declare the same one count it twice

    bool disponible(const F_RUB& rubrique) const;
    // 0 when it is not available.
    int sens(const F_RUB& rubrique) const;
    void setSens(F_RUB& rubrique, int sens) const;
};

// The company's cumuls that an item can feed, and any other that this one does feed.
std::vector<TotalRubrique> cumulsDeLaRubrique(const F_RUB& rubrique);
std::vector<TotalRubrique> montantsDeclares(int type);

// Gives a new item what most others of its type and side have and it lacks: the amounts that are
// declared, and a contribution's ceiling. Answers their names.
QStringList completeCommeLesAutres(F_RUB& rubrique);

// Takes off a copy the bases that it would declare a second time beside its source. Answers their
// names.
QStringList retireLesBases(F_RUB& copie, const F_RUB& source);
// The bases that no other active item declares.
QStringList basesDeLaSeule(const F_RUB& rubrique);

// Whether the item gives a social-security base, and so has the options that go with one.
bool declareBasePlafonnee(const F_RUB& rubrique);

} // namespace ravo
