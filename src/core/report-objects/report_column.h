// The rows of a report's selection, and the columns that it prints side by side.
#pragma once

#include "core/datamodel/records/F_SAL.h"
#include "core/forms/field_descriptor.h"
#include "core/payroll/employees/criteria.h"
#include "core/report-objects/period_pay.h"

#include <QStringList>

namespace ravo {

// An employee in one place. One who moved during the period has a row for each place.
struct LigneSelection {
    F_SAL salarie;        // with the place where he was paid
    Periode periode = {}; // of his column, when it is not that of the report
    QString libellePeriode = {};
    int rang = 0;                 // free for the report: an index into data of its own
    QByteArray valeursDeTri = {}; // those of a report-generator selection
    RecordNumber entite = 0;      // when the rows are posts or skills: their record
    QStringList codes = {};       // one for each level, filled in after AvantTri
};

// Puts the rows in the order that the selection's last criterion gives: a place that was added to
// them stands beside another of the same employee, among people of a place of his own.
void sortByOrder(std::vector<LigneSelection>& lignes, const Critere& order);

enum class GenreColonne { Salarie = 0, Total = 254, Groupe = 255 };

struct Colonne {
    GenreColonne genre = GenreColonne::Salarie;
    // For a group or the total: one of their rows, whose matricule and name are its code and label.
    LigneSelection ligne;
    GroupeTotal groupe = {}; // whose totals it prints, unless it is an employee
    int niveau = 0;          // of that group, from 1
    Periode periode = {};

    // Read when first asked for, through the report.
    std::optional<RubriquesPayees> rubriques = {};
    std::optional<CumulsPayes> cumuls = {};

    bool isSalarie() const { return genre == GenreColonne::Salarie; }
};

// An amount of the current line in one column.
struct CelluleEdition {
    Colonne& colonne;
    int type;                                // a TypeValeur
    int numero = 0;                          // of the field within its group
    const DescripteurChamp* champ = nullptr; // null when no field is being printed
};

} // namespace ravo
