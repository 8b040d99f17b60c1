// The lines of the exchange file (docs/exchange.md). data/exchange/ECHANGE.txt has the fields of
// each: those of records, as "F_ETA.ET_Code", and values that the code gives by name.
#pragma once

#include "core/database/generated.h"
#include "core/platform/staged_file.h"

#include <map>
#include <vector>

namespace ravo {

class LignesEchange {
public:
    using Valeurs = std::initializer_list<std::pair<const char*, QString>>;

    explicit LignesEchange(const QString& chemin);

    // With the records that the fields of the line name.
    template <DictionaryRecord... R>
    void write(const char* ligne, Valeurs valeurs = {}, const R&... fiches)
    {
        writeLigne(ligne, valeurs, {Fiche(fiches)...});
    }

    // Why the description of the lines cannot be used; empty when it can.
    const QString& erreur() const { return erreur_; }
    [[nodiscard]] bool publie() { return erreur_.isEmpty() && fichier_.publish(); }
    QString echec() const { return erreur_.isEmpty() ? fichier_.failure() : erreur_; }

private:
    struct Fiche {
        template <DictionaryRecord R>
        explicit Fiche(const R& record)
            : table(R::table()),
              octets(reinterpret_cast<Byte*>(const_cast<R*>(&record)), sizeof record) // only read
        {
        }

        const TableDescription& table;
        std::span<Byte> octets;
    };

    void writeLigne(const char* ligne, Valeurs valeurs, const std::vector<Fiche>& fiches);
    QString valeur(const QString& champ, Valeurs valeurs, const std::vector<Fiche>& fiches);

    std::map<QString, QStringList> champs_; // by line
    std::map<QString, std::optional<FieldDescription>> descriptions_;
    StagedFile fichier_;
    QString erreur_;
};

// The form of the values: "2026-06-15", and "1234.5" with no useless zero. No date is an empty
// text.
QString Exter_DateTexte(DayNumber jour);
QString Exter_FormateNombre(double valeur, int decimales);
QString nombreOuVide(int nombre);
// What says that an optional part of a line is there.
QString Exter_Marque(bool presente);
// The two parts of a SIRET.
QString sirenDe(const QString& siret);
QString nicDe(const QString& siret);

} // namespace ravo
