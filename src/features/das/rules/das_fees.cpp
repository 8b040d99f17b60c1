#include "features/das/rules/das_writing.h"

#include "core/datamodel/tables/fee_amounts.h"
#include "core/runtime/amounts.h"
#include "core/runtime/texts.h"

namespace ravo::das_writing {

void Redaction::writeFee(const F_DASHONO& fee)
{
    const auto beneficiaire = openFile<F_BEN>();
    PrepareCleBeneficiaire(beneficiaire, fee.BN_Beneficiaire);
    who_ = fee.BN_Beneficiaire;
    if (!found(SCHERCHER(beneficiaire, 1))) {
        abandon(LibelleCodeC(Texte::FicheDisparue).arg(who_));
        return;
    }
    const F_BEN& b = beneficiaire;
    EnregistrementDAS record(u"TD210A", 4);
    identify(record);
    record.place(23, 9, b.BN_Siren.text().leftJustified(9, '0'));
    record.place(32, 5, b.BN_Nic.text().leftJustified(5, '0'));
    record.place(37, 30, b.BN_Nom);
    record.place(67, 20, b.BN_Prenom);
    record.place(87, 50, b.BN_RaisonSocial);
    record.place(137, 30, b.BN_Activite);
    placeAddress(record, 167, b.BN_Adr, {});
    record.place(233, 5, "00000"); // the code of the town, one place further than elsewhere
    const QString postal = b.BN_Adr.CodePostal;
    if (postal.size() < 5)
        record.place(264, 5, "00000");
    checkBeneficiary(b);

    int position = 296;
    int total = Honoraires;
    for (Real F_DASHONO::*const sum : MontantsHonoraires<F_DASHONO>::montants) {
        record.place(position, 10, amount(10, fee.*sum));
        site_[total++] += ArrondiDecimales(0, fee.*sum);
        position += 10;
    }
    if (fee.DH_AvantageEnNature > 0) {
        const QString kinds = b.BN_NatureAvantage;
        for (const char* const letter : {"N", "L", "V", "A"})
            record.place(position++, 1, letterIf(kinds.contains(letter), letter));
        record.place(position, 1, letterIf(b.BN_OutilsIssusDesNTIC, "T"));
    } else {
        record.place(406, 5, {});
    }
    const bool allowance = fee.DH_Indemnite > 0;
    record.place(411, 1, letterIf(allowance && b.BN_Modalite & 1, "F"));
    record.place(412, 1, letterIf(allowance && b.BN_Modalite & 2, "R"));
    record.place(413, 1, letterIf(allowance && b.BN_Modalite & 4, "P"));
    record.place(414, 1, letterIf(b.BN_Taux & 1, "R"));
    record.place(415, 1, letterIf(b.BN_Taux & 2, "D"));
    record.place(416, 10, amount(10, fee.DH_TVANette));
    add(record);
    ++result_.beneficiaires;
}

void Redaction::checkBeneficiary(const F_BEN& b)
{
    const QString name = b.BN_Nom;
    const bool readable = std::ranges::any_of(
        name, [](QChar c) { return c.isLetterOrNumber() && c.toUpper() != 'X'; });
    if (b.BN_TypePersonne && !readable)
        remark(3, LibelleCodeC(Anomalie::NomIncorrect));
    if (!full_ && !name.isEmpty())
        missing(0, Zone::Prenom, b.BN_Prenom);
    missing(2, Zone::Commune, b.BN_Adr.Commune.text() + b.BN_Adr.BureauDistributeur);
    const QString postal = b.BN_Adr.CodePostal;
    missing(2, Zone::CodePostal, postal);
    if (full_ && !DECL_UT_QueDesChiffres(postal) && !isCorsican(postal))
        anomaly(2, Anomalie::CodeIncorrect, Zone::CodePostal);
    if (hasDigit(b.BN_Adr.Commune))
        anomaly(degreeIfFull(2), Anomalie::ChiffreDansLaCommune, Zone::Commune);
    if (hasDigit(b.BN_Adr.BureauDistributeur))
        anomaly(degreeIfFull(2), Anomalie::ChiffreDansLaCommune, Zone::Bureau);
}

} // namespace ravo::das_writing
