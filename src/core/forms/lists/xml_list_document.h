// A table kept in an XML file: column definitions, then rows (see data/xml/README.md).
#pragma once

#include <QStringList>

#include <functional>
#include <vector>

namespace ravo {

struct ColonneXml {
    QString Caption;
    QString Name;
    int DataType = 0;
    int Length = 0;
    bool Visible = true;
    bool Selected = false; // its value is part of what a zoom answers
    bool PrimaryKey = false;
};

class TGenXmlDoc {
public:
    using Ligne = QStringList; // one text for each column
    using Filtre = std::function<bool(const Ligne&)>;

    // Keeps the rows that `filtre` accepts. A row that lacks cells is left out.
    explicit TGenXmlDoc(const QString& path, const Filtre& filtre = {});

    // The file is missing or malformed; the document is then empty.
    bool Erreur() const { return !raison_.isEmpty(); }
    const QString& raison() const { return raison_; }

    const std::vector<ColonneXml>& Colonnes() const { return colonnes_; }
    const std::vector<Ligne>& Lignes() const { return lignes_; }

    // From 0: the first key column, else the last selected one, else the first.
    int ColonneCle() const;
    // From 1: the last row that has this key, else the first row.
    int LigneCle(const QString& cle) const;
    // The values of the selected columns in a row, from 1. None when there is no such row.
    QStringList ValeursSelectionnees(int ligne) const;

private:
    std::vector<ColonneXml> colonnes_;
    std::vector<Ligne> lignes_;
    QString raison_;
};

} // namespace ravo
