// The raw files of the oldest companies: blocks of fixed size, whose counts the first file gives. A
// file that is too short for its counts is refused as a whole, so what is read from it is always
// there.
#pragma once

#include "core/runtime/dates.h"
#include "core/runtime/stored_types.h"

#include <QByteArray>

#include <optional>

namespace ravo {

struct SocieteAncienne;

// Offsets and widths are those of the file.
class Zone {
public:
    Zone() = default;
    explicit Zone(QByteArray octets) : octets_(std::move(octets)) {}

    Zone zone(qsizetype offset, qsizetype taille) const
    {
        return Zone(octets_.mid(offset, taille));
    }
    // Entry `rang`, from 1, of an array of that width.
    Zone element(qsizetype offset, int rang, qsizetype largeur) const
    {
        return zone(offset + (rang - 1) * largeur, largeur);
    }

    template <typename T>
    T valeur(qsizetype offset) const
    {
        T valeur{};
        if (offset >= 0 && offset + qsizetype(sizeof valeur) <= octets_.size())
            std::memcpy(&valeur, octets_.constData() + offset, sizeof valeur);
        return valeur;
    }
    int octet(qsizetype offset) const { return valeur<Byte>(offset); }
    int entier(qsizetype offset) const { return valeur<Int16>(offset); }
    double reel(qsizetype offset) const { return valeur<Real>(offset); }
    double reel4(qsizetype offset) const { return valeur<Real4>(offset); }
    Operand operande(qsizetype offset) const { return valeur<Operand>(offset); }
    // The day numbers are today's.
    DayNumber date(qsizetype offset) const { return valeur<Int16>(offset); }
    // "01/02/95"; years are those of a typed date.
    DayNumber dateEnTexte(qsizetype offset) const;
    // With no length byte, or with one; trailing blanks are dropped.
    QString texte(qsizetype offset, qsizetype largeur) const;
    QString texte() const { return texte(0, octets_.size()); }
    QString chaine(qsizetype offset) const;

    const QByteArray& octets() const { return octets_; }

private:
    QByteArray octets_;
};

// What the first file says of the others.
struct EnteteBrut {
    static constexpr qsizetype taille = 502;

    Zone zone;
    int places(int fichier) const;
    int nombre(int fichier) const;
    int maxiBNSMod() const { return zone.entier(244); }
    int maxiCOTMod() const { return zone.entier(246); }
    int maxiBNSSal() const { return zone.entier(250); }
    int maxiCOTSal() const { return zone.entier(252); }
};

// Nothing when the file is missing or cut.
std::optional<EnteteBrut> readEntete(const SocieteAncienne& societe);

// File n of the company, which must hold that many bytes. A failure is in the journal.
std::optional<Zone> readFichierBrut(const SocieteAncienne& societe, int n, qsizetype taille);

} // namespace ravo
