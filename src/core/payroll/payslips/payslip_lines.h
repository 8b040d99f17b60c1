// The lines of a payslip: item by item, or grouped as the official model wants them.
#pragma once

#include "core/payroll/payslips/payslip_content.h"

#include <map>
#include <optional>

namespace ravo {

class DonneesDePaie;
class LigneBulletin;
struct F_RENSSAL;
struct F_RUB;

std::vector<LigneImprimee> lignesDetaillees(SalarieEnPaie& salarie);
std::vector<LigneImprimee> lignesOfficielles(SalarieEnPaie& salarie);

// The memo codes that place an item on the official payslip, with the text of their line.
struct PlaceOfficielle {
    QString code;
    QString groupe; // "Santé", "Retraite" or nothing
    QString libelle;
};
std::vector<PlaceOfficielle> placesOfficielles();

// --- What both are made of

// In the order of a payslip: what the amount of another item holds comes by its number, wherever it
// is calculated.
std::vector<const F_RUB*> rubriquesDansLOrdre(DonneesDePaie& donnees);

LigneImprimee ligneDeRubrique(const F_RUB& rubrique, const LigneBulletin& ligne);
bool isPrinted(const F_RUB& rubrique, const LigneImprimee& ligne);

// The texts that the calculation has given to items.
std::map<int, QStringList> commentairesCalcules(SalarieEnPaie& salarie);

// The dates of leave and absences, which the amounts alone do not give.
struct DatesDuBulletin {
    QStringList conges;
    QStringList autres;
    std::vector<int> rubriques; // that pay or withhold each of the others, 0 without any

    // Takes out the others of that item.
    QStringList prendCellesDe(int rubrique);
};
DatesDuBulletin datesDuBulletin(SalarieEnPaie& salarie);

// "218 jours par an", of whoever is paid by days a year: his payslip tells of no hours. Nothing of
// others.
std::optional<QString> forfaitEnJours(const F_RENSSAL& fiche);
// Neither has a representative any: his monthly pay by 151,67 would be no price of an hour.
bool aDesHeures(const F_RENSSAL& fiche);

void addTexte(std::vector<LigneImprimee>& lignes, LigneImprimee::Genre genre, const QString& texte);
// The comments of his model and his own, after `notes`, under their title.
void addNotes(std::vector<LigneImprimee>& lignes, const SalarieEnPaie& salarie, QStringList notes);

} // namespace ravo
