#include "core/payroll/employees/bank_details.h"

#include "core/database/company/bases.h"
#include "core/datamodel/tables/bank_accounts.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/payroll/constants/owner_files.h"
#include "core/runtime/interaction.h"
#include "core/runtime/text_forms.h"

namespace ravo {
namespace {

constexpr int groupLength = 4;
constexpr int ibanLength = 34;
constexpr int firstHalfLength = decltype(TRib::Code_Banque)::capacity;
constexpr int messageBicAutrePays = 458;
constexpr int messageSaisirBic = 465;
constexpr int messageBicConserve = 477;

bool isGroupZone(int zone)
{
    return zone >= ZoneBancaire::PremierGroupe && zone <= ZoneBancaire::DernierGroupe;
}

void clearAccountTexts(TRib& rib)
{
    rib.Code_Banque.clear();
    rib.Code_Guichet.clear();
    rib.NoCompte.clear();
    rib.Cle.clear();
}

// The country of an IBAN in the company's table: `actuel` when it is that one, else nothing when
// the table lacks it.
QString codeDuPays(const QString& iso, const QString& actuel)
{
    const auto tables = openFile<F_TAB>();
    if (TABLE_ChercheCode(tables, TypeTable::Pays, actuel) && tables->TA_CodeISO2.text() == iso)
        return actuel;
    for (const F_TAB& pays : records(tables, 1)) {
        if (TABLE_EstDeType(pays, TypeTable::Pays) && pays.TA_CodeISO2.text() == iso)
            return pays.TA_Code.text().trimmed();
    }
    return {};
}

// The RIB in a French IBAN; that of another country has none.
void takeRIB(TRibCFONB& cfonb, const QString& iban)
{
    constexpr int frenchLength = 27;
    const bool french = iban.startsWith("FR") || iban.startsWith("MC");
    const QString rib = french && iban.size() == frenchLength ? iban.mid(groupLength) : QString();
    qsizetype start = 0;
    for (const ValueRef& zone : {ValueRef(cfonb.CodeBanque), ValueRef(cfonb.CodeGuichet),
                                 ValueRef(cfonb.NumeroCompte), ValueRef(cfonb.Cle)}) {
        zone.setText(rib.mid(start, zone.capacity()));
        start += zone.capacity();
    }
}

// The code that begins the account; some countries have a shorter one.
QString codeDeLaBanque(const TRib& rib, const TRibCFONB& cfonb)
{
    return rib.Format == 1 ? rib.Code_Banque.text().mid(groupLength, cfonb.CodeBanque.capacity)
                           : cfonb.CodeBanque.text();
}

void padWithZeros(ValueRef value)
{
    const QString text = value.text().trimmed();
    if (!text.isEmpty())
        value.setText(text.rightJustified(value.capacity(), u'0'));
}

} // namespace

QString cleIBAN(const QString& pays, const QString& compte)
{
    if (pays.isEmpty())
        return {};
    int remainder = 0;
    for (const QChar character : (compte + pays + "00").toUpper()) {
        const char16_t code = character.unicode();
        if (code >= u'0' && code <= u'9')
            remainder = (remainder * 10 + code - u'0') % 97;
        else if (code >= u'A' && code <= u'Z')
            remainder = (remainder * 100 + code - u'A' + 10) % 97;
        else
            return {};
    }
    return zeroPadded(98 - remainder, 2);
}

QString ibanEnGroupes(const QString& iban)
{
    const QString packed = QString(iban).remove(u' ');
    QStringList groups;
    for (qsizetype start = 0; start < packed.size(); start += groupLength)
        groups << packed.mid(start, groupLength);
    return groups.join(' ');
}

QString ibanDuCompte(FileOwner& owner, TRib rib, TRibCFONB cfonb)
{
    TIBANClass compte(rib, cfonb);
    compte.ChargeCodePays(owner);
    compte.DecomposeIBAN();
    return compte.DonneIBANFormate();
}

TIBANClass::TIBANClass(TRib& rib, TRibCFONB& cfonb, int messageCle)
    : rib_(&rib), cfonb_(&cfonb), messageCle_(messageCle)
{
}

void TIBANClass::Rattache(TRib* rib, TRibCFONB* cfonb)
{
    rib_ = rib ? rib : rib_;
    cfonb_ = cfonb ? cfonb : cfonb_;
}

ValueRef TIBANClass::DonneZone(int zone)
{
    using namespace ZoneBancaire;
    switch (zone) {
    case CodeBanque:
        return cfonb_->CodeBanque;
    case CodeGuichet:
        return cfonb_->CodeGuichet;
    case NumeroCompte:
        return cfonb_->NumeroCompte;
    case CleRib:
        return cfonb_->Cle;
    case IbanFormate:
        return ibanFormate_;
    case Format:
        return rib_->Format;
    case Bic:
        return rib_->Bic;
    case Pays:
        return rib_->CodePays;
    default:
        return isGroupZone(zone) ? ValueRef(groupes_[zone - PremierGroupe]) : ValueRef();
    }
}

QString TIBANClass::storedIBAN() const
{
    return rib_->Code_Banque.text() + rib_->Code_Guichet.text();
}

void TIBANClass::FixeIBANTexte(const QString& iban)
{
    // Those of letters and web pages are parted by blanks of all kinds, dots or dashes.
    const QString packed =
        QString(iban).removeIf([](QChar character) { return !character.isLetterOrNumber(); });
    rib_->Code_Banque = packed;
    rib_->Code_Guichet = packed.mid(firstHalfLength);
}

void TIBANClass::PrendIBAN(const QString& iban)
{
    FixeFormatIBAN(true);
    FixeIBANTexte(iban.toUpper());
    DecomposeIBAN();
    takeRIB(*cfonb_, storedIBAN().trimmed());
    prendPays(storedIBAN().left(2));
}

void TIBANClass::prendPays(const QString& iso)
{
    if (!iso.isEmpty() && !rib_->CodePays.isBlank())
        rib_->CodePays = codeDuPays(iso, rib_->CodePays);
}

void TIBANClass::PrendRIB(FileOwner& owner)
{
    if (!DonneFormatIBAN())
        return;
    FixeFormatIBAN(false);
    ChargeCodePays(owner);
    if (codePays_ != u"MC") {
        codePays_ = "FR";
        prendPays(codePays_);
    }
    DecomposeIBAN();
    RecomposeIBAN(true);
    FixeFormatIBAN(true);
    DecomposeIBAN();
}

void TIBANClass::ChargeCodePays(FileOwner& owner)
{
    const File<F_TAB> tables = ownerFile<F_TAB>(owner);
    const bool known = TABLE_ChercheCode(tables, TypeTable::Pays, rib_->CodePays);
    codePays_ = known ? tables->TA_CodeISO2.text() : QString();
}

bool TIBANClass::hasAccountNumber() const
{
    return !cfonb_->CodeBanque.isBlank() && !cfonb_->CodeGuichet.isBlank() &&
           !cfonb_->NumeroCompte.isBlank();
}

void TIBANClass::DecomposeIBAN()
{
    QString head;
    QString account;
    if (DonneFormatIBAN()) {
        head = storedIBAN().left(groupLength);
        account = storedIBAN().mid(groupLength);
    } else {
        // What is left of an IBAN from before a change of format says nothing of this RIB.
        if (rib_->Code_Banque.size() == firstHalfLength)
            clearAccountTexts(*rib_);
        account = cfonb_->CodeBanque.text() + cfonb_->CodeGuichet.text() +
                  cfonb_->NumeroCompte.text() + cfonb_->Cle.text();
        if (hasAccountNumber())
            head = codePays_ + cleIBAN(codePays_, account);
    }

    groupes_[0] = head;
    for (int index = 1; index < groupCount; ++index)
        groupes_[index] = account.mid((index - 1) * groupLength, groupLength);
    ibanFormate_ = DonneIBANFormate();
}

void TIBANClass::RecomposeIBAN(bool versIBAN)
{
    if (versIBAN && !DonneFormatIBAN())
        FixeIBANTexte(DonneIBAN());
    else if (!versIBAN && DonneFormatIBAN())
        clearAccountTexts(*rib_);
}

QString TIBANClass::DonneIBANFormate() const
{
    if (!DonneFormatIBAN() && groupes_[0].size() < groupLength)
        return {};
    QStringList groups;
    for (const auto& groupe : groupes_) {
        if (!groupe.isEmpty())
            groups << groupe;
    }
    return groups.join(u' ');
}

QString TIBANClass::DonneIBAN() const
{
    return DonneIBANFormate().remove(u' ');
}

QString TIBANClass::DonneCleIBAN() const
{
    QString account;
    for (int index = 1; index < groupCount; ++index)
        account += group(index);
    return cleIBAN(codePays_, account);
}

bool TIBANClass::CleIBANCorrecte() const
{
    if (!DonneFormatIBAN() || DonneIBAN().isEmpty())
        return true;
    // The IBAN's own country counts too: it is part of what the digits protect.
    const QString pays = codePays_.isEmpty() ? group(0).left(2) : codePays_;
    const QString cle = cleIBAN(pays, DonneIBAN().mid(groupLength));
    return !cle.isEmpty() && group(0).toUpper() == pays.toUpper() + cle;
}

bool TIBANClass::ControleCleRIB()
{
    if (DonneFormatIBAN() || !hasAccountNumber())
        return true;
    const bool right = ControleRib(*cfonb_, cfonb_->Cle.isBlank(), true);
    DecomposeIBAN();
    return right;
}

TIBANClass::Controle TIBANClass::ControleCleIBAN()
{
    if (!ControleCleRIB())
        return Controle::Annule;
    if (CleIBANCorrecte())
        return Controle::Correct;
    const int answer = MAIN_AfficheMessage(Boite::Avertissement, messageCle_);
    return answer == Reponse::Annuler ? Controle::Annule : Controle::Conserve;
}

void TIBANClass::PlaceZone(int zone, const QString& texte)
{
    if (zone <= ZoneBancaire::CleRib) {
        DonneZone(zone).setText(texte);
    } else if (isGroupZone(zone)) {
        const int start = (zone - ZoneBancaire::PremierGroupe) * groupLength;
        QString iban = storedIBAN();
        FixeIBANTexte(iban.replace(std::min<qsizetype>(start, iban.size()), groupLength,
                                   texte.left(groupLength).toUpper())
                          .left(ibanLength));
        takeRIB(*cfonb_, storedIBAN().trimmed());
    }
}

void TIBANClass::ChangeZone(int zone, const QString& texte)
{
    PlaceZone(zone, texte);
    DecomposeIBAN();
}

bool TIBANClass::isEmpty() const
{
    return storedIBAN().trimmed().isEmpty() && cfonb_->CodeBanque.isBlank() &&
           cfonb_->CodeGuichet.isBlank() && cfonb_->NumeroCompte.isBlank();
}

Answer TIBANClass::displayState(int zone)
{
    DecomposeIBAN();
    if (!isGroupZone(zone))
        return Answer::Yes;
    const int index = zone - ZoneBancaire::PremierGroupe;
    const bool reachable = index == 0 || groupes_[index - 1].size() == groupLength;
    const bool chosen = DonneFormatIBAN() || (index == 0 && isEmpty());
    return chosen && reachable ? Answer::Yes : Answer::Disabled;
}

Answer TIBANClass::ControleZoneIBAN(FieldCall& call)
{
    const int zone = call.field.CodeChamp;
    if (call.displaying())
        return displayState(zone);
    if (!call.validating())
        return Answer::Yes;

    if (zone < ZoneBancaire::CleRib)
        padWithZeros(call.value);
    if (isGroupZone(zone)) {
        if (displayState(zone) == Answer::Disabled)
            return DonneFormatIBAN() && !call.value.text().isEmpty() ? Answer::No
                                                                     : Answer::YesRedisplay;
        // A short group would shift all those that follow.
        const int next = zone - ZoneBancaire::PremierGroupe + 1;
        if (next < groupCount && !groupes_[next].isEmpty() &&
            call.value.text().remove(u' ').size() < groupLength)
            return Answer::No;
        call.value.setText(call.value.text().toUpper());
        // Typed first, it is what he has.
        if (!isBlank(call.value.text()))
            FixeFormatIBAN(true);
    }
    ChangeZone(zone, call.value.text());
    return Answer::YesRedisplay;
}

Answer TIBANClass::GereChampRIB(FieldCall& call)
{
    if (call.displaying())
        return displayState(call.field.CodeChamp);

    const bool fillsIn = call.entering() && call.value.text().isEmpty();
    if (!call.validating() && !(fillsIn && hasAccountNumber()))
        return Answer::Yes;

    if (hasAccountNumber()) {
        padWithZeros(call.value);
        TRibCFONB checked = *cfonb_;
        checked.Cle = call.value.text();
        ControleRib(checked, fillsIn, !fillsIn);
        call.value.setText(checked.Cle.text());
    }
    ChangeZone(ZoneBancaire::CleRib, call.value.text());
    return Answer::YesRedisplay;
}

bool bicExige(const QString& iban)
{
    constexpr QStringView sansBic = u"AT BE BG CY CZ DE DK EE ES FI FR GR HR HU IE IS IT LI LT LU "
                                    u"LV MT NL NO PL PT RO SE SI SK";
    const QString pays = iban.left(2).toUpper();
    return pays.size() != 2 || !sansBic.contains(pays);
}

bool ControleCoherenceIBAN(const TIBANClass& compte, const QString& bic)
{
    if (!compte.DonneFormatIBAN())
        return true;
    if (isBlank(bic))
        return !bicExige(compte.DonneIBAN()) ||
               MAIN_AfficheMessage(Boite::Question, messageSaisirBic) != Reponse::Oui;
    const QString pays =
        compte.codePays().isEmpty() ? compte.DonneIBAN().left(2) : compte.codePays();
    if (bic.mid(4, 2).compare(pays, Qt::CaseInsensitive) == 0)
        return true;
    MAIN_AfficheMessage(Boite::Information, messageBicAutrePays);
    return false;
}

bool gardeLeBicDAvant(const TRib& rib, const TRibCFONB& cfonb, const TRib& avant,
                      const TRibCFONB& cfonbAvant)
{
    const QString banque = codeDeLaBanque(rib, cfonb);
    const QString ancienne = codeDeLaBanque(avant, cfonbAvant);
    return !isBlank(banque) && !isBlank(ancienne) && banque != ancienne && !rib.Bic.isBlank() &&
           rib.Bic == avant.Bic;
}

bool ControleBicConserve(const TRib& rib, const TRibCFONB& cfonb, const TRib& avant,
                         const TRibCFONB& cfonbAvant)
{
    return !gardeLeBicDAvant(rib, cfonb, avant, cfonbAvant) ||
           MAIN_AfficheMessage(Boite::Question, messageBicConserve, rib.Bic) == Reponse::Oui;
}

} // namespace ravo
