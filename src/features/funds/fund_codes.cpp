// A fund's DUCS and break codes, and the form that they take. Once there are codes, the form may
// only be widened.
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/parameters/fund_dependents.h"
#include "core/platform/switches.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "features/company/tables/code_table_screens.h"
#include "features/funds/fund_record.h"
#include "features/funds/funds.h"
#include "toolkit/windows/screen_services.h"

namespace ravo {
namespace {

constexpr int champBoutons = 2;
enum CommandeCodes { CodesDucs = 200, CodesDeRupture = 201, Format = 202 };

constexpr int boiteFormat = 1359;
constexpr int messageNouveauFormat = 18;
constexpr int messageEnregistrerDAbord = 77;
constexpr int messageCopierCodes = 196;
constexpr int messageFormatIncompatible = 457;
constexpr int messageFormatInvalide = 736;
constexpr int messageRacineTropLongue = 737;

Answer refuse(int message)
{
    MAIN_AfficheMessage(Boite::Information, message);
    return Answer::No;
}

bool widens(const QString& nouvelle, const QString& ancienne)
{
    return std::ranges::equal(nouvelle, ancienne,
                              [](QChar n, QChar a) { return n == a || n == u'A'; });
}

bool fits(QChar remplissage, QChar lettre)
{
    return remplissage == u' ' || (remplissage.isDigit() && lettre != u'L') ||
           (remplissage.isLetter() && lettre != u'E');
}

} // namespace

void FicheCaisse::declareCodes()
{
    auto& code = fiche.KE_DUCS_.Code;
    onField(code.Forme, [&, this](FieldCall& call) {
        if (call.validating())
            return takeForme(call);
        const bool canWiden = code.Forme.text().contains(u'E') || code.Forme.text().contains(u'L');
        return canWiden || !codesExistants_ ? Answer::Yes : Answer::Disabled;
    });
    enabledIf(code.Justification, [this] { return !codesExistants_; });
    for (const auto& [remplissage, lettre] :
         {std::pair{&code._Numerique, u'E'}, {&code._Alphabetique, u'L'}, {&code._Alphanum, u'A'}})
        onField(*remplissage, [&, this, lettre = QChar(lettre)](FieldCall& call) {
            if (call.validating()) {
                const QString typed = call.value.text().leftJustified(1);
                return yesIf(call.value.setText(typed) && fits(typed.front(), lettre));
            }
            if (!code.Forme.text().contains(lettre))
                return Answer::Hidden;
            return codesExistants_ ? Answer::Disabled : Answer::Yes;
        });
    onValidate(fiche.KE_DUCS_.Racine, [&](FieldCall& call) {
        return call.value.integer() <= code.Longueur ? Answer::Yes
                                                     : refuse(messageRacineTropLongue);
    });

    const auto declare = [this](int commande, std::function<void()> action) {
        FIN_STD_DeclareCommande(commande, [=] {
            action();
            return ScreenAnswer::Redisplay;
        });
    };
    onField(champBoutons, {.display = [this](FieldCall&) {
                for (const int commande : {CodesDucs, CodesDeRupture})
                    SUNT_ActiveBouton(modifiable(), commande);
                return Answer::Yes;
            }});
    attachField(FieldKind::None, champBoutons);
    declare(CodesDucs, [this] { manageCodes(TypeTable::CodeDUCS); });
    declare(CodesDeRupture, [this] { manageCodes(TypeTable::RuptureDUCS); });
    declare(Format, [this] { changeFormat(); });
}

Answer FicheCaisse::takeForme(FieldCall& call)
{
    const QString forme = call.value.text().trimmed();
    if (forme.isEmpty() ||
        !std::ranges::all_of(forme, [](QChar c) { return QStringView(u"AEL").contains(c); }))
        return refuse(messageFormatInvalide);
    auto& code = fiche.KE_DUCS_.Code;
    for (const auto& [lettre, remplissage] : {std::pair{u'A', &code._Alphanum},
                                              {u'E', &code._Numerique},
                                              {u'L', &code._Alphabetique}}) {
        if (!forme.contains(lettre))
            *remplissage = ' ';
    }
    code.Longueur = Byte(forme.size());
    if (call.changed())
        fiche.KE_DucsV2.P_.NonImprimables = 0;
    return Answer::YesRedisplay;
}

void FicheCaisse::askCopieDesCodes()
{
    copieDemandee_ = creating() && fiche.KE_Code != 0 && caisseADesCodes(source_) &&
                     !caisseADesCodes(fiche.KE_Code) &&
                     MAIN_AfficheMessage(Boite::Question, messageCopierCodes) == Reponse::Oui;
}

// Ahead of the fund itself, because the user wants to see them.
void FicheCaisse::copyAllCodes()
{
    askCopieDesCodes();
    if (!std::exchange(copieDemandee_, false))
        return;
    provisoire_ = fiche.KE_Code;
    Transaction transaction;
    if (!copyCodesDeLaCaisse(source_, provisoire_) || !transaction.commit()) {
        transaction.rollback();
        MAIN_AfficheBoite(Boite::Fiche, programText(u"FSSECR"));
    }
}

void FicheCaisse::manageCodes(int type)
{
    if (!modifiable() || !requireCode())
        return;
    copyAllCodes();
    if (formatChange_ && !diagnosticMode()) {
        MAIN_AfficheMessage(Boite::Information, messageEnregistrerDAbord);
        return;
    }
    if (fiche.KE_DUCS_.Code.Forme.isEmpty() && !diagnosticMode()) {
        changeFormat();
        return;
    }
    provisoire_ = creating() ? fiche.KE_Code.get() : 0;
    TAB_L_GereCodes({.type = type, .caisse = fiche.KE_Code, .masque = masqueDesCodesDucs(fiche)});

    auto& code = fiche.KE_DUCS_.Code;
    if (!caisseADesCodes(fiche.KE_Code)) {
        code._Numerique = code._Alphanum = code._Alphabetique = ' ';
        code.Justification = 0;
        formatChange_ = !creating() && fichier->KE_DUCS_.Code.Justification != 0;
    }
}

void FicheCaisse::changeFormat()
{
    copyAllCodes();
    codesExistants_ = !diagnosticMode() && caisseADesCodes(fiche.KE_Code);
    const F_KES before = fiche;
    const auto& code = fiche.KE_DUCS_.Code;
    if (!sousEcran(FormatDesCodes) || creating() ||
        std::memcmp(&code, &before.KE_DUCS_.Code, sizeof code) == 0)
        return;

    bool kept = !codesExistants_;
    if (codesExistants_ && !widens(code.Forme, fichier->KE_DUCS_.Code.Forme))
        MAIN_AfficheMessage(Boite::Information, messageFormatIncompatible);
    else if (codesExistants_)
        kept = MAIN_AfficheMessage(boiteFormat, messageNouveauFormat) == Reponse::Oui;
    if (kept)
        formatChange_ = true;
    else
        fiche = before;
}

} // namespace ravo
