#include "features/time/parameters/time_fields.h"

#include "core/database/company/bases.h"
#include "core/datamodel/events/event_creation.h"
#include "core/datamodel/helpers/any_record.h"
#include "core/datamodel/records/F_PARFOR_GHR_TST.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/forms/input_masks.h"
#include "core/payroll/events/event_records.h"
#include "core/payroll/events/time_generation.h"
#include "core/payroll/events/time_tables.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/fields/choices/choice_fields.h"
#include "toolkit/windows/hint.h"
#include "toolkit/windows/screen_window.h"

namespace ravo {

namespace {

constexpr int Types = 10;
constexpr int SubTypesOffered = 5;

QString titleOr(const QString& title, QStringView key, int number)
{
    return title.trimmed().isEmpty() ? programText(key).arg(number) : title;
}

} // namespace

Answer refuseAvec(const FieldCall& call, const QString& raison)
{
    bip_erreur();
    const TEditChamps* control = call.field.controle;
    if (const QWidget* about = control ? control : static_cast<QWidget*>(TMyMDIChild::current()))
        showHint(*about, raison);
    return Answer::No;
}

Answer reaffiche(FieldCall& call)
{
    return call.validating() && call.changed() ? Answer::YesRedisplay : Answer::Yes;
}

void champSi(ContexteEcran& contexte, const FieldKey& champ, std::function<bool()> ouvert,
             FieldHandler valide)
{
    contexte.onField(
        champ, {.display = [=](FieldCall&) { return ouvert() ? Answer::Yes : Answer::Disabled; },
                .enter = [=](FieldCall&) { return yesIf(ouvert()); },
                .validate = std::move(valide)});
}

std::optional<F_GHR> readItsNature(const QString& code)
{
    const auto natures = openFile<F_GHR>();
    return natures && !code.isEmpty() && readNature(natures, code) ? std::optional(*natures)
                                                                   : std::nullopt;
}

QString intituleNature(const QString& code)
{
    return readItsNature(code).value_or(F_GHR()).NE_Intitule;
}

Answer saisieNature(FieldCall& call, const FiltreNature& filtre)
{
    if (!needsCheck(call))
        return Answer::Yes;
    const QString typed = call.value.text().trimmed();
    call.value.setText(typed.isEmpty() ? typed
                                       : typed.rightJustified(F_GHR().NE_Code.capacity, '0'));
    FileOwner apart;
    const auto nature = apart.files().add<F_GHR>();
    const IssueCode issue =
        ChoisitCodeParNature({.owner = apart,
                              .nature = NatureCode::NatureEvenement,
                              .code = call.value,
                              .liste = call.zoom(),
                              .accepte = [&] { return !filtre || filtre(*nature); }});
    return issue == IssueCode::Refuse ? Answer::No : Answer::YesRedisplay;
}

void offreLesTypes(const FieldCall& call)
{
    QStringList lines{programText(u"TPSAUC")};
    for (int numero = 1; numero <= Types; ++numero) {
        F_PARFOR_GHR_TST type;
        Get_PARFOR(numero, type);
        lines << titleOr(type.TT_.SousType.Libelle, u"TPSTYP", numero);
    }
    FixeLignesCombo(call.field, lines);
}

QString libelleSousType(int numero, int sousType)
{
    F_PARFOR_GHR_TST type;
    const auto& sousTypes = type.TT_.SousType.SousTypes;
    if (!Get_PARFOR(numero, type) || sousType < 1 || sousType > int(sousTypes.size()))
        return {};
    return titleOr(sousTypes[sousType - 1].Libelle, u"TPSSTY", sousType);
}

void offreLesSousTypes(const FieldCall& call, int type, const QString& premier)
{
    QStringList lines{premier};
    for (int sousType = 1; type != 0 && sousType <= SubTypesOffered; ++sousType)
        lines << libelleSousType(type, sousType);
    FixeLignesCombo(call.field, lines);
}

std::optional<QString> codeDeTableTemps(int genre, const QString& saisi)
{
    if (saisi.trimmed().isEmpty())
        return QString();
    definitMasqueTableTemps(genre);
    const MasqueSaisie masque = MASQUE_Lit(masqueDesCodes);
    const std::optional<QString> arranged = masque.arrange(saisi.trimmed());
    if (!arranged)
        return std::nullopt;
    return masque.complete(*arranged, false, F_GHRTAB().GT_Code.capacity);
}

Answer saisieTableTemps(FieldCall& call, int genre)
{
    if (needsCheck(call))
        call.value.setText(codeDeTableTemps(genre, call.value.text()).value_or(call.value.text()));
    return controlCode(call, NatureCode::TableEvenements, genre);
}

QString intituleTableTemps(int genre, const QString& code)
{
    return readTableTemps(genre, code).value_or(F_GHRTAB()).GT_Intitule;
}

QString titreAffectation(int rang)
{
    return parametresTemps().TitresAffectations[rang].text().trimmed();
}

QString intituleRubrique(int code)
{
    const auto rubriques = openFile<F_RUB>();
    PrepareCleRubrique(*rubriques, code);
    return code != 0 && found(SCHERCHER(rubriques, 2)) ? rubriques->RU_Intitule.text() : QString();
}

void annoncePlanningsGeneres()
{
    if (quelquUnADesJoursGeneres())
        MAIN_AfficheBoite(Boite::Information, programText(u"TPSGEN"));
}

bool desMoisSontPayes()
{
    return anyRecord<F_RENSSAL>(
        [](const F_RENSSAL& fiche) { return fiche.FP_Salaire_.DateDeCloture != 0; });
}

Answer saisieDebut(FieldCall& call, Day& fin, PushedEnd& poussee)
{
    if (!call.changed())
        return Answer::Yes;
    if (call.value.integer() == 0)
        return refuseAvec(call, programText(u"TPSDAT"));
    poussee.follow(DayNumber(call.value.integer()), fin);
    return Answer::YesRedisplay;
}

Answer saisieFin(FieldCall& call, DayNumber debut)
{
    if (!call.changed())
        return Answer::Yes;
    if (call.value.integer() == 0 || call.value.integer() < debut)
        return refuseAvec(call, programText(call.value.integer() == 0 ? u"TPSDAT" : u"TPSFIN"));
    return Answer::YesRedisplay;
}

} // namespace ravo
