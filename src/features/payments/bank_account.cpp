#include "features/payments/bank_account.h"

#include "core/datamodel/tables/bank_accounts.h"

namespace ravo {
namespace {

bool isBlankOrZeros(const QString& text)
{
    return text.count(u'0') == text.size();
}

// The account in a French IBAN has a key of its own. That of an IBAN made from it says nothing of a
// mistyped digit.
bool cleDuCompteValide(const QString& iban)
{
    if (!iban.startsWith("FR"))
        return true;
    TRibCFONB rib;
    rib.CodeBanque = iban.mid(4, 5);
    rib.CodeGuichet = iban.mid(9, 5);
    rib.NumeroCompte = iban.mid(14, 11);
    rib.Cle = iban.mid(25);
    return iban.size() == 27 && CleRibValide(rib);
}

CompteBancaire complete(FileOwner& owner, CompteBancaire compte)
{
    TIBANClass iban(compte.rib, compte.cfonb);
    iban.ChargeCodePays(owner);
    iban.DecomposeIBAN();
    compte.iban = iban.DonneIBAN();
    // The record may have kept the RIB of the account before.
    if (iban.DonneFormatIBAN() && !compte.iban.isEmpty())
        iban.PrendIBAN(compte.iban);
    return compte;
}

} // namespace

bool CompteBancaire::ibanValide() const
{
    return iban.size() >= 15 && cleIBAN(iban.left(2), iban.mid(4)) == iban.mid(2, 2) &&
           cleDuCompteValide(iban);
}

bool CompteBancaire::bicValide() const
{
    const qsizetype length = rib.Bic.text().trimmed().size();
    return length == 8 || length == 11;
}

bool CompteBancaire::bicManque() const
{
    return !bicValide() && (!rib.Bic.isBlank() || bicExige(iban));
}

bool CompteBancaire::ribValide() const
{
    const QString banque = cfonb.CodeBanque, guichet = cfonb.CodeGuichet,
                  numero = cfonb.NumeroCompte;
    const QString all = banque + guichet + numero;
    return !isBlankOrZeros(banque) && !isBlankOrZeros(numero) && !guichet.isEmpty() &&
           !all.contains(u' ');
}

bool CompteBancaire::memeCompte(const CompteBancaire& other) const
{
    const auto numeros = [](const CompteBancaire& compte) {
        return QStringList{compte.iban, compte.rib.Bic, compte.cfonb.CodeBanque,
                           compte.cfonb.CodeGuichet, compte.cfonb.NumeroCompte};
    };
    return numeros(*this) == numeros(other);
}

CompteBancaire compteDuSalarie(FileOwner& owner, const F_RENSSAL& fiche, int banque)
{
    const auto& details = fiche.FP_Banque;
    const bool first = banque == 0;
    return complete(owner,
                    {.rib = fiche.FP_Banque_.Sal_[banque],
                     .cfonb = details._CFONB_[banque],
                     .banque = first ? details._Nom_1 : details._Nom_2,
                     .guichet = first ? details._NomGuichet_1 : details._NomGuichet_2,
                     .titulaire = first ? details._LibelleCompte_1 : details._LibelleCompte_2});
}

std::optional<F_RIB> readCompteEmetteur(FileOwner& owner, const CompteEmetteur& emetteur)
{
    const auto comptes = owner.files().add<F_RIB>();
    SVIDER(comptes);
    PrepareCleRib(comptes, ribEtablissement, emetteur.etablissement, Byte(emetteur.numero));
    return found(SCHERCHER(comptes, 1)) ? std::optional(*comptes) : std::nullopt;
}

CompteBancaire compteDe(FileOwner& owner, const F_RIB& compte)
{
    return complete(owner, {.rib = compte.RI_,
                            .cfonb = compte.RI_CFONB_,
                            .banque = compte.RI_NomBanque,
                            .guichet = compte.RI_NomGuichet,
                            .titulaire = compte.RI_TitulaireCompte});
}

} // namespace ravo
