// A list of the report generator: its columns, in "GA/<name>.TXT" and "GA/<name>.TGA". Letters and
// forms keep their fields in the same way.
#pragma once

#include "core/payroll/selection/field_dictionary.h"

#include <map>
#include <set>

namespace ravo {

// As the files of a template keep them.
namespace CadrageGA {
enum : int { Usuel = 0, Gauche, Centre, Droite }; // usually a number is at the right
} // namespace CadrageGA
namespace EcritureGA {
enum : int { Usuelle = 0, Capitales = 1, SansMilliers = 2 }; // of a text, and of an amount
} // namespace EcritureGA

struct ColonneGA {
    static constexpr int largeurMaximale = 120, decimalesMaximum = 5;

    int numero = 0; // by which the expressions of the others name it
    ShortString<50> titre;
    Byte largeur = 12;  // in characters
    Byte decimales = 2; // of an amount
    Byte total = 0;
    Byte filet = 1;
    Byte cadrage = CadrageGA::Usuel;
    Byte ecriture = EcritureGA::Usuelle;
    const F_CRT* champ = nullptr; // none: it is calculated
    OptionsGA options;
    ShortString<32> calcul;    // "#2-#1": see FORMCALC_Erreur
    ShortString<50> nomFusion; // of the merge field that it fills, in a merge list

    bool isNombre() const;
    bool isMontant() const;
};

// A new column on that field; none for a calculated one.
ColonneGA colonneSur(const F_CRT* champ);

// What a line of a list is, as the catalogue stores it. The kind of the report is 255 less it.
enum class LigneGA : Byte {
    Salarie = 0,
    Rubrique = 1,
    Constante = 2,
    Bulletin = 3,
    Changement = 6,
    Formation = 8,
    Evenement = 9,
};

struct ListeGA {
    static constexpr int colonnesMaximum = 500;
    static constexpr int largeurMaximum = 2999; // with a separator after each column
    static constexpr int largeurEcran = 255;    // the same, for a list screen

    int genre = 0;                    // a GenreDocumentGA, which the catalogue keeps too
    LigneGA ligne = LigneGA::Salarie; // kept in the catalogue, and not in the list's files
    int source = SourceGA::Salaries;
    int marge = 0;
    // Blank lines under the title and after each line, kept in the catalogue too.
    int lignesAvant = 0, lignesEntre = 0;
    bool sansTitres = false, totalEncadre = false;
    std::vector<ColonneGA> colonnes;

    const ColonneGA* colonne(int numero) const;
    int prochainNumero() const;
    bool hasTotals() const;
    int largeurTotale() const;
    bool nameSalarie() const;
    // The total of a group has a line for each item, constant or nature.
    bool totalParFiche() const
    {
        return ligne == LigneGA::Rubrique || ligne == LigneGA::Constante ||
               ligne == LigneGA::Evenement;
    }
};

// The fields of a document by number, from "GA/<name>.TGA", but for those that left the dictionary.
std::map<int, ColonneGA> definitionsGA(const QString& nom);
// Keeps the definitions `utilisees` by the document as it is stored, and adds these under numbers
// of their own, of which it answers the first. So the old document stays whole until its header
// names the new ones. Nothing when the file cannot be written.
std::optional<int> addDefinitionsGA(const QString& nom, const std::vector<int>& utilisees,
                                    const std::vector<ColonneGA>& colonnes);
// The 20 characters by which a header remembers when its definitions were saved.
QByteArray horodatageGA(const QString& nom);
// Whether a header begins with that tag, or with that of an earlier version: another date.
bool hasMarkGA(const QByteArray& enTete, QByteArrayView marque);
// A document of an earlier version, whose header is otherwise sound, takes today's form: its
// definitions, then its tag. False when they cannot be written.
[[nodiscard]] bool updateGA(const QString& nom, const QByteArray& enTete, QByteArrayView marque);

// Nothing when a file is missing or damaged; neither is then touched.
std::optional<ListeGA> GAEDITE_ChargeListe(const QString& nom);
// Whatever happens, the files hold the old list or the new one.
[[nodiscard]] bool GAEDITE_EnregistreListe(const QString& nom, const ListeGA& liste);

// The value of an expression; nothing when it divides by zero or names what is not there.
// `terme` gives that of a term which is not a number.
std::optional<double> compute(const QString& expression,
                              const std::function<std::optional<double>(const QString&)>& terme);
// The numbers of the columns that an expression names, and the same expression once they have
// others. One that `numeros` lacks becomes #0, which is none.
std::set<int> champsCites(const QString& expression);
QString renumeroteCalcul(const QString& expression, const std::map<int, int>& numeros);

} // namespace ravo
