// The kinds of records that an import writes into their files: the codes, the parameters and the HR
// records. Those of employees, payslips and events have classes of their own.
#pragma once

#include "core/database/generated.h"
#include "features/import/rules/lookups.h"

#include <map>

namespace ravo {

// A record that a line has filled, about to be written.
class EcrituresLues;

struct FicheLue {
    FileOwner& owner;
    RecordBytes fiche;
    RecordBytes stockee; // as it was; empty for a new one
    QString iban;        // typed whole, when the line has one
    QString texte;       // of its last field that is in no record
    std::function<void(int erreur)> avertit;
    // Whether this import wrote the record that the file is on.
    std::function<bool(const RecordFile&)> ecriteIci;
    // The shares that it gave, by what they break down.
    std::map<QString, double>& ventilations;
    EcrituresLues& ecritures;
    // Whether what exists already may be replaced.
    std::function<bool(const QString& designation)> remplace;

    bool nouvelle() const { return stockee.empty(); }
    template <typename R>
    R& lue() const
    {
        return *reinterpret_cast<R*>(fiche.data());
    }
    template <typename R>
    const R& avant() const
    {
        return *reinterpret_cast<const R*>(stockee.data());
    }
};

// A key being read, and the fields read before it.
struct CleLue {
    FileOwner& owner;
    const TableDescription& table;
    RecordBytes fiche;
    std::function<RecordBytes(const TableDescription&)> lue; // the line's record of that table
};

struct NatureFiche {
    int numero;
    const TableDescription* table;
    int index = 1;
    std::vector<ValeurFixe> valeurs = {}; // what the kind itself says of its record
    FormeDeCode forme = {};               // of the last field of its key
    int cles = 0;                         // the fields that tell two records apart; 0: the index
    // Completes the key, before the record is searched.
    std::function<void(RecordBytes fiche)> prepareCle = {};
    // Completes it from the record that this one hangs on, which the line names; leaves the file of
    // `parent` on that one. Answers an error, or 0.
    std::function<int(const CleLue&)> rattache = {};
    const TableDescription* parent = nullptr;
    // Gives a new record its defaults.
    std::function<void(RecordBytes fiche)> prepare = {};
    // Answers an error that refuses the record, or 0.
    std::function<int(FicheLue&)> verifie = {};
    // Writes what goes with it, once it is written itself. False when a write fails.
    std::function<bool(FicheLue&)> complete = {};
    bool toujoursNouvelle = false;
    bool unique = false;      // the file has one record, whatever its key
    bool sansFichier = false; // `complete` writes it all
    bool suite = false;       // its lines follow those of another kind, so no workbook has them
};

// Null for a number that is not one of them.
const NatureFiche* natureFiche(int numero);
const std::vector<NatureFiche>& naturesFiches();

// The kind whose key has that check; 0 when the check is no key.
int INTEG_NatureDeCheck(int controle);

} // namespace ravo
