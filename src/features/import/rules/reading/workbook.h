// The first sheet of a workbook (.xlsx, .xls, .ods), or a text of cells (.csv), as the lines of a
// text that the import engine reads. Row 1 has the titles of the list's columns, in any order.
#pragma once

#include "core/printing/import/import_format.h"
#include "features/import/rules/report.h"

#include <QTemporaryDir>

#include <functional>
#include <optional>

namespace ravo {

// Whether a cell means the choice, or the code, of that wording: "Marié" or "Mariée" for
// "Marié(e)", "Non cadre" or "4" for "04 - Non-cadre".
bool designe(const QString& cellule, const QString& libelle);

// The code of what a cell names by its title; when it names none, the reason.
struct CodeNomme {
    QString code;
    QString raison = {};
};

class Classeur {
public:
    // Nothing to take the cell as it is.
    using CodeDeCellule = std::function<std::optional<CodeNomme>(const DescripteurChamp&, QString)>;

    // Why the row is not that of the employee whose number it has; nothing when it may be.
    using ControleDuNom = std::function<QString(const QString& matricule, const QString& nom)>;

    // The list is one layout of the format.
    Classeur(const FormatImport& format, const QString& liste, CodeDeCellule codeDe,
             ControleDuNom autreNom = {});

    // Answers why it cannot be read; nothing when it was.
    QString read(const QString& fichier);

    // The text, for as long as this object lives.
    QString texte() const { return dossier_.filePath("classeur.txt"); }
    // The rows of its lines, which are numbered from 1.
    int rang(int ligne) const { return ligne <= std::ssize(rangs_) ? rangs_[ligne - 1] : ligne; }
    // What its first column in the list says, which the user knows it by.
    QString fiche(int ligne) const { return fiches_.value(ligne - 1); }
    // Whether that is the number of an employee.
    bool isOfEmployees() const;

    // What there is to say of rows that are in the text, or that were refused.
    struct Remarque {
        int rang;
        QString colonne;
        QString message;
        bool refus;
        QString fiche = {};
    };
    const std::vector<Remarque>& remarques() const { return remarques_; }

private:
    using Cellules = QStringList;

    void findColumns(const Cellules& titres);
    std::optional<std::size_t> champDuLibelle(const QString& titre) const;
    void addRow(int rang, const Cellules& cellules);
    QString celluleDe(int champ, const Cellules& cellules) const;

    const QString liste_;
    const CodeDeCellule codeDe_;
    const ControleDuNom autreNom_;
    int nom_ = -1;           // a column that only says whose rows they are
    bool texteSeul_ = false; // its cells were typed, and no spreadsheet has told its numbers
    std::vector<FormatImport::Element> champs_;
    std::vector<int> colonnes_;         // of each field; -1 when it has none
    int ancienAPE_ = -1, codeAPE_ = -1; // the fields of an activity code
    std::vector<int> rangs_;
    QStringList fiches_;
    std::vector<Remarque> remarques_;
    QByteArray lignes_;
    QTemporaryDir dossier_;
};

} // namespace ravo
