// The preparation of the declaration to a supplementary pension fund (CRC): the pay on which each
// employee contributed to it, in each establishment. The fund's earlier lines are replaced in one
// transaction, or not at all.
#pragma once

#include "features/das/rules/das_preparation.h"

namespace ravo {

struct F_CRC;

struct DemandeCRC {
    int anneesAvant = 0;                  // as for periodeDeclaree()
    PartieDAS partie = PartieDAS::Toutes; // there are no fees
    int caisse = 0;
    Periode periode = {}; // 0 stands for the start or the end of the year
    QString codeInstitution = {};
    QString institution = {};
    QString contrat = {};
    std::function<bool(const F_SAL&, int total)> avance = {};
    std::function<void(const QString& qui)> sansMontant =
        {}; // in the fund, with nothing to declare
    // The declared days reach the open month, and his payslip of that month isn't calculated.
    std::function<void(const QString& qui)> nonCalcule = {};
};

BilanDAS CRC_X_LancePreparation(const DemandeCRC& demande);

// The employees whose payslips would now give the fund other amounts than were prepared.
std::optional<QStringList> CRC_X_PaiesChangees(int caisse);

// How many payroll years ago is the one that the line declares, and its days.
int anneesDepuis(const F_CRC& ligne);
Periode anneeDeclaree(const F_CRC& ligne);

// Computes the amounts of a line again, for its own fund, establishment and dates; `autres` are the
// stays of his other lines there. False when the payslips could not be read, and the line is then
// as it was.
bool CRC_X_RecalculeSalarie(F_CRC& ligne, std::span<const Periode> autres = {});

// Deletes the employees' lines of a fund, all or none.
bool CRC_X_SupprimeLignes(int caisse);

constexpr int montantsCRC = 9;
struct MontantCRC {
    double valeur = 0;
    QString code;
};
std::array<MontantCRC, montantsCRC> montantsDe(const F_CRC& ligne);

} // namespace ravo
