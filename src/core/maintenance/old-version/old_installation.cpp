#include "core/maintenance/old-version/old_installation.h"

#include "core/database/own-format/own_files.h"
#include "core/platform/code_pages.h"
#include "core/runtime/program.h"
#include "core/runtime/stored_types.h"

#include <QDir>
#include <QDirIterator>
#include <QTemporaryDir>

namespace ravo {
namespace {

constexpr qsizetype longueurCode = 4;
constexpr qsizetype longueurNom = 30;
constexpr qsizetype longueurDossier = 52;

QString avecSeparateur(const QString& dossier)
{
    return dossier.endsWith('/') ? dossier : dossier + '/';
}

// "C:\PAIE\SOC1\" is the part of it that exists here, or the installation itself.
QString dossierIci(const QString& installation, const QString& stocke)
{
    const QStringList parties = QString(stocke).replace('\\', '/').split('/', Qt::SkipEmptyParts);
    for (qsizetype premiere = 0; premiere < parties.size(); ++premiere) {
        QString chemin = installation;
        for (qsizetype i = premiere; i < parties.size() && !chemin.isEmpty(); ++i) {
            const QString suivant = nomSansCasse(chemin, parties[i]);
            const bool ailleurs = parties[i] == ".." || !QFileInfo(suivant).isDir();
            chemin = ailleurs ? QString() : suivant + '/';
        }
        if (!chemin.isEmpty())
            return chemin;
    }
    return installation;
}

// The companies of record files that a list names, read from a copy: opening a file may mend it.
std::vector<SocieteAncienne> listeDesFichiers(const QString& installation, const QString& prefixe)
{
    struct Societe {
        RecordPosition NoEnreg;
        ShortString<4> code;
        ShortString<30> nom;
        ShortString<51> dossier;
    };
    std::vector<SocieteAncienne> societes;
    const QTemporaryDir travail;
    const QString copie = travail.filePath("LISTE");
    const RecordFile liste;
    if (!QFile::copy(nomSansCasse(installation, prefixe + ".SOC"), copie) ||
        !QFile::setPermissions(copie, QFile::ReadOwner | QFile::WriteOwner) ||
        !opened(SOUVRIRREPARER(liste, copie, true)))
        return societes;
    for (SPREMIERE(liste, 1); hasRecord(liste.status()); SAVANCER(liste, 1)) {
        Societe societe{};
        std::memcpy(&societe, liste.buffer().data(),
                    std::min(sizeof societe, liste.buffer().size()));
        const QString dossier = dossierIci(installation, societe.dossier);
        if (QFile::exists(nomSansCasse(dossier, prefixe + "00" + societe.code.text())))
            societes.push_back({societe.code, societe.nom, dossier, prefixe});
    }
    return societes;
}

// A count and three arrays, whose sizes it gives: they are checked against the file's.
std::vector<SocieteAncienne> listeDuSysteme(const QString& installation)
{
    constexpr qsizetype entete = 40;
    QFile fichier(nomSansCasse(installation, "PARSYS"));
    if (!fichier.open(QIODevice::ReadOnly))
        return {};
    const QByteArray octets = fichier.readAll();
    const auto nombre = [&](qsizetype offset) {
        return offset + 2 <= octets.size()
                   ? qsizetype(Byte(octets[offset])) | qsizetype(Byte(octets[offset + 1])) << 8
                   : 0;
    };
    const qsizetype places = nombre(0) + 1;
    const qsizetype societes = nombre(2) + 1;
    if (societes > places ||
        octets.size() < entete + places * (longueurCode + longueurNom + longueurDossier))
        return {};
    std::vector<SocieteAncienne> liste;
    for (qsizetype i = 0; i < societes; ++i) {
        const qsizetype noms = entete + places * longueurCode;
        const qsizetype dossiers = noms + places * longueurNom;
        const QByteArray dossier = octets.mid(dossiers + i * longueurDossier, longueurDossier);
        liste.push_back({fromCp1252(octets.mid(entete + i * longueurCode, longueurCode)),
                         fromCp1252(octets.mid(noms + i * longueurNom, longueurNom)).trimmed(),
                         dossierIci(installation, fromCp1252(dossier.mid(1, Byte(dossier[0])))),
                         {}});
    }
    return liste;
}

} // namespace

QString nomSansCasse(const QString& dossier, const QString& nom)
{
    const QDir ici(dossier);
    if (ici.exists(nom))
        return ici.filePath(nom);
    for (const QString& candidat : ici.entryList(QDir::AllEntries | QDir::Hidden)) {
        if (candidat.compare(nom, Qt::CaseInsensitive) == 0)
            return ici.filePath(candidat);
    }
    return ici.filePath(nom);
}

std::vector<SocieteAncienne> societesAnciennes(const QString& installation, FormatAncien format)
{
    const QString dossier = avecSeparateur(installation);
    if (format == FormatAncien::Bruts)
        return QFile::exists(nomSansCasse(dossier, "PAIEKR4.MAS")) ? listeDuSysteme(dossier)
                                                                   : std::vector<SocieteAncienne>();
    // The program had another name once.
    return listeDesFichiers(dossier, QFile::exists(nomSansCasse(dossier, "ZOK.MAS"))
                                         ? QString("ZOK")
                                         : PrefixeProgramme());
}

std::optional<QString> findInstallation(const QString& depart, FormatAncien format, int connus,
                                        const std::function<bool(const QString&)>& continue_)
{
    QStringList aVoir{avecSeparateur(depart)};
    while (!aVoir.isEmpty()) {
        const QString dossier = aVoir.takeLast();
        if (!continue_(dossier))
            return std::nullopt;
        if (!societesAnciennes(dossier, format).empty() && connus-- <= 0)
            return dossier;
        const QStringList sous = QDir(dossier).entryList(
            QDir::Dirs | QDir::NoDotAndDotDot | QDir::NoSymLinks, QDir::Name | QDir::Reversed);
        for (const QString& nom : sous)
            aVoir << dossier + nom + '/';
    }
    return std::nullopt;
}

} // namespace ravo
