// Groups of constants: named sets of cumuls, which payslip models and questions refer to.
#pragma once

#include <QString>

namespace ravo {

class EnsembleMarques;

// The sets hold F_GROUPE record numbers.
struct ChoixGroupe {
    QString depart = {}; // the codes before it are not listed
    const EnsembleMarques* exclus = nullptr;
    EnsembleMarques* selection = nullptr; // to choose several; with none ticked, the current one
};

// Modal. The list opens on `code`, which becomes the chosen one; false when the user chose none.
bool ChoisitElementParametre(QString& code, const ChoixGroupe& choix = {});

// Creates a group, modally; `code` is proposed, and becomes the one that was written, if any was.
void GRP_G_GereGroupe(QString& code);

void GRP_L_GereGroupes();

constexpr int ecranEditionGroupes = 1352;
// The cumuls of each group of constants; of one group when its code is given.
void ImprimeCumulsGroupes(const QString& groupe = {}, bool exporte = false);

void registerConstantGroups();

} // namespace ravo
