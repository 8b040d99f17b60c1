#include "core/forms/lists/xml_list_document.h"

#include <QFile>
#include <QXmlStreamReader>

#include <algorithm>

namespace ravo {

namespace {

constexpr int longestText = 255;

QString readText(QXmlStreamReader& xml)
{
    return xml.readElementText(QXmlStreamReader::IncludeChildElements).trimmed().left(longestText);
}

int readInteger(QXmlStreamReader& xml)
{
    bool isNumber = false;
    const int number = readText(xml).toInt(&isNumber);
    if (!isNumber)
        xml.raiseError("un nombre entier est attendu");
    return number;
}

// An element that is absent keeps the value that it had in `column`, the previous definition.
ColonneXml readColumn(QXmlStreamReader& xml, ColonneXml column)
{
    const auto flag = [attributes = xml.attributes()](const QString& name, bool otherwise) {
        return attributes.hasAttribute(name)
                   ? attributes.value(name).compare(u"true", Qt::CaseInsensitive) == 0
                   : otherwise;
    };
    column.Visible = flag("Visible", true);
    column.Selected = flag("Selected", false);
    column.PrimaryKey = flag("PrimaryKey", false);
    while (xml.readNextStartElement()) {
        if (xml.name() == u"DataType")
            column.DataType = readInteger(xml);
        else if (xml.name() == u"Length")
            column.Length = readInteger(xml);
        else if (xml.name() == u"Caption")
            column.Caption = readText(xml);
        else if (xml.name() == u"Name")
            column.Name = readText(xml);
        else
            xml.skipCurrentElement();
    }
    return column;
}

} // namespace

TGenXmlDoc::TGenXmlDoc(const QString& path, const Filtre& filtre)
{
    QFile file(path);
    if (path.isEmpty() || !file.open(QIODevice::ReadOnly)) {
        raison_ = "fichier introuvable ou illisible";
        return;
    }

    // Only the places of the elements count, not their names.
    QXmlStreamReader xml(&file);
    const bool hasColumns = xml.readNextStartElement() && xml.readNextStartElement();
    while (hasColumns && xml.readNextStartElement())
        colonnes_.push_back(readColumn(xml, colonnes_.empty() ? ColonneXml() : colonnes_.back()));
    const bool hasRows = !colonnes_.empty() && xml.readNextStartElement();
    while (hasRows && xml.readNextStartElement()) {
        Ligne ligne;
        while (xml.readNextStartElement())
            ligne << readText(xml);
        if (ligne.size() < std::ssize(colonnes_))
            continue;
        ligne.resize(std::ssize(colonnes_));
        if (!filtre || filtre(ligne))
            lignes_.push_back(std::move(ligne));
    }
    while (!xml.atEnd())
        xml.readNext();

    if (xml.hasError()) {
        raison_ = QString("%1, ligne %2").arg(xml.errorString()).arg(xml.lineNumber());
        colonnes_.clear();
        lignes_.clear();
    }
}

int TGenXmlDoc::ColonneCle() const
{
    int lastSelected = 0;
    for (int rank = 0; const ColonneXml& colonne : colonnes_) {
        if (colonne.PrimaryKey)
            return rank;
        if (colonne.Selected)
            lastSelected = rank;
        ++rank;
    }
    return lastSelected;
}

int TGenXmlDoc::LigneCle(const QString& cle) const
{
    const int colonne = ColonneCle();
    for (int ligne = int(lignes_.size()); ligne > 0 && !cle.isEmpty(); --ligne) {
        if (lignes_[ligne - 1][colonne] == cle)
            return ligne;
    }
    return 1;
}

QStringList TGenXmlDoc::ValeursSelectionnees(int ligne) const
{
    if (ligne < 1 || ligne > std::ssize(lignes_))
        return {};
    QStringList valeurs;
    for (int rank = 0; const ColonneXml& colonne : colonnes_) {
        if (colonne.Selected)
            valeurs << lignes_[ligne - 1][rank];
        ++rank;
    }
    return valeurs;
}

} // namespace ravo
