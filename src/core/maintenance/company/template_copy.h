// Fills the open company's parameter files from a template: a plan, or another company.
#pragma once

#include <QString>

namespace ravo {

struct TDescripteurBase;

enum class ModeleChoisi { PlanStandard, PlanUtilisateur, AutreSociete, Aucun };

// Also the commands of the screens that ask for it.
enum class GenreCopie { PaieEtComptabilite = 150, PaieSeule = 200 };

struct CopieModele {
    ModeleChoisi choix = ModeleChoisi::PlanStandard;
    GenreCopie genre = GenreCopie::PaieSeule;
    bool sansSalarie = true;
    // When the accounting settings come into a company that has employees: the auxiliary account
    // that takes the place of the template's own. It is created if it does not exist.
    QString compte = {};
    QString intituleCompte = {};
};

// Opens a template, and checks its version, its state and the user's right to it. A refusal is
// reported.
[[nodiscard]] bool SOC_T_OuvreModele(TDescripteurBase& modele, const QString& path);

// One transaction, and no dialog.
[[nodiscard]] bool SOC_T_CopieModele(const TDescripteurBase& modele, const CopieModele& copie);

// The payslip models of the standard plan, which the copy leaves out: a new company starts with
// them.
[[nodiscard]] bool copyBulletinsModeles(const TDescripteurBase& plan);

} // namespace ravo
