#include "forms/format_files.h"

#include "platform/code_pages.h"
#include "platform/paths.h"
#include "runtime/files.h"
#include "runtime/interaction.h"
#include "runtime/text.h"
#include "runtime/trace.h"

#include <QFile>

namespace ravo {
namespace {

constexpr int maxNameLength = 14;
constexpr int sortieGraphique = 24;
constexpr int sortieTraitementDeTexte = 25;
constexpr QStringView lettersByOutputKind = u"nnnnnnbbbbsbbn??????????nw";

constexpr int erreurOuvertureInterdite = 6;
constexpr int erreurDescriptionAbsente = 8;

QChar formatLetter;

// Answers the file to read, and sets the format letter unless it is a drawn form.
QString chooseDescription(const QString& name, const DemandeFichierEtat& demande)
{
    if (!demande.formulaireStandard && demande.genreSortie == sortieGraphique) {
        const QString form = "Newetats\\" + name + ".for";
        if (QFile::exists(productPath(form)))
            return form;
    }
    if (demande.importation) {
        IOEDIT_FixeLettre(u"i");
        return "imports\\" + name + ".dti";
    }
    const bool known = demande.genreSortie >= 0 && demande.genreSortie < lettersByOutputKind.size();
    const QString letter(known ? lettersByOutputKind[demande.genreSortie] : QChar(u'?'));
    IOEDIT_FixeLettre(letter);
    const char* folder = demande.genreSortie == sortieTraitementDeTexte ? "etatsw\\" : "etats\\";
    return folder + name + ".dt" + letter;
}

// Section names hold blanks and compare without case, which QSettings does not allow.
QString formatSetting(const QString& section, const QString& key)
{
    QFile file(productPath("PARAMIMPEXP.INI"));
    if (!file.open(QIODevice::ReadOnly))
        return {};
    bool inSection = false;
    while (!file.atEnd()) {
        const QString line = fromCp1252(file.readLine()).trimmed();
        if (line.startsWith(u'['))
            inSection = line.compare('[' + section + ']', Qt::CaseInsensitive) == 0;
        else if (inSection &&
                 line.section(u'=', 0, 0).trimmed().compare(key, Qt::CaseInsensitive) == 0)
            return line.section(u'=', 1).trimmed();
    }
    return {};
}

} // namespace

std::optional<LecteurLignes> IOEDIT_OuvreFichierEtat(const DemandeFichierEtat& demande)
{
    if (demande.selecteur == 0 && !demande.importation &&
        demande.genreSortie != sortieTraitementDeTexte) {
        MERREUR(erreurOuvertureInterdite);
        return std::nullopt;
    }
    const QString name = demande.nom.left(maxNameLength);
    const QString file = chooseDescription(name, demande);
    DEBUGW_EcritTrace(QString(" OUVERTURE FICHIER ETATS : " + file));

    std::optional<LecteurLignes> reader;
    if (isPlainFileName(name))
        reader = LecteurLignes::fromFile(file, LecteurLignes::WithDescriptors);
    if (!reader)
        MERREUR(erreurDescriptionAbsente, file);
    return reader;
}

QChar IOEDIT_Lettre()
{
    return formatLetter;
}

void IOEDIT_FixeLettre(QStringView text)
{
    formatLetter = text.isEmpty() ? QChar() : ConvertitCasse(text.first(1)).at(0);
}

bool IOEDIT_EstAnsi(bool importation, bool parametrable, const QString& format)
{
    const QString section =
        QString("%1 Formats %2")
            .arg(importation ? "Import" : "Export", parametrable ? "parametrables" : "fixes");
    return formatSetting(section, format.trimmed()) != "OEM";
}

QString IOEDIT_NomAnsi(const QString& name)
{
    return name + "ANSI";
}

bool IOEDIT_ConvertitFichier(bool versAnsi, const QString& source, const QString& destination,
                             bool replace)
{
    QFile file(productPath(source));
    if (!file.open(QIODevice::ReadOnly))
        return false;
    const QByteArray bytes = file.readAll();
    if (file.error() != QFile::NoError)
        return false;
    return replaceFile(replace ? source : destination,
                       versAnsi ? toCp1252(fromCp850(bytes)) : toCp850(fromCp1252(bytes)));
}

} // namespace ravo
