// The weekly grid on the screen, and the generator of the same hours over a period.
#include "features/time/parameters/period_fields.h"
#include "features/time/parameters/time_fields.h"
#include "features/time/planning/working_time.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/company/company_folders.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/forms/user_settings.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/events/absence_checks.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/week_grid.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/runtime/time_units.h"
#include "features/parameters/constants/constant_codes.h"
#include "features/time/parameters/natures.h"
#include "features/time/planning/shown_employee.h"
#include "toolkit/common/chosen_employees.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/computed_texts.h"
#include "toolkit/fields/constant_values.h"
#include "toolkit/fields/grids/list_grid.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/standard/standard_screen.h"
#include "toolkit/windows/command_states.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {

namespace {

enum Ecran { GrillePrevue = 899, Generateur = 1048, GrilleReelle = 1095 };
enum Groupe { Valeurs = 210, Confirmes, Erreurs, Textes };
enum Champ { Cellule = 20, JourConforme = 100 };
enum Action { Retablir = 220, SemainePrecedente, SemaineSuivante, Recalculer, Generer };

bool isTimeOfADay(double hours)
{
    return hours >= 0 && hours <= 24;
}

// --- The generator

class DemandeDeGeneration : public ContexteStandard {
public:
    explicit DemandeDeGeneration(const GenerationSurPeriode& propose) : demande(propose)
    {
        debut_ = propose.periode.debut;
        fin_ = propose.periode.fin;
        pas_ = Byte(propose.pas);
        exclus_ = Byte(propose.exclus);
        bind("nature", demande.nature);
        bind("nombre", demande.nombre);
        bind("debut", debut_);
        bind("fin", fin_);
        bind("pas", pas_);
        bind("jours", ValueRef(demande.joursDeSemaine));
        bind("exclus", exclus_);
        bindTexts(*this, Textes, [this](int) { return intituleNature(demande.nature); });
        bind("heureDebut", heureDebut_);
        bind("heureFin", heureFin_);
        bind("motif", demande.motif);
        onValidate(demande.nature, [this](FieldCall& call) {
            const Answer answer = saisieNature(call, [](const F_GHR& nature) {
                const auto& options = nature.NE_BaseDeCalcul;
                return options.test(OptionNature::DansLaGrille) &&
                       !options.test(OptionNature::AbsenceReelle) &&
                       !options.test(OptionNature::AbsencePrevue);
            });
            const auto nature = readItsNature(call.value.text());
            if (nature && accepts(answer) && call.changed())
                demande.motif = nature->TA_MotifArret;
            return answer;
        });
        visibleIf(Horaires, [this] { return demande.nature == parametresTemps().NatureHTrav; });
        onField(demande.motif, {.display =
                                    [this](FieldCall&) {
                                        const auto nature = readItsNature(demande.nature);
                                        return nature && nature->NE_SaisieMotifArret >= MotifSaisi
                                                   ? Answer::Yes
                                                   : Answer::Hidden;
                                    },
                                .validate =
                                    [](FieldCall& call) {
                                        constexpr int tableMotifs = 0;
                                        return controlCode(call, NatureCode::CodeTable,
                                                           tableMotifs);
                                    }});
        onField(demande.nombre,
                {.display =
                     [this](FieldCall& call) {
                         montreTitreDuCode(call.field, intituleConstante(demande.nombre));
                         return Answer::Yes;
                     },
                 .validate =
                     [](FieldCall& call) {
                         const Operand& typed = *call.value.operand();
                         if (!call.zoom() && !typed.isCode() && !isTimeOfADay(typed.value()))
                             return refuseAvec(call, programText(u"TPS24H"));
                         return CST_ControleCodeConstante(call);
                     }});
        onValidate(debut_, [this](FieldCall& call) { return saisieDebut(call, fin_, poussee_); });
        onValidate(fin_, [this](FieldCall& call) { return saisieFin(call, debut_); });
        FIN_STD_DeclareCommande(Commande::Valider, [this] {
            if (!demande.nature.isBlank() && !demande.joursDeSemaine.isEmpty())
                return ScreenAnswer::Close;
            bip_erreur();
            return ScreenAnswer::Stay;
        });
        FIN_STD_DeclareCommande(Commande::Fermer, [] { return ScreenAnswer::Close; });
    }

    GenerationSurPeriode demande;

    void complete()
    {
        demande.periode = {debut_, fin_};
        demande.pas = pas_;
        demande.exclus = GenerationSurPeriode::Exclus(exclus_);
        demande.heureDebut = heureDebut_;
        demande.heureFin = heureFin_;
    }

private:
    enum Champ { Horaires = 205 };

    Day debut_;
    Day fin_;
    PushedEnd poussee_;
    Byte pas_ = 1;
    Byte exclus_ = 0;
    Int16 heureDebut_;
    Int16 heureFin_;
};

std::optional<GenerationSurPeriode> askForGeneration(GenerationSurPeriode propose)
{
    for (int jour = Samedi; jour <= Vendredi; ++jour)
        propose.joursDeSemaine.set(jour);
    const auto ecran = std::make_shared<DemandeDeGeneration>(propose);
    if (OuvreEcran(Generateur, ecran, {.alwaysModal = true}) != Commande::Valider)
        return std::nullopt;
    ecran->complete();
    return ecran->demande;
}

// --- The grid

class EcranSemaine : public ContexteStandard {
public:
    EcranSemaine(const DemandeSalarie& demande, GrilleHebdomadaire::Variante variante)
        : montre_(*this, demande), grille_(variante)
    {
        declareValues();
        declareCommands();
        montre_.change = [this] { load(firstDay()); };
        montre_.peutQuitter = [this] { return keepsChanges(); };
        load(firstDay());
        onField(Cellule, [this](FieldCall& call) { return cell(call); });
        onField(
            JourConforme,
            {.display = [this](FieldCall& call) { return confirmable(call); },
             .enter = [this](FieldCall& call) { return yesIf(confirmable(call) == Answer::Yes); },
             .validate = [this](FieldCall& call) { return confirm(call); }});
        onValidate(automatique_, [this](FieldCall& call) {
            if (call.value.integer() != 0)
                montre_.avecContexte([&](ContexteEvaluation& c) { grille_.compute(c); });
            return Answer::YesRedisplay;
        });
    }

    void init() override
    {
        montre_.rereadPlan();
        ContexteStandard::init();
        for (const int commande : {Commande::Valider, int(Generer)})
            MENU_ActiveCommande(!montre_.consultation, commande);
    }

private:
    const GrilleHebdomadaire::Ligne& line() const { return grille_.lignes()[rows_.current()]; }

    static QString keyOfTypedWeek() { return "HEURES_SEMAINE/" + DonneNomBaseSansExtension(); }

    // The hours of a week are typed for one employee after the other.
    DayNumber typedLast() const
    {
        const auto typed = DayNumber(configurationFile().value(keyOfTypedWeek()).toInt());
        const DayNumber left = montre_.fiche->FP_Societe_.DateDepart;
        const bool isHis = grille_.variante() == GrilleHebdomadaire::Reelle &&
                           (left == 0 || !isBefore(left, typed));
        return isHis ? typed : DayNumber(0);
    }

    // In the week that was typed last, unless his is recorded already: then in the first that is
    // not, or else that of the pay month; in that of his hiring, when it comes later. A month that
    // begins on his weekend opens on the week after, unless that one has no hours either: they are
    // all to be typed.
    DayNumber firstDay()
    {
        const DayNumber recorded = montre_.fiche->FP_GHR_DateDerEnreg;
        const DayNumber open = recorded != 0 ? addDays(recorded, 1)
                                             : SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
        const DayNumber first =
            std::max({open, montre_.fiche->FP_Societe_.DateDEmbauche.get(), typedLast()});
        const DayNumber next = addDays(DonneLundiDeLaSemaine(first), DaysInAWeek);
        return worksInTheWeekFrom(first) || !worksInTheWeekFrom(next) ? first : next;
    }

    bool worksInTheWeekFrom(DayNumber first)
    {
        const DayNumber sunday = addDays(DonneLundiDeLaSemaine(first), DaysInAWeek - 1);
        bool works = false;
        montre_.avecContexte([&](ContexteEvaluation& c) {
            for (DayNumber day = first; day <= sunday && !works; day = addDays(day, 1))
                works = heuresPrevues(c, day) > 0;
        });
        return works;
    }

    void load(DayNumber jour)
    {
        montre_.avecContexte([&](ContexteEvaluation& c) {
            grille_.load(c, jour);
            grille_.showAbsences(c);
        });
        showDays();
    }

    void showDays()
    {
        confirmes_ = grille_.confirmes();
        erreurs_ = grille_.enErreur();
        explainEmptyWeek();
    }

    // Nothing in the planning doesn't mean that nothing is expected of him.
    void explainEmptyWeek()
    {
        remarque_.clear();
        const auto isEmpty = [](const GrilleHebdomadaire::Ligne& line) {
            return line.nature.isBlank() || // his absences
                   std::ranges::all_of(line.jours, [](const GrilleHebdomadaire::Cellule& day) {
                       return day.valeur == 0 && !day.nombre.isEntered();
                   });
        };
        if (grille_.variante() != GrilleHebdomadaire::Planning ||
            !std::ranges::all_of(grille_.lignes(), isEmpty))
            return;
        double paid = 0, open = 0;
        montre_.avecContexte([&](ContexteEvaluation& c) {
            for (const DayNumber day : joursDe(grille_.semaine())) {
                if (!presencesDe(*c.fiche, {day, day}).empty())
                    (day > c.fiche->FP_Salaire_.DateDeCloture ? open : paid) +=
                        heuresPrevues(c, day);
            }
        });
        if (open > 0)
            remarque_ = programText(u"TPSAGE").arg(formatAmount(open));
        else if (paid > 0)
            remarque_ = programText(u"TPSAGC").arg(formatAmount(paid));
    }

    void declareValues()
    {
        bind("code", code_);
        bind("ligne", titre_);
        bind("total", total_);
        bind("automatique", automatique_);
        bind("remarque", remarque_);
        bindGroup(Valeurs, [this](int jour) { return ValueRef(valeurs_[jour - 1]); });
        bindGroup(Confirmes, [this](int jour) { return ValueRef(confirmes_[jour - 1]); });
        bindGroup(Erreurs, [this](int jour) { return ValueRef(erreurs_[jour - 1]); });
        bindTexts(*this, Textes, [this](int numero) {
            const Periode semaine = grille_.semaine();
            const auto date = [](DayNumber jour) {
                return jour != 0 ? FormateDate(jour) : programText(u"TPSJMS");
            };
            switch (numero) {
            case 1:
                return programText(u"TPSSEM")
                    .arg(semaineAffichee(semaine.debut))
                    .arg(FormateDate(semaine.debut), FormateDate(semaine.fin));
            case 2:
                return date(montre_.fiche->FP_GHR_DateDerEnreg);
            default:
                return date(montre_.fiche->FP_Salaire_.DateDeCloture);
            }
        });
    }

    void declareCommands()
    {
        FIN_STD_DeclareCommande(Commande::Valider, [this] {
            save();
            return ScreenAnswer::Redisplay;
        });
        FIN_STD_DeclareCommande(Retablir, [this] {
            if (keepsChanges())
                load(grille_.semaine().debut);
            return ScreenAnswer::Redisplay;
        });
        for (const int commande : {SemainePrecedente, SemaineSuivante})
            FIN_STD_DeclareCommande(commande, [=, this] {
                const int days = commande == SemaineSuivante ? DaysInAWeek : -DaysInAWeek;
                if (keepsChanges())
                    load(addDays(grille_.semaine().debut, days));
                return ScreenAnswer::Redisplay;
            });
        FIN_STD_DeclareCommande(Recalculer, [this] {
            montre_.avecContexte([&](ContexteEvaluation& c) { grille_.compute(c); });
            showDays();
            return ScreenAnswer::Redisplay;
        });
        FIN_STD_DeclareCommande(Generer, [this] {
            if (keepsChanges())
                generate();
            return ScreenAnswer::Redisplay;
        });
    }

    void showLine(int row)
    {
        const GrilleHebdomadaire::Ligne& shown = grille_.lignes()[row];
        code_ = shown.code;
        titre_ = shown.titre;
        total_ = shown.total();
        for (int jour = 0; jour < DaysInAWeek; ++jour)
            valeurs_[jour] = shown.jours[jour].sansAbsence();
    }

    // --- The cells

    Answer cell(FieldCall& call)
    {
        const int row = rows_.current();
        const int jour = call.field.CodeChamp - 1;
        const bool open = !montre_.consultation && grille_.saisissable(row, jour);
        if (call.displaying()) {
            colour(call, open, line().jours[jour]);
            return valeurs_[jour] == 0 && !line().jours[jour].nombre.isEntered() ? Answer::No
                                                                                 : Answer::Yes;
        }
        if (call.entering()) {
            jour_ = jour;
            return open ? Answer::Yes : Answer::LockCell;
        }
        if (!call.changed())
            return Answer::Yes;
        const double valeur = call.value.number();
        if (!isTimeOfADay(valeur))
            return refuseAvec(call, programText(u"TPS24H"));
        montre_.avecContexte(
            [&](ContexteEvaluation& c) { grille_.enter(c, row, jour, valeur, automatique_); });
        showDays();
        return Answer::YesRedisplay;
    }

    // Red was summed or changed after it was paid, blue was typed; grey cannot be changed.
    static void colour(FieldCall& call, bool open, const GrilleHebdomadaire::Cellule& cellule)
    {
        const QColor typed = cellule.figee ? QColor(0, 128, 255) : QColor(0, 0, 255);
        const QColor text = cellule.sommee               ? QColor(200, 0, 0)
                            : cellule.nombre.isEntered() ? typed
                                                         : QColor(Qt::black);
        ColoreCellule(call.field, open && !cellule.figee ? Qt::white : QColor(230, 230, 230), text);
    }

    // --- The days that went as planned

    Answer confirmable(const FieldCall& call) const
    {
        const DayNumber jour = addDays(grille_.semaine().debut, call.field.CodeChamp - 1);
        const bool open =
            !montre_.consultation && grille_.variante() == GrilleHebdomadaire::Reelle &&
            !confirmes_[call.field.CodeChamp - 1] && jour > montre_.fiche->FP_GHR_DateDerEnreg;
        return open ? Answer::Yes : Answer::Disabled;
    }

    Answer confirm(FieldCall& call)
    {
        if (!call.changed())
            return Answer::Yes;
        if (call.value.integer() == 0)
            return Answer::No;
        montre_.avecContexte(
            [&](ContexteEvaluation& c) { grille_.takePlanning(c, call.field.CodeChamp - 1); });
        showDays();
        return Answer::YesRedisplay;
    }

    // --- Saving

    bool keepsChanges()
    {
        return montre_.consultation || !grille_.modifiee() ||
               askBeforeLosing([this] { return save(); });
    }

    bool save()
    {
        bool wanted = true;
        montre_.avecContexte(
            [&](ContexteEvaluation& c) { wanted = confirmeLesAbsences(c, grille_.changes(c)); });
        const bool saved =
            wanted && montre_.travaille([this](ContexteEvaluation& c) { return grille_.save(c); });
        if (!saved)
            return false;
        const DayNumber lundi = grille_.semaine().debut;
        if (grille_.variante() == GrilleHebdomadaire::Reelle)
            configurationFile().setValue(keyOfTypedWeek(), int(lundi));
        load(lundi);
        return true;
    }

    // From the cell where the user is; a total stands for the hours worked.
    void generate()
    {
        const GrilleHebdomadaire::Ligne& current = line();
        const bool ofNature = !current.nature.isBlank() && !current.saisieAilleurs;
        const auto nature = ofNature ? current.nature : parametresTemps().NatureHTrav;
        const auto source =
            std::ranges::find(grille_.lignes(), nature, &GrilleHebdomadaire::Ligne::nature);
        const Periode semaine = grille_.semaine();
        const auto demande = askForGeneration(
            {.nature = nature,
             .nombre = source == grille_.lignes().end() ? Operand() : source->jours[jour_].nombre,
             .periode = {std::max(addDays(semaine.debut, jour_),
                                  addDays(montre_.fiche->FP_GHR_DateDerEnreg, 1)),
                         semaine.fin}});
        if (!demande)
            return;
        QStringList remarques;
        const bool done = montre_.travaille([&](ContexteEvaluation& c) {
            const bool wanted = GHR_GenereSurPeriode(c, grille_.variante(), *demande);
            remarques = c.anomalies;
            return wanted;
        });
        load(semaine.debut);
        if (done && !remarques.isEmpty())
            MAIN_AfficheBoite(Boite::Information, remarques.join(u'\n'));
    }

    SalarieMontre montre_;
    GrilleHebdomadaire grille_;

    QString code_;
    QString titre_;
    QString remarque_;
    int jour_ = 0; // that of the current cell
    double total_ = 0;
    std::array<double, DaysInAWeek> valeurs_{};
    GrilleHebdomadaire::Jours confirmes_{};
    GrilleHebdomadaire::Jours erreurs_{};
    bool automatique_ = true;
    MemoryRows rows_{*this, 1, [this] { return int(grille_.lignes().size()); },
                     [this](int row) { showLine(row); }};
};

} // namespace

void OuvreGrilleHebdomadaireGHR(const DemandeSalarie& demande, GrilleDuTemps grille)
{
    const auto variante =
        grille == GrilleDuTemps::Reelle ? GrilleHebdomadaire::Reelle : GrilleHebdomadaire::Planning;
    OuvreEcran(grille == GrilleDuTemps::Reelle ? GrilleReelle : GrillePrevue,
               std::make_shared<EcranSemaine>(demande, variante), {.workspace = true});
}

void showGenerateur()
{
    askForGeneration({.nature = parametresTemps().NatureHTrav,
                      .periode = SocieteCourante->DonnePAI().DonneMoisDePaie()});
}

void generateHeuresDesMarques(const DemandeSalarie& demande, GrilleDuTemps grille)
{
    const auto wanted =
        askForGeneration({.nature = parametresTemps().NatureHTrav,
                          .periode = SocieteCourante->DonnePAI().DonneMoisDePaie()});
    const auto variante =
        grille == GrilleDuTemps::Reelle ? GrilleHebdomadaire::Reelle : GrilleHebdomadaire::Planning;
    if (wanted)
        handleMarques(salariesDe(demande), [&](ContexteEvaluation& c) {
            return GHR_GenereSurPeriode(c, variante, *wanted);
        });
}

} // namespace ravo
