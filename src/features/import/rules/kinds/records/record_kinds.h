// The kinds of records that an import writes into their files: the codes, the parameters and the HR
// records. Those of employees, payslips and events have classes of their own.
#pragma once

#include "core/database/generated.h"
#include "features/import/rules/kinds/records/lookups.h"

#include <map>

namespace ravo {

class EcrituresLues;
class VentilationsLues;
struct TParamImportation;

// What a record had before its line, and the lines that follow it in the file define anew. It comes
// back when there are none, or when one of them is refused.
struct DetailRemplace {
    std::function<bool(int numeroDeFichier, RecordBytes)> estALui;
    std::function<bool(bool refusee)> remets; // false when a write fails
};

// A record as a line fills it. The second block has a 1 for each byte that the line gave.
struct LigneDeFiche {
    std::vector<Byte> octets;
    std::vector<Byte> donnes;

    RecordBytes fiche() { return octets; }
    void putInto(RecordBytes autre) const
    {
        for (std::size_t i = 0; i < autre.size(); ++i) {
            if (donnes[i] != 0)
                autre[i] = octets[i];
        }
    }
};

// A record that a line has filled, about to be written.
struct FicheLue {
    FileOwner& owner;
    int rang; // of its line in the file
    RecordBytes fiche;
    RecordBytes donnes;                       // LigneDeFiche::donnes
    RecordBytes stockee;                      // as it was; empty for a new one
    QString iban;                             // typed whole, when the line has one
    std::function<QString(int numero)> texte; // of its field 105.<numero>, which is in no record
    std::function<void(int erreur)> avertit;
    std::function<void(const QString& texte)> previent; // the same, in its own words
    // What the line gives of another file.
    std::function<LigneDeFiche&(const TableDescription&)> autre;
    // Whether this import wrote the record that the file is on.
    std::function<bool(const RecordFile&)> ecriteIci;
    // For one that a check writes by itself.
    std::function<void(const RecordFile&)> noteEcrite;
    std::function<void(const DetailRemplace&)> remplaceDetail;
    // A payslip model has that item from now on, or counts it otherwise.
    std::function<void(int modele, int rubrique, bool ajoutee)> changeModele;
    // Plannings have other weeks. Those that are paid are named when they change too.
    std::function<void(const QString& modelePaye)> changeSemaines;
    VentilationsLues& ventilations;
    EcrituresLues& ecritures;
    const TParamImportation& options;
    // What the kind writes by itself was there already.
    bool existait = false;
    // Whether what exists already may be replaced.
    std::function<bool(const QString& designation)> remplace;

    bool nouvelle() const { return stockee.empty(); }
    // Whether the record that the file is on, to which this one belongs, may be changed.
    bool canChange(const RecordFile& file, const QString& intitule) const
    {
        return ecriteIci(file) ||
               remplace(QString::fromUtf8(file.table().title) + " : " + intitule.trimmed());
    }
    // Gives the fields that the line leaves out those of another record.
    template <typename R>
    void complete(R source) const
    {
        completeVides(fiche, R::table(), octetsDe(source), donnes);
    }
    // Gives all that the line leaves out what another record has.
    template <typename R>
    void resume(R source) const
    {
        const RecordBytes octets = octetsDe(source);
        for (std::size_t i = 0; i < octets.size(); ++i) {
            if (donnes[i] == 0)
                fiche[i] = octets[i];
        }
    }
    // Whether the line gives that field of its record.
    template <typename Field>
    bool donne(const Field& field) const
    {
        return donnes[reinterpret_cast<const Byte*>(&field) - fiche.data()] != 0;
    }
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

// Whether the user has the right to import into the list that holds such a record; `niveau` is that
// of the employee whom it hangs on. The second form is for a kind whose records are all of one
// list.
bool importAutorise(const NatureFiche& nature, RecordBytes fiche, int niveau);
bool importAutorise(const NatureFiche& nature);
// The same for a line on the pay or the time of an employee of that level, by the check of its key.
// True for any other check.
bool importDePaieAutorise(int cle, int niveau);

// Null for a number that is not one of them.
const NatureFiche* natureFiche(int numero);
const std::vector<NatureFiche>& naturesFiches();

// The kind whose key has that check; 0 when the check is no key.
int INTEG_NatureDeCheck(int controle);

} // namespace ravo
