// The rubrics of the DADS-U declaration: how each is written, checked, imported and explained. They
// come from KelmDadsuReglesMetiers.xml; its text codes are set out in data/xml/README.md.
#pragma once

#include <QString>

#include <cstdint>
#include <vector>

namespace ravo {

// What a value is in the work base, and how the file writes it.
enum class TypeZone : std::uint8_t {
    Aucun = 0,
    Texte = 2,
    Octet = 3,
    Entier = 4,
    Mot = 5,
    EntierLong = 6,
    Simple = 8,
    Montant = 9,
    Booleen = 11,
    Date = 13,
    Signe = 50,
    Siret = 51,
    Date4 = 52,
};

struct TCustomTableRubrique {
    QString Identifiant;
    QString Libelle;
    QString InfoBulle;
    bool Obligatoire = false;
    QString ConditionsTransfert; // of a boolean: what is written for true, and for false after "|"
    QString FiltreCaracteres;    // the characters that it accepts, as in a regular expression

    int CodeFichier = 0; // a table of the work base
    int CodeChamp = 0;   // the offset of a field of its records
    TypeZone Type = TypeZone::Aucun;
    int NumeroTable = 0; // the code table of its values
    std::uint16_t Declarations = 0;
    int ValeurG = 0; // the most characters
    bool Majuscule = false;
    bool IndicateurCent = false; // written in hundredths
    bool ZeroAutorise = false;
    bool IndicateurH = false;
    bool Calcul = false; // its value is composed by the program
    int Cadrage = 0;
    int LongueurCadrage = 0;
    QString CaractereCadrage;

    int PaieFichier = 0; // the group and number of a field of the payroll
    int PaieChamp = 0;
    bool PaieImport = false;

    bool isFor(int genre) const { return Declarations >> genre & 1; }
};

class TXMLTableRubrique {
public:
    // The product's file prevails over ours. A rubric that cannot be read is left out.
    TXMLTableRubrique();
    explicit TXMLTableRubrique(const QString& chemin);

    // In the order of the file.
    const std::vector<TCustomTableRubrique>& rubriques() const { return rubriques_; }
    const TCustomTableRubrique* find(const QString& identifiant) const;
    // The rubric that a field of the payroll feeds. A field of a copied record counts as its own.
    const TCustomTableRubrique* findChampPaie(int fichier, int champ) const;
    // That rubric and its explanation, for the user; empty for none. The switch "INFOPAIE" of the
    // command line adds the numbers of the field.
    QString InfoChamp(int fichier, int champ) const;

private:
    std::vector<TCustomTableRubrique> rubriques_;
};

} // namespace ravo
