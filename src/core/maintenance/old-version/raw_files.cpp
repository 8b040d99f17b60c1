#include "core/maintenance/old-version/raw_files.h"

#include "core/maintenance/old-version/old_installation.h"
#include "core/maintenance/upgrade/upgrade_journal.h"
#include "core/platform/code_pages.h"

#include <QFile>

namespace ravo {
namespace {

// Offsets of the header, by file: how many entries its arrays have, and how many are in use.
struct Comptes {
    qsizetype places;
    qsizetype nombre;
};
constexpr Comptes comptes[] = {{},         {208, 224}, {214, 234}, {216, 242}, {218, 248},
                               {210, 230}, {212, 232}, {206, 222}, {220, 254}};

} // namespace

QString Zone::texte(qsizetype offset, qsizetype largeur) const
{
    QString texte = fromCp1252(octets_.mid(offset, largeur));
    while (texte.endsWith(' ') || texte.endsWith(QChar(0)))
        texte.chop(1);
    return texte;
}

QString Zone::chaine(qsizetype offset) const
{
    return texte(offset + 1, octet(offset));
}

DayNumber Zone::dateEnTexte(qsizetype offset) const
{
    const QString date = texte(offset, 8);
    const int jour = date.left(2).toInt(), mois = date.mid(3, 2).toInt();
    return date.isEmpty() ? DayNumber(0)
                          : checkedDay(jour, mois, widenYear(date.mid(6, 2).toInt())).value_or(0);
}

int EnteteBrut::places(int fichier) const
{
    return std::max(zone.entier(comptes[fichier].places), 0);
}

int EnteteBrut::nombre(int fichier) const
{
    return std::clamp(zone.entier(comptes[fichier].nombre), 0, places(fichier));
}

std::optional<EnteteBrut> readEntete(const SocieteAncienne& societe)
{
    QFile fichier(nomSansCasse(societe.dossier, "QJ0" + societe.code));
    if (!fichier.open(QIODevice::ReadOnly))
        return std::nullopt;
    const QByteArray octets = fichier.read(EnteteBrut::taille);
    if (octets.size() < EnteteBrut::taille)
        return std::nullopt;
    const EnteteBrut entete{Zone(octets)};
    for (std::size_t n = 1; n < std::size(comptes); ++n) {
        if (entete.zone.entier(comptes[n].nombre) > entete.zone.entier(comptes[n].places))
            return std::nullopt;
    }
    return entete;
}

std::optional<Zone> readFichierBrut(const SocieteAncienne& societe, int n, qsizetype taille)
{
    const QString nom = nomSansCasse(societe.dossier, QString("QJ%1").arg(n) + societe.code);
    QFile fichier(nom);
    if (!fichier.open(QIODevice::ReadOnly) || fichier.size() < taille) {
        journalMiseAJour().echoue(nom + " : fichier absent ou coupé");
        return std::nullopt;
    }
    return Zone(fichier.read(taille));
}

} // namespace ravo
