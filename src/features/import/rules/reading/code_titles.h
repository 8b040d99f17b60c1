// The codes in an employee's record, his payslip values and his absences, by the check of their
// column, and the titles that a list may have in their place.
#pragma once

#include "core/datamodel/tables/table_types.h"
#include "core/forms/field_descriptor.h"
#include "features/import/rules/reading/workbook.h"
#include "features/import/rules/report.h"

#include <QSet>

#include <map>
#include <optional>
#include <vector>

namespace ravo {

struct Recherche;

namespace ControleDeFiche {
constexpr int Nature = 66;
constexpr int Convention = 68;
constexpr int Etablissement = 70;
constexpr int Modele = 71;
constexpr int Planning = 73;
constexpr int NouveauMatricule = 52;
constexpr int Badge = 173;
constexpr int BadgeDePointage = 28;
} // namespace ControleDeFiche

// Whether it has the number of an employee who is on file: whose line it is, or whom it names.
bool isMatricule(const DescripteurChamp& champ);

namespace ControleDePaie {
constexpr int Nature = 166;
constexpr int Motif = 172;
constexpr int TypeDElement = 1225;
constexpr int Element = 1226;

constexpr int choixCumul = 12; // among the wordings of the types
} // namespace ControleDePaie

// Whether a row says nothing without what this column names.
bool estIndispensable(const DescripteurChamp& champ);

struct CodeDeFiche {
    int controle;
    int type; // of the units, or of the tables
    int erreur;
};

inline constexpr CodeDeFiche unitesDesFiches[] = {{60, 0, ErreurImportation::Departement},
                                                  {61, 1, ErreurImportation::Service},
                                                  {62, 2, ErreurImportation::UniteInconnue},
                                                  {63, 3, ErreurImportation::Categorie}};
inline constexpr CodeDeFiche tablesDesFiches[] = {
    {65, TypeTable::MotifDepart, ErreurImportation::MotifDepart},
    {64, TypeTable::MotifAbsence, ErreurImportation::MotifAbsence},
    {ControleDeFiche::Nature, TypeTable::NatureContrat, ErreurImportation::NatureContrat},
    {67, TypeTable::TypeEntree, 147},
    {69, TypeTable::Pays, 251},
    {74, TypeTable::FonctionEntreprise, 197},
    {75, TypeTable::FonctionIrcantec, 198},
    {92, TypeTable::ConditionTravailIrcantec, 199},
    {98, TypeTable::EmploiInsee, 246},
    {185, TypeTable::RegimeChomage, 276},
    {1273, TypeTable::PeriodeTravailBTP, ErreurImportation::CodeGRH},
    {1274, TypeTable::QualificationBTP, ErreurImportation::CodeGRH},
    {1323, TypeTable::MotifPeriode, ErreurImportation::CodeGRH},
    {1346, TypeTable::StatutProfessionnel, ErreurImportation::CodeGRH}};

// What to say of a row that has his number and the name of somebody else.
QString autreNomDuSalarie(const QString& matricule, const QString& nom);

class IntitulesDesCodes {
public:
    // Nothing when the cell has no such code, or is one as it stands.
    std::optional<CodeNomme> codeDe(const DescripteurChamp& champ, const QString& cellule);

private:
    struct Intitule {
        QString code;
        QStringList noms;
    };
    std::vector<Intitule> intitulesDe(const DescripteurChamp& champ) const;
    std::vector<Intitule> intitulesDesElements() const;
    static std::vector<Intitule> intitulesDe(const Recherche& nommee);

    struct Liste {
        std::vector<Intitule> intitules;
        QSet<QString> codes; // as they are compared
    };
    // An item and the variable of the month that it pays often share their title: the type of
    // element comes first in the row, and tells which of them is meant.
    bool cumul_ = false;
    using CleDeListe = std::pair<int, bool>; // the check, and whether it names a cumul
    std::map<CleDeListe, Liste> listes_;
    std::map<std::pair<CleDeListe, QString>, std::optional<CodeNomme>> connus_;
};

} // namespace ravo
