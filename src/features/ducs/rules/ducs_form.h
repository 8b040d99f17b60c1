// The printed form of a declaration, as texts: its lines with their sub-totals, cut into pages.
#pragma once

#include "features/ducs/rules/ducs_output.h"

#include <QString>

namespace ravo {

// "1 234,56", and "-1 234,56" for an amount that is deducted.
QString montantDuFormulaire(double montant);

// What the fund calls its declaration.
QString titreDuFormulaire(const DeclarationDUCS& declaration);
// "Hommes 3, Femmes 2, Total 5": the head counts that the fund asks for.
QString effectifsDuFormulaire(const DeclarationDUCS& declaration);

struct LigneFormulaire {
    QString code;
    QString libelle;
    QString taux;
    QString assures;
    QString base;
    QString montant;
    bool sousTotal = false;
};

struct PageFormulaire {
    const DeclarationDUCS* declaration;
    int numero = 1;
    int total = 1; // of the declaration
    std::vector<LigneFormulaire> lignes;

    bool derniere() const { return numero == total; }
};

constexpr int lignesParPage = 22;

std::vector<LigneFormulaire> lignesDuFormulaire(const DeclarationDUCS& declaration);
// At least one page for each; they point into `declarations`.
std::vector<PageFormulaire> pagesDuFormulaire(const std::vector<DeclarationDUCS>& declarations);

// The line that the fund's machines read, with the amount to pay.
QString ligneOptique(const DeclarationDUCS& declaration);

} // namespace ravo
