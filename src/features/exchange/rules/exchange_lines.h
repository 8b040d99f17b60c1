// The lines of the exchange file (docs/exchange.md): each is a block of data/exchange/ECHANGE.txt,
// its name and then its fields, which are values known by a zone and a number.
#pragma once

#include "core/forms/named_values.h"
#include "core/platform/staged_file.h"

#include <map>

namespace ravo {

class LignesEchange {
public:
    using Valeur = std::pair<int, int>; // a zone and a field number

    explicit LignesEchange(const QString& chemin);

    // The records that the fields name, as "F_ETA.ET_Code".
    NamedValues noms;

    void fixe(int zone, int numero, const QString& valeur) { valeurs_[{zone, numero}] = valeur; }
    void ecrit(int bloc);
    // Why the description of the blocks cannot be read; empty when it can.
    const QString& erreur() const { return erreur_; }
    [[nodiscard]] bool publie() { return erreur_.isEmpty() && fichier_.publish(); }
    QString echec() const { return erreur_.isEmpty() ? fichier_.failure() : erreur_; }

private:
    struct Bloc {
        QString nom;
        QStringList champs;
    };

    QString valeur(const QString& champ) const;

    std::map<int, Bloc> blocs_;
    std::map<Valeur, QString> valeurs_;
    StagedFile fichier_;
    QString erreur_;
};

// The form of the values: "2026-06-15", and "1234.5" with no useless zero. No date is an empty
// text.
QString Exter_DateTexte(DayNumber jour);
QString Exter_FormateNombre(double valeur, int decimales);
// Of any field.
QString texteEchange(const ValueRef& valeur);

} // namespace ravo
