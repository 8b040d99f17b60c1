#include "features/training/participants.h"

#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/sheets/general_sheets.h"
#include "core/datamodel/tables/table_types.h"
#include "core/forms/marks/marked_set.h"
#include "core/forms/pushed_end.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/employees/hidden_employees.h"
#include "core/payroll/training/gained_skills.h"
#include "core/payroll/training/planned_sessions.h"
#include "core/payroll/training/session_costs.h"
#include "core/payroll/training/wishes.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/session/rights.h"
#include "features/employees/list/employee_list.h"
#include "features/training/cost_grid.h"
#include "features/training/cost_refusal.h"
#include "features/training/session_record.h"
#include "features/training/training.h"
#include "features/training/training_codes.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/coded_record.h"
#include "toolkit/common/editable_rows.h"
#include "toolkit/launcher/run_report.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {
namespace {

using namespace TypeTableGRH;

enum Message { EstSonTuteur = 441, AucuneDate = 437, DateIncomplete = 7202, SansCadre = 7203 };

// --- The record

enum Champ {
    LibellesDesCriteres = 31,
    CadreDuJour = 343,
    FinancementDuJour,
    FinanceurDuJour,
    HeuresDuJour,
    DebutDuJour,
    FinDuJour,
    HeuresHorsTravail,
    HorairesDuJour,
    CadreDeLAnnee = 353,
    FinancementDeLAnnee,
    FinanceurDeLAnnee,
    PeriodeDeLAnnee,
    DureeDeLAnnee,
    HeuresDeLAnnee,
    Totaux = 360
};
enum Commandes {
    VoirAbsences = 116,
    ChoisirLeSouhait,
    DetacherLeSouhait,
    RetirerLaDate = 304,
    RetirerLAnnee
};

class FicheParticipant : public Fiche<F_PARTICIPANT> {
public:
    FicheParticipant(const OptionsFiche& options, const F_FORMATION& session)
        : Fiche(options), session_(readSession(session))
    {
        bind("session",
             titre_ = session.FO_Code.text().trimmed() + "  " + session.FO_Intitule.text());
        bind("du", session_.fiche.FO_DateDebut);
        bind("au", session_.fiche.FO_DateFin);
        bind("nom", nom_);
        onField(fiche.SA_Matricule,
                {.display = [this](FieldCall&) { return etatDuSalarie(); },
                 .enter = [this](FieldCall&) { return etatDuSalarie(); },
                 .validate = [this](FieldCall& call) { return chooseSalarie(call); }});
        declareCodes();
        declareSouhait();
        declareDates();
        declareAnnees();
        declareTotaux();
        beforeSaving([this](CommandCall& call) {
            if (fiche.SA_Matricule.isBlank())
                return Check::Confirm;
            const bool possible =
                !creating() || canStillEnrol(session_.fiche.FO_Code, fiche.SA_Matricule);
            return possible && complet() ? Check::GoOn : call.stay();
        });
        FIN_STD_FixeProcsEnregistrement([this] { return askForDates(); });
        whileSaving([this] {
            Participation participation = saisie();
            return writeDependants(participation) &&
                   PARTIC_G_ActualiseCoutsSession(session_.fiche) &&
                   apporteCompetences(session_.fiche);
        });
    }

private:
    bool modifiable() { return FIN_STD_FicheModifiable() && !estClose(session_.fiche); }
    // A locked date stays as it is, with its absences.
    bool jourModifiable()
    {
        return modifiable() &&
               !(dates_.courante().date.ZR_PDS_FlagInfosGenerales & dateVerrouillee);
    }
    Answer etatDuSalarie() { return creating() ? Answer::Yes : Answer::Disabled; }

    Answer chooseSalarie(FieldCall& call)
    {
        const bool changed = call.changed() || call.zoom();
        const Answer answer = controlCode(call, NatureCode::Salarie);
        if (!accepts(answer) || !changed)
            return answer;
        const auto salaries = openFile<F_SAL>();
        if (!found(ChercheSalarie(salaries, call.value.text())) ||
            !canTakePart(session_.fiche, *salaries))
            return Answer::No;
        const Participation neuve = inscrit(session_, *salaries);
        fiche = neuve.fiche;
        display(neuve);
        modifiee_ = true;
        return Answer::YesRedisplay;
    }

    void declareCodes()
    {
        const auto declare = [this](const char* nom, ShortString<10>& code, int type) {
            codes_.declare(nom, NatureCode::CodeTableGRH, code, type);
        };
        declare("objectif", fiche.TG_Objectif, Objectif);
        codes_.restreins(fiche.TG_Objectif, [this] { // a wish brought his own
            return fiche.PA_IdSouhait != 0 ? Answer::Disabled : Answer::Yes;
        });
        declare("domaine", fiche.GT_DomaineSouhait, Domaine);
        declare("theme", fiche.TG_ThemeSouhait, Theme);
        codes_.linkThemeAuDomaine(fiche.GT_DomaineSouhait, fiche.TG_ThemeSouhait);
        codes_.declare("stage", NatureCode::Stage, fiche.ST_Stage, 0, [this] { takeItsStage(); });
        declare("typeAction", fiche.PA_TypeDAction, TypeAction);
        declare("classification", fiche.PA_ClassificationAF, ActionFormation);
        declare("convention", fiche.PA_TypeConvention, TypeConvention);
        codes_.declare("tuteur", NatureCode::Salarie, fiche.PA_Tuteur, 0, [this] {
            if (fiche.PA_Tuteur != fiche.SA_Matricule || fiche.PA_Tuteur.isBlank())
                return;
            refuseFormation(EstSonTuteur);
            fiche.PA_Tuteur = "";
            codes_.reread();
        });
        const auto& titres = SocieteCourante->DonneParforPG().fiche().PF_.FORM_.Evaluation;
        ShortString<10>* const criteres[] = {
            &fiche.PA_CritereEvaluation1, &fiche.PA_CritereEvaluation2,
            &fiche.PA_CritereEvaluation3, &fiche.PA_CritereEvaluation4,
            &fiche.PA_CritereEvaluation5};
        static constexpr std::array noms{"critere1", "critere2", "critere3", "critere4",
                                         "critere5"};
        for (int i = 0; i < int(noms.size()); ++i) {
            bind("titre" + QString::number(i + 1), titres_[i] = titres[i].text().trimmed());
            declare(noms[i], *criteres[i], PremierCritereEvaluation + i);
            // The company may have fewer criteria.
            const auto etat = [this, i] {
                return titres_[i].isEmpty() ? Answer::Hidden
                       : modifiable()       ? Answer::Yes
                                            : Answer::Disabled;
            };
            codes_.restreins(*criteres[i], etat);
            onField(LibellesDesCriteres + i, {.display = [etat](FieldCall&) { return etat(); }});
        }
    }

    void takeItsStage()
    {
        const F_STAGE stage = stageDe(fiche.ST_Stage);
        if (stage.ST_Code.isBlank())
            return;
        fiche.GT_DomaineSouhait = stage.TG_Domaine;
        fiche.TG_ThemeSouhait = stage.TG_Theme;
        fiche.TG_Objectif = stage.TG_Objectif;
        fiche.PA_TypeDAction = stage.ST_TypeDAction;
        fiche.PA_ClassificationAF = stage.ST_ClassificationAF;
        fiche.PA_TypeConvention = stage.ST_TypeConvention;
        codes_.reread();
    }

    // The wish that this enrolment answers; he has found it himself when there is one.
    void declareSouhait()
    {
        bind("entretien", entretien_);
        bind("souhait", souhait_);
        const auto rattache = [this](const F_SOUHAIT& souhait) {
            attachToSouhait(fiche, souhait);
            showSouhait();
            codes_.reread();
            return ScreenAnswer::Redisplay;
        };
        FIN_STD_DeclareCommande(ChoisirLeSouhait, [=, this] {
            if (!modifiable() || fiche.SA_Matricule.isBlank())
                return ScreenAnswer::Stay;
            const F_SOUHAIT choisi = SOUHAI_L_ChoisitSouhait(fiche.SA_Matricule);
            return choisi.IdSouhait == 0 ? ScreenAnswer::Stay : rattache(choisi);
        });
        FIN_STD_DeclareCommande(DetacherLeSouhait, [=, this] {
            return modifiable() ? rattache({}) : ScreenAnswer::Stay;
        });
    }

    void showSouhait()
    {
        const F_SOUHAIT souhait = souhaitNumero(fiche.PA_IdSouhait);
        souhait_ = souhait.IdSouhait == 0
                       ? QString()
                       : programText(u"CAR100").arg(FormateDate(souhait.SO_DateDemande));
        entretien_ = libelleDeCompetenceDemandee(fiche.PA_CompDemandeeLiee);
    }

    // A change of a date makes its absences again.
    void declareDates()
    {
        const auto cellule = [this](int champ, FieldHandler valide) {
            onField(champ, {.enter =
                                [this](FieldCall&) {
                                    return jourModifiable() ? Answer::Yes : Answer::LockCell;
                                },
                            .validate = siChange([this, valide](FieldCall& call) {
                                const Answer answer = valide(call);
                                const int champ = call.field.NoFonction;
                                modifiee_ = true;
                                if (accepts(answer) && champ != FinancementDuJour &&
                                    champ != FinanceurDuJour && champ != HorairesDuJour)
                                    refaitAbsences();
                                if (accepts(answer))
                                    followDates(champ == CadreDuJour);
                                return accepts(answer) ? Answer::YesRedisplay : answer;
                            })});
        };
        const auto code = [](int type) {
            return [type](FieldCall& call) {
                return checkCodeDeFormation(call, NatureCode::CodeTableGRH, type);
            };
        };
        cellule(CadreDuJour, code(CadreFonctionnement));
        cellule(FinancementDuJour, code(TypeFinancement));
        cellule(FinanceurDuJour, code(OrganismeFinancement));
        cellule(HeuresDuJour, [this](FieldCall& call) {
            return followHeures(call, dates_.courante().date.PDS_NbHeuresAbsenceSociete);
        });
        for (const int champ : {HeuresHorsTravail, HorairesDuJour})
            cellule(champ, [](FieldCall& call) { return yesIf(call.value.number() >= 0); });
        cellule(DebutDuJour, [this](FieldCall& call) {
            auto& date = dates_.courante().date;
            finPoussee_.follow(DayNumber(call.value.integer()), date.PDS_DateFin);
            return Answer::Yes;
        });
        cellule(FinDuJour, [this](FieldCall& call) {
            return yesIf(
                call.value.integer() == 0 ||
                !isBefore(DayNumber(call.value.integer()), dates_.courante().date.PDS_DateDebut));
        });
        FIN_STD_DeclareCommande(VoirAbsences, [this] {
            DateDeParticipation& jour = dates_.courante();
            if (jour.date.PDS_DateDebut == 0)
                return ScreenAnswer::Stay;
            const auto absences = saisitAbsencesDuJour(jour);
            if (!absences || !jourModifiable())
                return ScreenAnswer::Stay;
            jour.absences = *absences;
            modifiee_ = true;
            return ScreenAnswer::Redisplay;
        });
        FIN_STD_DeclareCommande(RetirerLaDate, [this] {
            if (!jourModifiable())
                return ScreenAnswer::Stay;
            dates_.remove();
            modifiee_ = true;
            followDates();
            return ScreenAnswer::Redisplay;
        });
    }

    // The only date is that of the only year. With several, the user is asked when he saves.
    void followDates(bool leCadre = false)
    {
        Participation participation = saisie();
        if (participation.dates.empty() || !aUneSeuleDuree(participation))
            return;
        reporteSurLesAnnees(participation, reportee_);
        const auto& cadre = participation.dates.front().date.PDS_CadreFonctionnement;
        if (leCadre && !cadre.isBlank())
            participation.conventions.front().PTC_CadreFonctionnement = cadre;
        takeAnnees(participation);
    }

    void takeAnnees(const Participation& participation)
    {
        reportee_ = dureeDesDates(participation);
        annees_.set(participation.conventions);
        couts_.recompute();
    }

    bool askForDates()
    {
        Participation participation = saisie();
        if (reporteSelonLUtilisateur(participation, reportee_))
            takeAnnees(participation);
        return true;
    }

    // What stands under the two grids.
    void declareTotaux()
    {
        bindGroup(225, [this](int rang) -> ValueRef { return totauxDesDates_.at(rang - 1); });
        bindGroup(228, [this](int rang) -> ValueRef { return totauxDesAnnees_.at(rang - 1); });
        onField(Totaux, {.display = [this](FieldCall&) {
                    totauxDesDates_ = dureeDesDates(saisie());
                    totauxDesAnnees_ = dureeDesAnnees(saisie());
                    return Answer::Yes;
                }});
    }

    void refaitAbsences()
    {
        DateDeParticipation& jour = dates_.courante();
        jour.absences = absencesDeFormation(jour.date, session_.fiche.FO_StatutAbsence);
        modifiee_ = true;
    }

    void declareAnnees()
    {
        const auto cellule = [this](int champ, FieldHandler valide) {
            onField(champ, {.enter =
                                [this](FieldCall&) {
                                    return modifiable() ? Answer::Yes : Answer::LockCell;
                                },
                            .validate = siChange([this, valide](FieldCall& call) {
                                const Answer answer = valide(call);
                                if (accepts(answer))
                                    followAnnees();
                                return accepts(answer) ? Answer::YesRedisplay : answer;
                            })});
        };
        const auto code = [](int type) {
            return [type](FieldCall& call) {
                return checkCodeDeFormation(call, NatureCode::CodeTableGRH, type);
            };
        };
        cellule(CadreDeLAnnee, [this, code = code(CadreFonctionnement)](FieldCall& call) {
            auto& annee = annees_.courante();
            if (annee.PTC_Annee == 0)
                annee.PTC_Annee = session_.fiche.FO_Exercice;
            return code(call);
        });
        cellule(FinancementDeLAnnee, code(TypeFinancement));
        cellule(FinanceurDeLAnnee, code(OrganismeFinancement));
        cellule(PeriodeDeLAnnee, [](FieldCall& call) {
            int periode = int(call.value.integer());
            if ((call.zoom() && !PARCAL_L_ChoisitPeriode(periode)) ||
                (periode != 0 && libellePeriode(periode).isEmpty()))
                return Answer::No;
            call.value.setNumber(periode);
            return Answer::Yes;
        });
        cellule(DureeDeLAnnee, [](FieldCall& call) { return yesIf(call.value.number() >= 0); });
        cellule(HeuresDeLAnnee, [this](FieldCall& call) {
            return followHeures(call, annees_.courante().PTC_NbHeuresAbsenceSociete);
        });
        FIN_STD_DeclareCommande(RetirerLAnnee, [this] {
            if (!modifiable())
                return ScreenAnswer::Stay;
            annees_.remove();
            followAnnees();
            return ScreenAnswer::Redisplay;
        });
    }

    void followAnnees()
    {
        modifiee_ = true;
        if (const auto annees = annees_.lignes(); !annees.empty() && dates_.lignes().size() <= 1) {
            DateDeParticipation& jour = dates_.premiere();
            if (ravo::followAnnees(jour.date, annees)) {
                jour.absences = absencesDeFormation(jour.date, session_.fiche.FO_StatutAbsence);
                reportee_ = dureeDesDates(saisie());
            }
        }
        couts_.recompute();
    }

    // --- Loading and saving

    Participation saisie() const
    {
        return {.fiche = fiche,
                .conventions = annees_.lignes(),
                .dates = dates_.lignes(),
                .couts = couts_.lignes()};
    }

    void display(const Participation& participation)
    {
        annees_.set(participation.conventions);
        dates_.set(participation.dates);
        couts_.set(participation.couts);
        reportee_ = dureeDesDates(participation);
        modifiee_ = false;
        nom_ = libelleDeFormation(NatureCode::Salarie, fiche.SA_Matricule);
        showSouhait();
        codes_.reread();
    }

    void newRecord() override { fiche = inscrit(session_, F_SAL()).fiche; }

    void recordLoaded() override
    {
        display(creating() ? Participation() : readParticipation(fiche));
        setSubtitle(creating() ? titre_ : nom_);
    }

    bool otherChanges() override { return modifiee_ || couts_.modifiee(); }

    Neighbour filter() override
    {
        return fichier->FO_Formation == session_.fiche.FO_Code &&
                       !caches_.contains(fichier->SA_Matricule)
                   ? Neighbour::Take
                   : Neighbour::Skip;
    }

    bool complet()
    {
        const std::vector<DateDeParticipation> dates = dates_.lignes();
        if (dates.empty())
            return refuseFormation(AucuneDate);
        for (std::size_t i = 0; i < dates.size(); ++i) {
            const F_PARTICDATESSESSIONS& date = dates[i].date;
            if (date.PDS_DateDebut == 0 || date.PDS_DateFin == 0)
                return refuseFormation(DateIncomplete, QString::number(i + 1));
            if (date.PDS_CadreFonctionnement.isBlank())
                return refuseFormation(SansCadre, QString::number(i + 1));
        }
        return acceptCouts(couts_.lignes(), true);
    }

    SessionDeFormation session_;
    const SalariesCaches caches_{DroitFormation::Participants};
    QString titre_;
    QString nom_;
    QString entretien_;
    QString souhait_;
    std::array<QString, 5> titres_;
    bool modifiee_ = false;
    DureeDeFormation reportee_{}; // what the dates counted when the years last took it
    DureeDeFormation totauxDesDates_{};
    DureeDeFormation totauxDesAnnees_{};
    CodesDeFormation codes_{*this, [this] { return modifiable(); }};
    PushedEnd finPoussee_;
    LignesSaisies<DateDeParticipation> dates_{
        *this, 10, 223,
        [this](DateDeParticipation& jour, int colonne) -> ValueRef {
            constexpr int nombreDAbsences = 20;
            return colonne == nombreDAbsences ? ValueRef(absences_ = int(jour.absences.size()))
                                              : ResoutChampDateSessionPartic(jour.date, colonne);
        },
        [](const DateDeParticipation& jour) {
            return jour.date.PDS_DateDebut == 0 && jour.date.PDS_DateFin == 0;
        }};
    int absences_ = 0;
    LignesSaisies<F_PARTICCONVENTIONS> annees_{
        *this, 6, 226,
        [this](F_PARTICCONVENTIONS& annee, int colonne) -> ValueRef {
            constexpr int dates = 20;
            return colonne == dates ? ValueRef(periode_ = libellePeriode(annee.PTC_PeriodeDeCalcul))
                                    : ResoutChampConventionPartic(annee, colonne);
        },
        [](const F_PARTICCONVENTIONS& annee) { return annee.PTC_CadreFonctionnement.isBlank(); }};
    QString periode_;
    GrilleDeCouts couts_{*this,
                         {.genre = GrilleDeCouts::Genre::Participant,
                          .regles = [this] { return reglesDe(saisie(), session_.fiche); },
                          .modifiable = [this] { return modifiable(); }}};
};

} // namespace

void openParticipant(OptionsFiche options, const F_FORMATION& session)
{
    options.consultation |= estClose(session);
    OuvreEcran(
        EcranDesParticipants::Fiche, std::make_shared<FicheParticipant>(options, session),
        {.modes = GrilleDeCouts::modes(GrilleDeCouts::Genre::Participant), .workspace = true});
}

void registerParticipants()
{
    const auto premiere = [] {
        for (const F_PARTICIPANT& participant : records(openFile<F_PARTICIPANT>(), 2))
            return participant;
        return F_PARTICIPANT();
    };
    declareScreenSample(EcranDesParticipants::Liste,
                        [=] { PARTIC_L_ListeParticipants(formationDe(premiere().FO_Formation)); });
    declareScreenSample(EcranDesParticipants::Fiche, [=] {
        const F_PARTICIPANT participant = premiere();
        OuvreEcran(EcranDesParticipants::Fiche,
                   std::make_shared<FicheParticipant>(OptionsFiche{.record = participant.NoEnreg},
                                                      formationDe(participant.FO_Formation)),
                   {.modes = GrilleDeCouts::modes(GrilleDeCouts::Genre::Participant)});
    });
    declareScreenSample(EcranDesParticipants::AbsencesDUneDate, [=] {
        const Participation participation = readParticipation(premiere());
        saisitAbsencesDuJour(participation.dates.empty() ? DateDeParticipation()
                                                         : participation.dates.front());
    });
}

} // namespace ravo
