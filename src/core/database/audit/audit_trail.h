// The audit trail: one row for each change of an employee's data and for each notable event, in the
// SQLite table "vrdsm" of the product folder. A change that is rolled back leaves no row.
#pragma once

#include "core/database/generated.h"

#include <QString>

namespace ravo {

// Whether "/SUIVIMODIF" or "/SUIVIPDX" asks for the trail. It counts for the administrator; any
// other user has a flag in his record.
bool SUIVI_Demande();

QString nomFichierSuivi();

// Creates the table when it is missing. False when it cannot be opened.
[[nodiscard]] bool SUIVI_OuvreSuivi();
void SUIVI_FermeSuivi();
bool SUIVI_Actif();
void SUIVI_FixeSociete(const QString& code);

// The changes to follow in detail; none at first.
enum ClasseSuivi { SuiviFichePersonnel = 1, SuiviCumuls = 2, SuiviBulletin = 4 };
constexpr int toutesClassesSuivi = SuiviFichePersonnel | SuiviCumuls | SuiviBulletin;
bool SUIVI_Suit(ClasseSuivi classe);
// Also records events 31 and 33 to 36.
void SUIVI_FixeMasque(int evenement, int masque);

struct EvenementSuivi {
    enum Code {
        Valeur = 0,
        SalarieCree = 1,
        ChampModifie = 2,
        SalarieSupprime = 3,
        LigneActiveAjoutee = 4,
        LigneAjoutee = 7,
        LigneRetiree = 9,
        Acompte = 37,
    };

    int code = Valeur;
    int mode = 0; // of a code with no nature of its own: 0 employee, 1 payslip, 2 cumuls
    QString cle;  // the employee's code
    QString element;
    QString libelle; // of a code with no wording of its own
    QString ancienne;
    QString nouvelle;
};
void SUIVI_Evenement(const EvenementSuivi& evenement);

// A byte of the record whose values, from 0, are the entries of a label.
struct ChampAChoix {
    std::size_t offset; // in the buffer
    int label;
};

// Records one event for each field that differs between two record buffers, under its title or
// else its name.
void SUIVI_CompareFiches(const TableNotes& notes, const QString& cle,
                         std::span<const std::uint8_t> ancienne,
                         std::span<const std::uint8_t> nouvelle,
                         std::span<const ChampAChoix> choix = {});

// Entry `rank`, from 1, of a label that lists several between ";".
QString SUIVI_Libelle(int label, int rank);
QString SUIVI_TexteReel(double value);
// One field of a record buffer.
QString SUIVI_TexteChamp(const FieldDescription& field, std::span<const std::uint8_t> record);

} // namespace ravo
