#include "features/time/parameters/overtime_pages.h"

#include "core/datamodel/sheets/default_sheets.h"
#include "core/payroll/events/period_rules.h"
#include "core/runtime/texts.h"
#include "core/runtime/time_units.h"
#include "features/parameters/constants/constant_codes.h"
#include "features/time/parameters/group_record.h"
#include "features/time/parameters/nature_fields.h"
#include "features/time/parameters/period_fields.h"
#include "features/time/parameters/time_fields.h"
#include "toolkit/common/coded_record.h"
#include "toolkit/common/computed_texts.h"

namespace ravo {

namespace {

constexpr int ecranHeuresSup = 875;
constexpr int fonctionCreation = 2507;
enum Groupe { NaturesDuRepos = 218, Seuil };
enum Champ { Valeur = 196, Nature, Reaffiche, PeriodeInterdite };

class FicheHeuresSup : public FicheDeGroupe<F_PARFOR_GHR_PHS> {
public:
    explicit FicheHeuresSup(const OptionsFiche& options) : FicheDeGroupe(options, fonctionCreation)
    {
        whileSaving([this] { return writeRest(); });
        afterClosing([this](CommandCall& call) {
            if (call.outcome == Outcome::Done)
                stored_ = repos_;
        });
    }

private:
    void newRecord() override
    {
        if (!copying())
            fiche.GH_ = heuresSupParDefaut().GH_;
        FicheDeGroupe::newRecord();
    }

    void recordLoaded() override
    {
        FicheDeGroupe::recordLoaded();
        if (creating() && !copying())
            repos_ = reposParDefaut();
        else
            Get_PARFOR(numeroLu(), repos_);
        stored_ = repos_;
    }

    bool complete() override { return pages_.completes(); }
    bool companionChanged() override { return repos_ != stored_; }

    bool writeRest()
    {
        const auto file = files().add<F_PARFOR_GHR_PRC>();
        PARFOR_PrepareCleGHRPRC(*file, numero());
        const bool exists = found(SCHERCHER(file, 1));
        if (!exists)
            PARFOR_PrepareCleGHRPRC(*file, numero());
        file->GR_ = repos_.GR_;
        return ravo::written(exists ? SMODIFIER(file) : SCREER(file));
    }

    F_PARFOR_GHR_PRC repos_;
    F_PARFOR_GHR_PRC stored_;
    PagesHeuresSup pages_{*this, fiche, repos_};
};

} // namespace

void declareRegleDeFin(ContexteEcran& contexte, Byte& regle, Byte& rang)
{
    contexte.onValidate(regle, [&regle, &rang](FieldCall& call) {
        if (!call.changed())
            return Answer::Yes;
        rang = Byte(EVT_ConvertitRang(rang, RegleDeFin(regle), RegleDeFin(call.value.integer())));
        return Answer::YesRedisplay;
    });
    champSi(
        contexte, rang, [&regle] { return EVT_DernierRang(RegleDeFin(regle)) != 0; },
        [&regle](FieldCall& call) {
            const int highest = EVT_DernierRang(RegleDeFin(regle));
            return !call.changed() || (call.value.integer() >= 1 && call.value.integer() <= highest)
                       ? Answer::Yes
                       : refuseAvec(call, programText(u"TPSRAN").arg(highest));
        });
}

bool checkRegleDeFin(int regle, int rang)
{
    const int highest = EVT_DernierRang(RegleDeFin(regle));
    if (highest == 0 || (rang >= 1 && rang <= highest))
        return true;
    MAIN_AfficheBoite(Boite::Information, programText(u"TPSREG"),
                      programText(u"TPSRAN").arg(highest));
    return false;
}

PagesHeuresSup::PagesHeuresSup(ContexteEcran& contexte, F_PARFOR_GHR_PHS& heuresSup,
                               F_PARFOR_GHR_PRC& repos)
    : heures_(heuresSup.GH_.GHR_ParametresHS_), repos_(repos.GR_.RC_),
      seuils_(
          contexte, 6, [this] { return int(heures_.Seuils_.size()); }, [](int) {})
{
    contexte.bindRecord(heuresSup, "hs");
    contexte.bindRecord(repos, "rc");
    contexte.onValidate(Valeur, [](FieldCall& call) { return CST_ControleCodeConstante(call); });
    contexte.onValidate(Nature, [](FieldCall& call) { return saisieNature(call); });
    contexte.onField(Reaffiche, reaffiche);
    declareThresholds(contexte);
    declareRest(contexte);
}

void PagesHeuresSup::declareThresholds(ContexteEcran& contexte)
{
    declareRegleDeFin(contexte, heures_.DateFinCalcul, heures_.JourSemaineCalcul);
    champSi(contexte, heures_.NbSemaines,
            [this] { return Periodicite(heures_.PeriodiciteDeCalcul) == Periodicite::Semaine; });
    champSi(contexte, heures_.DateCloture, [this] { return hasSeveralWeeks(); });
    contexte.bindGroup(Seuil, [this](int numero) {
        auto& seuil = heures_.Seuils_[seuils_.current()];
        if (numero == 2)
            nature_ = intituleNature(seuil.NatureEvenement);
        return std::array<ValueRef, 5>{seuil.NatureEvenement, nature_, seuil.SeuilMini,
                                       seuil.SeuilMaxi, seuil.CstCalcul}[numero - 1];
    });
}

void PagesHeuresSup::declareRest(ContexteEcran& contexte)
{
    declareRegleDeFin(contexte, repos_.DateFinCalcul, repos_.JSemaineCalcul);
    champSi(contexte, repos_.NbSemaines,
            [this] { return Periodicite(repos_.PeriodiciteCalcul) == Periodicite::Semaine; });
    bindTexts(contexte, NaturesDuRepos, [this](int numero) {
        return intituleNature(numero == 1 ? repos_.HReposAcquis : repos_.JReposAcquis);
    });
    champSi(
        contexte, repos_.NatureEvenement, [this] { return repos_.SuppressionJApresDelai; },
        [](FieldCall& call) { return saisieNature(call); });
    champSi(
        contexte, PeriodeInterdite, [this] { return repos_.Periodes_Interdites; },
        [this](FieldCall& call) {
            for (auto [debut, fin] :
                 {std::tie(repos_.Date_InterditInf1, repos_.Date_InterditSup1),
                  std::tie(repos_.Date_InterditInf2, repos_.Date_InterditSup2)}) {
                if (call.field.donnee == ValueRef(fin))
                    return debut == 0 ? Answer::Yes : saisieFin(call, debut);
                if (call.field.donnee != ValueRef(debut))
                    continue;
                const auto jour = DayNumber(call.value.integer());
                fin = jour == 0 ? jour : std::max(fin.get(), jour);
            }
            return reaffiche(call);
        });
}

bool PagesHeuresSup::hasSeveralWeeks() const
{
    return Periodicite(heures_.PeriodiciteDeCalcul) == Periodicite::Semaine &&
           heures_.NbSemaines > 1;
}

// Which weeks go together decides what is overtime, and nothing else tells it.
bool PagesHeuresSup::tellsItsWeeks() const
{
    const bool surUnAn =
        estUneMoyenneSurUnAn({Periodicite(heures_.PeriodiciteDeCalcul), heures_.NbSemaines});
    if (!surUnAn && (!hasSeveralWeeks() || heures_.DateCloture != 0))
        return true;
    MAIN_AfficheBoite(Boite::Information, programText(surUnAn ? u"TPSENA" : u"TPSENS"));
    return false;
}

bool PagesHeuresSup::completes() const
{
    if (!repos_.SuppressionJApresDelai)
        repos_.NatureEvenement.clear();
    if (!repos_.Periodes_Interdites)
        repos_.Date_InterditInf1 = repos_.Date_InterditSup1 = repos_.Date_InterditInf2 =
            repos_.Date_InterditSup2 = 0;
    return checkRegleDeFin(heures_.DateFinCalcul, heures_.JourSemaineCalcul) &&
           checkRegleDeFin(repos_.DateFinCalcul, repos_.JSemaineCalcul) && tellsItsWeeks();
}

void openHeuresSup(const OptionsFiche& options)
{
    openFiche<FicheHeuresSup>(ecranHeuresSup, options);
}

} // namespace ravo
