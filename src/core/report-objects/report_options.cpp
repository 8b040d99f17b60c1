// The options that reports share, and the handlers of their fields on a screen.
#include "core/report-objects/employee_report.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/company/run_mode.h"
#include "core/datamodel/tables/postal_address.h"
#include "core/forms/pushed_end.h"
#include "core/session/choosers.h"

namespace ravo {

namespace {

// Beside their names, these have the numbers that report templates store.
enum Champ {
    Titre = 1,
    TextePeriode = 16,
    DebutEdition = 55,
    FinEdition = 59,
    DebutColonne = 81,
    FinColonne = 89,
};

enum Handler {
    SaisieDebut = 47,
    SaisieFin = 48,
    SaisieMode = 49,
    SaisieExercice = 68,
    SaisieCaisse = 70,
    SaisieDejaTransferes = 201,
};

} // namespace

ValueRef TObjetEditionGA::commonValue(const DescripteurChamp& champ)
{
    const Colonne* shown = colonneDe(champ);
    switch (champ.CodeChamp) {
    case Titre:
        return titre;
    case TextePeriode:
        return computed_["periode"](champ);
    case DebutEdition:
        return debut;
    case FinEdition:
        return fin;
    case DebutColonne:
        return shownDay_ = shown ? shown->periode.debut : 0;
    case FinColonne:
        return shownDay_ = shown ? shown->periode.fin : 0;
    default:
        return {};
    }
}

void TObjetEditionGA::declareOptionFields()
{
    const std::pair<const char*, ValueRef> values[] = {{"titre", titre},
                                                       {"sousTitre", sousTitre},
                                                       {"modePeriode", modePeriode},
                                                       {"debut", debut},
                                                       {"fin", fin},
                                                       {"historique", historique},
                                                       {"lignesAZero", lignesAZero},
                                                       {"premiereCaisse", premiereCaisse},
                                                       {"derniereCaisse", derniereCaisse},
                                                       {"exercice", exercice},
                                                       {"exerciceCompare", exerciceCompare},
                                                       {"montantCourant", montantCourant},
                                                       {"dejaTransferes", dejaTransferes}};
    for (const auto& [name, value] : values)
        bind(name, value);
    bindComputed("periode", [this] { return libelleDePeriode(periode()); });
    bindComputed("niveaux", [this] { return describeLevels(); });
    // Under the company's name, which its only establishment often bears.
    bindComputed("adresseEmployeur", [this] {
        const QString site = etablissement->ET_Intitule.text().trimmed();
        const bool isCompany = site == parametresSociete().PS_Raison.text().trimmed();
        return adressePostale(etablissement->ET_Adr, isCompany ? QString() : site);
    });
    bindRecord(shownEmployee_, "colonne");
    bind("periodeColonne", shownPeriod_);

    onField(SaisieDebut, [this, finPoussee = std::make_shared<PushedEnd>()](FieldCall& call) {
        const Answer answer = editsPeriodBound(call);
        if (call.validating() && call.changed())
            finPoussee->follow(DayNumber(call.value.integer()), fin);
        return answer;
    });
    onField(SaisieFin, [this](FieldCall& call) { return editsPeriodBound(call); });
    onValidate(SaisieMode, [this](FieldCall& call) { return changesPeriodMode(call); });
    onField(SaisieExercice, [this](FieldCall& call) {
        if (call.validating())
            call.field.donnee.setNumber(call.value.number());
        setPeriodeDesExercices();
        return call.validating() ? Answer::YesRedisplay : Answer::Yes;
    });
    onValidate(SaisieCaisse, [this](FieldCall& call) { return changesFundBound(call); });
    onValidate(SaisieDejaTransferes, [](FieldCall&) { return Answer::YesRedisplay; });
}

Answer TObjetEditionGA::editsPeriodBound(FieldCall& call)
{
    const bool isStart = call.field.NoFonction == SaisieDebut;
    if (!call.validating()) {
        if (debut == 0 && fin == 0 && !EstModeTraitementLot())
            CalculePeriodeParDefaut();
        const bool typed =
            modePeriode == ModePeriode::Dates || traits.ecritures || traits.datesLibres;
        const bool fixed = (traits.exerciceParDossier && EstModeTraitementLot()) ||
                           (isStart && traits.ecritures && !dejaTransferes);
        return typed && !fixed ? Answer::Yes : call.displaying() ? Answer::Disabled : Answer::No;
    }
    if (!call.changed())
        return Answer::Yes;

    const DayNumber day = DayNumber(call.value.integer());
    if (!isStart && day != 0 && isBefore(day, debut)) {
        if (!traits.ecritures)
            return Answer::No;
        debut = DonneDebutDeMois(day);
    }
    // A period that was typed is not computed again.
    modePeriode = ModePeriode::Dates;
    selectionModifiee();
    return Answer::YesRedisplay;
}

Answer TObjetEditionGA::changesPeriodMode(FieldCall& call)
{
    if (!call.changed())
        return Answer::Yes;
    modePeriode = ModePeriode(call.value.integer());
    selectionModifiee();
    const bool dates = modePeriode == ModePeriode::Dates;
    if (EstModeTraitementLot() ? !dates
                               : traits.exerciceAPart && modePeriode == ModePeriode::Exercice)
        setPeriode({});
    else if (!EstModeTraitementLot())
        CalculePeriodeParDefaut();
    historique |= dates && !traits.horsPaie;
    return Answer::YesRedisplay;
}

void TObjetEditionGA::setPeriodeDesExercices()
{
    std::vector<int> chosen{exercice, exerciceCompare};
    std::erase(chosen, sansExercice);
    if (chosen.empty())
        return;
    const auto [latest, earliest] = std::ranges::minmax(chosen);
    modePeriode = ModePeriode::Dates;
    setPeriode({anneeDePaie(earliest).debut, anneeDePaie(latest).fin});
}

Answer TObjetEditionGA::changesFundBound(FieldCall& call)
{
    const bool upper = call.field.donnee == ValueRef(derniereCaisse);
    if (call.zoom()) {
        FileOwner apart;
        int code = upper ? premiereCaisse : 0;
        if (EstModeTraitementLot() ||
            !hasCode(ChoisitCodeParNature(
                {.owner = apart, .nature = NatureCode::Caisse, .code = code, .liste = true})))
            return Answer::No;
        call.value.setNumber(code);
    }
    const int code = int(call.value.integer());
    if (upper && code != 0 && code < premiereCaisse)
        return Answer::NoRedisplay;
    if (!upper && derniereCaisse != 0)
        derniereCaisse = std::max(derniereCaisse, code);
    if (traits.caissesChoisissent && call.changed())
        selectionModifiee();
    return Answer::YesRedisplay;
}

} // namespace ravo
