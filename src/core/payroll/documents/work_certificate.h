// The certificate of the posts that an employee held. It is not kept: his history is.
#pragma once

#include "core/payroll/documents/employee_document.h"

namespace ravo {

class CertificatDeTravail : public DocumentSalarie {
public:
    using DocumentSalarie::DocumentSalarie;

    static constexpr std::size_t periodesAuPlus = 7;

    struct PeriodeEmploi {
        Day debut;
        Day fin;
        ShortString<30> emploi;
    };
    struct Image {
        Day date;
        ShortString<30> NomSoussigne;
        ShortString<20> PrenomSoussigne;
        ShortString<40> QualiteSoussigne;
        ShortString<26> LieuAttestation;
        ShortString<10> CodeContact;
        Day entree;
        Day sortie;
        Byte portabilite;         // whether it says that his cover goes on
        ShortString<100> salarie; // "Mme DURAND Marie,"
        std::array<PeriodeEmploi, periodesAuPlus> periodes;

        bool operator==(const Image& other) const { return sameBytes(*this, other); }
    };
    Image image{};
    // It is about the last stay that he left by that day.
    DayNumber auPlusTard = DernierJour;

    void compute(bool nouveau) override;
    // The dates of the image were typed: he held other posts between them, maybe elsewhere, and may
    // have left for another reason.
    void followDates();
    // That of its last day, once it has one.
    F_RENSSAL sejour() const override;
    DayNumber date() const override { return image.date; }

private:
    struct PropositionDuSejour {
        ShortString<26> lieu;
        Byte portabilite;
    };

    PropositionDuSejour proposeDuSejour();
    void findPeriodes();
    std::vector<PeriodeEmploi> periodesDuSejour(const F_RENSSAL& sejour, Periode jours) const;

    std::array<PeriodeEmploi, periodesAuPlus> proposees_{};
    PropositionDuSejour proposition_{};
};

} // namespace ravo
