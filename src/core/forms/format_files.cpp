#include "core/forms/format_files.h"

#include "core/platform/code_pages.h"
#include "core/platform/paths.h"
#include "core/runtime/files.h"
#include "core/runtime/interaction.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/trace.h"

#include <QFile>

namespace ravo {
namespace {

constexpr int sortieGraphique = 24;
constexpr int sortieTraitementDeTexte = 25;
constexpr QStringView lettersByOutputKind = u"nnnnnnbbbbsbbn??????????nw";

constexpr int erreurOuvertureInterdite = 6;
constexpr int erreurDescriptionAbsente = 8;

QChar formatLetter;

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

QStringList descriptionPaths(const DemandeFichierEtat& demande)
{
    const QString name = demande.nom.left(MaskNameLimit);
    const int kind = demande.genreSortie;
    if (!isPlainFileName(name))
        return {};
    QStringList paths;
    if (!demande.formulaireStandard && kind == sortieGraphique)
        paths << "Newetats/" + name + ".for";
    if (demande.importation)
        return paths << "imports/" + name + ".dti";
    const bool known = kind >= 0 && kind < lettersByOutputKind.size();
    return paths << (kind == sortieTraitementDeTexte ? "etatsw/" : "etats/") + name + ".dt" +
                        (known ? lettersByOutputKind[kind] : QChar(u'?'));
}

std::optional<LecteurLignes> IOEDIT_OuvreFichierEtat(const DemandeFichierEtat& demande)
{
    if (demande.selecteur == 0 && !demande.importation &&
        demande.genreSortie != sortieTraitementDeTexte) {
        MERREUR(erreurOuvertureInterdite);
        return std::nullopt;
    }
    QString file = demande.nom;
    std::optional<LecteurLignes> reader;
    for (const QString& path : descriptionPaths(demande)) {
        file = path;
        if (!file.endsWith(".for"))
            IOEDIT_FixeLettre(file.last(1));
        DEBUGW_EcritTrace(QString(" OUVERTURE FICHIER ETATS : " + file));
        reader = LecteurLignes::fromFile(file, LecteurLignes::WithDescriptors);
        if (reader)
            break;
    }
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
