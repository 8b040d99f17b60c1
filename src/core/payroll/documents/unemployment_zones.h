// The amounts of the unemployment certificate, and the zones of the plan's items that feed them.
#pragma once

#include "core/payroll/documents/paid_items.h"
#include "core/payroll/documents/unemployment_certificate.h"

namespace ravo::Chomage {

using ZonesChomage = F_SALIV_A::T_FA_;

constexpr ZoneDeDocument salaireBrut{.element = 0, .cotisations = ZoneDeDocument::ValeurBase};
constexpr ZoneDeDocument precompte{.element = 1, .cotisations = ZoneDeDocument::Montant};
constexpr int premierElementDePrime = 13;

struct ZoneDuDernierMois {
    Real ZonesChomage::*zone;
    Declaration ensemble;
    int element;
};

constexpr int preavis = 3; // what comes before is the pay of the month
constexpr int indemniteDeConges = 4;
constexpr ZoneDuDernierMois dernierMois[] = {
    {&ZonesChomage::MontantAssedic, Declaration::Divers, 1},
    {&ZonesChomage::SalairesBruts, Declaration::Divers, 2},
    {&ZonesChomage::Indem_Preavis, Declaration::Divers, preavis},
    {&ZonesChomage::Indem_CongesPayes, Declaration::Divers, indemniteDeConges},
    {&ZonesChomage::Total_IndemRupture, Declaration::Divers, 5},
    {&ZonesChomage::Indem_LegalLicenciement, Declaration::Divers, 6},
    {&ZonesChomage::Indem_RuptureCNE, Declaration::Divers, 7},
    {&ZonesChomage::Indem_FinCDD, Declaration::Divers, 8},
    {&ZonesChomage::Indem_finMission, Declaration::Divers, 9},
    {&ZonesChomage::Indem_DepartRetraite, Declaration::Divers, 10},
    {&ZonesChomage::Indem_SpecialLic, Declaration::Divers, 11},
    {&ZonesChomage::Indem_JournalistePNav, Declaration::Divers, 12},
    {&ZonesChomage::IndSinistre, Declaration::Divers2, 24},
    {&ZonesChomage::IndSpecifLic, Declaration::Divers2, 25},
    {&ZonesChomage::IndApprenti, Declaration::Divers2, 26},
    {&ZonesChomage::AutresLegales, Declaration::Divers2, 27},
    {&ZonesChomage::IndConventionnelles, Declaration::Divers2, 28},
    {&ZonesChomage::IndTransactionnelles, Declaration::Divers2, 29},
    {&ZonesChomage::IndemniteSpecifDeRuptConv, Declaration::Divers2, 30},
};

double sommeDe(const ZoneDuDernierMois& zone, const PaieDesDocuments& paie,
               const std::vector<BulletinDeDocument>& bulletins);
// Of all the indemnities of the departure.
double totalDesIndemnites(const ZonesChomage& zones);
// By its rank among them, from 1.
QString libelleDeLIndemnite(int rank);

// Of a month that was typed, one of its dates may be missing.
inline DayNumber dayOf(const ZonesChomage::T_Sal_12mois_& line)
{
    return line.PeriodeFin != 0 ? line.PeriodeFin : line.PeriodeDebut;
}

} // namespace ravo::Chomage
