#include "core/payroll/periods/unsettled_nets.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/employees/hidden_employees.h"
#include "core/payroll/payslips/closed_payslips.h"
#include "core/payroll/periods/payments_made.h"
#include "core/runtime/amounts.h"
#include "core/runtime/texts.h"

#include <set>

namespace ravo {

namespace {

struct Reglement {
    double paye = 0;
    double net = 0;
    bool present = false; // something is noted as paid, even when it adds up to nothing
    int mode = 0;
};

// A payslip that was given up after its payment has left that payment only.
Reglement reglementDuMois(DonneesDePaie& donnees, int salarie, const Periode& mois)
{
    std::map<std::pair<DayNumber, int>, Reglement> bulletins;
    const auto versements = donnees.file<F_VERSEMENT>();
    PrepareCleVersement(*versements, salarie, mois.debut, 0, PieceVersee::Net, 0);
    for (const F_VERSEMENT& versement : recordsOf(versements, 1, &F_VERSEMENT::SA_No_Salarie)) {
        if (versement.VE_DateBulletin > mois.fin)
            break;
        if (versement.VE_Acompte != PieceVersee::Net || versement.VE_Voie != Byte(Voie::Paiement))
            continue;
        Reglement& paye = bulletins[{versement.VE_DateBulletin, versement.VE_TypeDuBulletin}];
        paye.paye += versement.VE_Montant;
        paye.present = true;
    }

    Reglement total;
    const auto clos = donnees.file<F_HAFF>();
    PrepareCleHistoAffectation(*clos, salarie, mois.debut, 0);
    for (const F_HAFF& bulletin : recordsOf(clos, 1, &F_HAFF::SA_No_Salarie)) {
        if (bulletin.HA_Date > mois.fin)
            break;
        bulletins[{bulletin.HA_Date, bulletin.HA_TypeDuBulletin}].net =
            cumulDuBulletin(donnees, bulletin, Cumul::NetAPayer);
        total.mode = bulletin.HA_ModePaiement;
    }
    for (const Reglement& bulletin : std::views::values(bulletins)) {
        // The next payslips take back a net below nothing.
        if (!bulletin.present && bulletin.net <= 0)
            continue;
        total.paye += bulletin.paye;
        total.net += bulletin.net;
        total.present |= bulletin.present;
    }
    return total;
}

} // namespace

QStringList netsARegler(const Periode& mois, int fonction)
{
    const int decimals = parametresPaie().PP_NbDecimales_Montant;
    const NiveauxVisibles visibles(fonction);
    DonneesDePaie donnees;
    std::set<int> modesPayes;
    std::vector<std::pair<QString, Reglement>> ecarts;
    for (const F_SAL& salarie : records(donnees.file<F_SAL>(), 1)) {
        const Reglement reglement = reglementDuMois(donnees, salarie.SA_No_Salarie, mois);
        if (reglement.present)
            modesPayes.insert(reglement.mode);
        if (ArrondiDecimales(decimals, reglement.net - reglement.paye) == 0)
            continue;
        const QString nom = salarie.SA_Matricule.text().trimmed() + ' ' + salarie.SA_Nom;
        ecarts.emplace_back(visibles.contient(salarie.SA_Confidentialite)
                                ? programText(u"NETECA").arg(nom, formatAmount(reglement.paye),
                                                             formatAmount(reglement.net))
                                : nom,
                            reglement);
    }
    QStringList lignes;
    for (const auto& [ligne, reglement] : ecarts) {
        if (reglement.present || modesPayes.contains(reglement.mode))
            lignes << ligne;
    }
    return lignes;
}

} // namespace ravo
