// An employee's closed payslips as the history screens show them, and their correction.
#pragma once

#include "core/datamodel/records/F_HAFF.h"
#include "core/payroll/calculation/cumul_check.h"
#include "core/payroll/constants/formulas.h"
#include "core/payroll/constants/period_totals.h"

#include <array>
#include <map>
#include <span>

namespace ravo {

struct LigneCloturee {
    enum Genre { BrutOuNet, Cotisation, Cumul };

    Genre genre = Cumul;
    RecordNumber record = 0;
    int code = 0;
    QString libelle = {};
    bool retenue = false;
    // From Element::Nombre to Element::MontantPatronal; a cumul's value is its MontantSalarial.
    std::array<double, 6> valeurs{};
};

// In the order of their calculation; `toutes` with those that only hold rates or ceilings.
std::vector<LigneCloturee> lignesDuBulletin(DonneesDePaie& donnees, const F_HAFF& bulletin,
                                            bool toutes = false);
std::vector<LigneCloturee> cumulsDuBulletin(DonneesDePaie& donnees, const F_HAFF& bulletin);
double cumulDuBulletin(DonneesDePaie& donnees, const F_HAFF& bulletin, int cumul);

// What lines of one payslip give to a cumul; none when none of them feeds it.
std::optional<double> cumulDesLignes(DonneesDePaie& donnees, std::span<const LigneCloturee> lignes,
                                     int cumul);

// The cumuls of that payslip that the line feeds, as they become when it has these values, except
// those that are then the sum of its lines already: a slip that is put right. Empty when it changes
// none.
std::vector<LigneCloturee> cumulsCorriges(DonneesDePaie& donnees, const F_HAFF& bulletin,
                                          const LigneCloturee& avant, const LigneCloturee& apres);

// After the values of an item or a cumul on a closed payslip have changed by so much: the totals in
// which it counts follow. Others may have been typed, or come from purged months. False when the
// open payslip has no room for the line.
using EcartsDeLigne = std::map<Element, double>;
[[nodiscard]] bool carryEcarts(Class_BulletinSalarie& bulletin, const F_RUB& rubrique,
                               const EcartsDeLigne& ecarts, const TotauxDuJour& totaux);
[[nodiscard]] bool carryEcart(Class_CumulSalarie& cumuls, int numero, double ecart,
                              const TotauxDuJour& totaux);

// Stores the lines' values, and the employee's totals with them, all or nothing. Answers why not.
std::optional<QString> corrigeHistorique(SalarieEnPaie& salarie,
                                         const std::vector<LigneCloturee>& lignes);

// Takes a line off a payslip that another program has made, with what it gave to the totals.
[[nodiscard]] bool retireLigneReprise(DonneesDePaie& donnees, const F_RENSSAL& fiche,
                                      Class_BulletinSalarie& bulletin, Class_CumulSalarie& cumuls,
                                      const LigneCloturee& ligne);
// The same of the whole payslip, in the caller's transaction.
[[nodiscard]] bool retireBulletin(SalarieEnPaie& salarie, const F_HAFF& bulletin);
// Deletes such a payslip, all or nothing. Answers why not.
std::optional<QString> supprimeBulletinRepris(SalarieEnPaie& salarie, const F_HAFF& bulletin);

// After a contribution has gone to another fund, with its closed months and its entries. Those that
// are booked stay in the accounts of the former one: the next transfer names them, as it does
// payslips that were corrected. Null is the open company.
[[nodiscard]] bool noteCaisseCorrigee(const F_RUB& cotisation, int ancienneCaisse,
                                      const TDescripteurBase* bases = nullptr);

// What goes with a contribution once it is written, whoever writes it: the lines that book it, and
// what closed months owe its fund. `ancienne` is null for a new one.
[[nodiscard]] bool accordeLaCotisation(const F_RUB& cotisation, const F_RUB* ancienne);

// The cumuls of his corrected payslips that are no longer the sum of the lines that feed them.
// Which of the two is right, only the user knows.
std::vector<EcartDeCumul> ecartsDesLignes(SalarieEnPaie& salarie);

} // namespace ravo
