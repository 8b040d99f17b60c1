// What the exchange says of an employee beside his identity: named values, taken from his personnel
// record as it is, or as a history record gives it back.
#pragma once

#include "core/datamodel/records/F_COL.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/tables/table_types.h"

#include <map>
#include <span>
#include <vector>

namespace ravo {

// The company's code tables, each entry read once.
class CodesEchange {
public:
    // Blank when there is none.
    const F_TAB& entree(int type, const QString& code);
    // The two letters of a country, by its code or its name.
    QString pays(const QString& pays);
    QString convention(const ShortString<10>& code);

private:
    std::map<std::pair<int, QString>, F_TAB> entrees_;
    std::map<QString, QString> conventions_;
    std::map<QString, QString> paysParNom_;
};

// The two figures that a choice starts with in its list.
QString Exter_CodeTable(int table, int valeur);
// An empty value is written as such.
QString Exter_ValeurOuVide(QString valeur);

struct SituationSalarie {
    const F_RENSSAL& fiche;
    CodesEchange& codes;
    // The rate of his establishment for work accidents; null when he has no valid one.
    const TTarifAT* tarif = nullptr;
    double horaireCollectif = 0;
    double horaireSalarie = 0; // the hours of a part-time employee
    double contractuel = 0;
    double congesRestants = 0;
    QString adhesionConges;
};

struct InformationSalarie {
    int element = 0;     // its rank among the employee's informations; 0 when it is none of them
    int historique = -1; // the kind of history that keeps it
    const char* nom = "";
    QString (*valeur)(const SituationSalarie&) = nullptr;
};

// In the order of their ranks.
std::span<const InformationSalarie> Exter_Informations();
// In the order in which a history record is compared.
std::vector<const InformationSalarie*> informationsDeLHistorique(int type);

// "01" to "91"; empty for an unknown one.
QString codeSituationFamiliale(int situation);

} // namespace ravo
