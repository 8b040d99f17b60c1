// The check key of a French bank account, and the deletion of an establishment's accounts.
#include "core/datamodel/tables/bank_accounts.h"

#include "core/datamodel/helpers/record_marks.h"
#include "core/runtime/interaction.h"

namespace ravo {
namespace {

constexpr int modulus = 97;
constexpr int messageCleIncorrecte = 124;

QString withLettersAsDigits(const QString& compte)
{
    constexpr QStringView digitOfLetter = u"12345678912345678923456789";
    QString digits = compte.toUpper();
    for (QChar& character : digits) {
        if (character >= u'A' && character <= u'Z')
            character = digitOfLetter[character.unicode() - u'A'];
    }
    return digits;
}

long long numberOf(const QString& part)
{
    bool valid = false;
    const long long number = part.toUInt(&valid);
    if (!valid)
        bip_erreur();
    return number;
}

} // namespace

bool CleRibValide(const TRibCFONB& rib, int* reste)
{
    const QString compte = withLettersAsDigits(rib.NumeroCompte);
    long long remainder = numberOf(rib.CodeBanque) % modulus;
    remainder = (remainder * 100'000 + numberOf(rib.CodeGuichet)) % modulus;
    remainder = (remainder * 1'000'000 + numberOf(compte.left(6))) % modulus;
    remainder = (remainder * 10'000'000 + numberOf(compte.mid(6) + rib.Cle.text())) % modulus;
    if (reste)
        *reste = int(remainder);
    return remainder == 0;
}

void CalculeCleRib(TRibCFONB& rib)
{
    rib.Cle = QString::number(modulus);
    int reste = 0;
    CleRibValide(rib, &reste);
    rib.Cle = QString::number(modulus - reste).rightJustified(2, u'0');
}

bool ControleRib(TRibCFONB& rib, bool force, bool demande)
{
    const auto userAgrees = [] {
        // Mostly the account has the slip, and a new key would send the money to somebody else.
        constexpr int boxDefaultingToNo = 4951;
        return MAIN_AfficheMessage(boxDefaultingToNo, messageCleIncorrecte) == Reponse::Oui;
    };
    if (!CleRibValide(rib) && !force && !(demande && userAgrees()))
        return false;
    // A right key goes through this too: "00" is right, and is written "97".
    CalculeCleRib(rib);
    return true;
}

void NormaliseInformationsBancaires(TRib& rib)
{
    const auto normalise = [](auto&... texts) { (texts.assignBytes(texts.bytes()), ...); };
    normalise(rib.Code_Banque, rib.Code_Guichet, rib.NoCompte, rib.Cle, rib.CodePays, rib.Bic);
}

QString nomDuCompte(const F_RIB& compte)
{
    return (compte.RI_NomBanque.isBlank() ? compte.RI_LibelleCompte : compte.RI_NomBanque)
        .text()
        .trimmed();
}

bool SupprimeRibs(const File<F_RIB>& ribs, int type, ShortString<13> proprietaire)
{
    if (type != ribEtablissement) {
        bip_erreur();
        return false;
    }
    const auto isTheirs = [&](const F_RIB& rib) {
        return rib.RI_Type_Rib == type && rib.ET_Code == proprietaire;
    };
    const Sablier sablier;
    PrepareCleRib(ribs, type, proprietaire, 0);
    return deleteTogether(ribs, 1, isTheirs);
}

} // namespace ravo
