// Where an item is used: models, payslips and the settings that name it. What writes is meant for
// the caller's transaction, and answers false at the first refusal. Null `bases` are those of the
// open company.
#pragma once

#include <QStringList>

#include <set>

namespace ravo {

struct F_RUB;
struct TDescripteurBase;

// The codes of the payslip models that hold it.
std::set<int> modelesDeLaRubrique(const F_RUB& rubrique, const TDescripteurBase* bases = nullptr);
// Whether that model holds it or has room for it.
bool modeleAccepteRubrique(int modele, const F_RUB& rubrique);

// Makes `modeles` the only ones that hold it, and carries each change to the model's employees.
[[nodiscard]] bool placeRubriqueDansModeles(const F_RUB& rubrique, const std::set<int>& modeles,
                                            bool aRecalculer);
// The employees of these models who have a value of their own on one of these items, with the item:
// taking it out of the model takes it off their payslips, and the value with it.
QStringList valeursSaisies(const std::set<int>& modeles, const std::set<int>& rubriques);
// Clears what a deactivated item gives the open payslips, and has them calculated again. The lines
// stay, with what was typed on them, for the day it is activated again.
[[nodiscard]] bool clearMonthAmounts(const F_RUB& rubrique);
// The same in another company. Answers what went wrong, for whom.
[[nodiscard]] QString clearMonthAmounts(const F_RUB& rubrique, const TDescripteurBase* bases);

// Gives a contribution the place of another in the models and on the open payslips, with what was
// typed there. Who is not to have the former one doesn't get the new one either.
[[nodiscard]] bool prendLaPlace(const F_RUB& nouvelle, const F_RUB& ancienne);

// The codes of the items that have an element naming that constant.
std::set<int> rubriquesQuiCitent(const QString& constante);

// False, once the user is told which use forbids it, when the item may not be deleted.
bool RUB_VerifieSuppression(const F_RUB& rubrique);

// Whether a closed payslip has it, or amounts that were brought from another program do.
bool estDansUnBulletinClos(const F_RUB& rubrique, const TDescripteurBase* bases = nullptr);

// The constants that add up that item and not the other, and adding the other to them. Those that
// add up the bases of a contribution are only for one that takes its place: both have the same.
QStringList sommesSans(int rubrique, int source, bool remplace);
[[nodiscard]] bool joinsSommes(int rubrique, int source, bool remplace);

// Moves a contribution from the entry lines of its former fund to those of its new one.
[[nodiscard]] bool suitSaCaisse(const F_RUB& cotisation, int ancienneCaisse,
                                const TDescripteurBase* bases = nullptr);
// Closed months owe a contribution to the fund, and under the code, that it now has: what was
// declared of them is compared with their payslips again.
[[nodiscard]] bool revoitSesDeclarations(const F_RUB& cotisation, const F_RUB& ancienne,
                                         const TDescripteurBase* bases = nullptr);
// Books a new contribution in the lines of the models that take all the others of its fund.
[[nodiscard]] bool comptabiliseCotisation(const F_RUB& cotisation,
                                          const TDescripteurBase* bases = nullptr);
[[nodiscard]] bool VAN_CopieVentilationsRubrique(int rubrique, int source);

// Takes the memo code of the advances, the loans or another unique item off a new one when another
// one of the base has it, which would lose its part. Answers whether it did.
bool laisseSonCodeMemo(F_RUB& nouvelle, const TDescripteurBase* bases = nullptr);

// Whether no other item of its type has its order number.
bool numeroOrdreLibre(const F_RUB& rubrique, const TDescripteurBase* bases = nullptr);
// The order number that puts an item after the one that has `precedent`.
int numeroOrdreApres(int type, int precedent, const TDescripteurBase* bases = nullptr);

} // namespace ravo
