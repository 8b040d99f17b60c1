// Finding the record that a code of an import names, whatever its file.
#pragma once

#include "core/database/record_file.h"
#include "core/runtime/stored_types.h"

#include <QStringList>

#include <functional>
#include <optional>
#include <vector>

namespace ravo {

class FileOwner;
class ValueRef;

// A field of a record and the number that it must hold.
struct ValeurFixe {
    const char* champ;
    int valeur;
};

// Gives a code the form in which it is stored; an empty one does not fit.
using FormeDeCode = std::function<QString(const QString&)>;

FormeDeCode sousMasque(int masque); // one of the company's
FormeDeCode codeDeTable(int type);  // of F_TAB
FormeDeCode codeGRH(int type);      // of F_TABGRH
FormeDeCode codeDeSalarie();        // or "$" and the number that a database gave him
// Nobody has that code, but somebody has it with other zeros before it: spreadsheets drop them.
bool hasLostZeros(const QString& matricule);
FormeDeCode codeDeNature();
FormeDeCode codeDeTemps(int genre);     // of F_GHRTAB
FormeDeCode codeDAffectation(int rang); // one that its strict form refuses has "_" in it
FormeDeCode codeDeSection(int plan);
FormeDeCode codeDeCompetence(int table); // a TableCompetences
FormeDeCode codeDePoste(int genre);      // a GenrePoste
FormeDeCode codeDeStage();
FormeDeCode codeDeSession();
FormeDeCode codeDeBeneficiaire();
FormeDeCode codeEnCapitales();
FormeDeCode codeEnChiffres();
// Of F_TAB, by fund.
QString codeDeCaisse(int type, int caisse, const QString& code);

struct Recherche {
    const TableDescription* table;
    const char* cle;
    int index = 1;
    std::vector<ValeurFixe> fixes = {};
    FormeDeCode forme = {};
};

void putValeurs(RecordBytes fiche, const TableDescription& table,
                const std::vector<ValeurFixe>& valeurs);

template <DictionaryRecord R>
RecordBytes octetsDe(R& fiche)
{
    return {reinterpret_cast<Byte*>(&fiche), sizeof fiche};
}
template <DictionaryRecord R>
R& ficheDe(RecordBytes octets)
{
    return *reinterpret_cast<R*>(octets.data());
}

// The codes or numbers that a text lists: "59 81, 10003".
QStringList codesCites(const QString& texte);
// The same as numbers, "-" for none. Nothing when one of them isn't a number below `limite`.
std::optional<std::vector<int>> nombresCites(const QString& texte, int limite);
// Answers the error for a constant that holds no cumul.
int readCumul(const QString& constante, int& cumul);

// Gives the empty fields of a record those of another. `donnes` marks the bytes that a line gave,
// which stay even if they are 0.
void completeVides(RecordBytes fiche, const TableDescription& table, RecordBytes source,
                   RecordBytes donnes);

// Puts the code in its form. False when it does not fit, or when no record has it; the owner's file
// is on it otherwise.
bool findRecord(FileOwner& owner, const Recherche& recherche, const ValueRef& code);

} // namespace ravo
