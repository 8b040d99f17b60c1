// The screens of the DAS: its panel, the preparation, the prepared records and the file.
#pragma once

#include "features/das/rules/das_preparation.h"

namespace ravo {

// The numbers of the main menu's commands.
namespace CommandeDAS {
constexpr int Preparer = 160;
constexpr int Salaries = 178;
constexpr int Etablissements = 179;
constexpr int Panneau = 200;
} // namespace CommandeDAS

void LDAS_G_OuvrePanneau();
void DAS_X1_LancePreparation(PartieDAS partie);
void DAS_L_OuvreListe();
void DAS_L2_OuvreListe();
void DASHONO_L_OuvreListe();
void BDAS_G_Transfert(bool blocsCourts);
// The cumuls that it reads: 1 those of the hours, 2 of work accidents, 4 of what is not deducted.
void DASP_G_Lance(int mode);

// Holds the company and lets the user stop. He is told of a failure.
using AvanceDAS = std::function<bool(const F_SAL&, int total)>;
// Asks whether the prepared declaration of that year, which cannot be prepared again, may go.
bool acceptRemplacer(int annee);
BilanDAS prepareDeclaration(const std::function<BilanDAS(const AvanceDAS&)>& prepare);

// Blank for a mere remark.
inline QString libelleGravite(int gravite)
{
    return gravite == 0 ? QString() : QString("%1 sur 3").arg(gravite);
}

struct LigneCompteRenduDAS {
    QString qui;
    QString texte;
    QString gravite;
};
void showCompteRenduDAS(const QString& conclusion, std::vector<LigneCompteRenduDAS> lignes);
void printCompteRenduDAS(const QString& conclusion, const std::vector<LigneCompteRenduDAS>& lignes);

void registerDas();
void registerDasCumuls();

} // namespace ravo
