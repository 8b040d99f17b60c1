#include "features/training/session_record.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/links/training_totals.h"
#include "core/datamodel/records/F_PARFOR_ETA.h"
#include "core/datamodel/sheets/general_sheets.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/datamodel/tables/table_types.h"
#include "core/forms/pushed_end.h"
#include "core/payroll/employees/hidden_employees.h"
#include "core/payroll/training/gained_skills.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/session/rights.h"
#include "features/training/cost_grid.h"
#include "features/training/cost_refusal.h"
#include "features/training/training.h"
#include "features/training/training_codes.h"
#include "toolkit/common/coded_record.h"
#include "toolkit/fields/choices/choice_fields.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/command_states.h"

namespace ravo {
namespace {

using namespace TypeTableGRH;

enum Ecran { FicheSession = 818 };
constexpr int tableDossier = 290;
constexpr int nombreDEtapes = 7;
// The pages of the screen are families, one for each right.
constexpr int premiereFamille = 10;

enum Message {
    MemesDates = 331,
    SansDates = 332,
    HorsExerciceCreation = 342,
    HorsExercice = 343,
    FormateurInscrit = 345,
    Poursuivre = 435,
    AucuneDate = 437,
    SansCadre = 438,
    DateIncomplete = 7202,
    DatesEtConvention = 7209
};

enum Champ {
    EffectifPrevuSaisi = 8,
    PremierElement = 31, // to 35
    PeriodeDeLAnnee = 196,
    DureeDeLAnnee = 197,
    HeuresDeLAnnee = 199,
    HeuresDuJour = 345,
    DebutDuJour,
    FinDuJour,
    AutreDuJour,
    Totaux = 360
};
enum Commandes {
    ChoisirDates = 111,
    OuvrirParticipants = 112,
    RecalculerLesCouts = 120,
    RetirerLaDate = 304
};

class FicheDeSession : public FicheCodee<F_FORMATION> {
public:
    FicheDeSession(const OptionsFiche& options, int exercice, const QString& etape = {},
                   const QString& code = {})
        : FicheCodee(
              options, [](F_FORMATION& fiche) { return ValueRef(fiche.FO_Code); }, code),
          exercice_(exercice), etapeDonnee_(etape)
    {
        markStubsIn(fiche.ZR_FO_FlagInfosGenerales);
        for (int i = 0; i < nombreDEtapes; ++i)
            Get_PARFOR(i, etapes_.emplace_back());
        declareCodes();
        declareDossier();
        declareDates();
        declareAnnees();
        declareEffectifs();
        declareCommandes();
        FIN_STD_FixeProcsEnregistrement([this] { return chooseRepercussion(); });
        whileSaving([this] { return writeSession(); });
        afterClosing([this](CommandCall& call) {
            if (call.outcome == Outcome::Done && std::exchange(puisParticipants_, false))
                PARTIC_L_ListeParticipants(formationDe(codeEcrit));
        });
    }

private:
    bool modifiable() { return FIN_STD_FicheModifiable() && !estClose(fiche); }

    // --- The fields

    void declareCodes()
    {
        codes_.declareDescription(
            {fiche.GT_Domaine, fiche.GT_Theme, fiche.GT_Objectif, fiche.FO_TypeDAction,
             fiche.FO_ClassificationAF, fiche.FO_CadreFonctionnement, fiche.FO_TypeConvention},
            [this] {
                std::fill(fiche.FO_.begin() + 1, fiche.FO_.end(), F_FORMATION::T_FO_{});
                followAnnees();
            });
        codes_.declare("organisme", NatureCode::OrganismeFormation, fiche.OF_Organisme);
        codes_.declare("formateur", NatureCode::Salarie, fiche.SA_Matricule, 0, [this] {
            if (std::ranges::any_of(participantsDe(fiche.FO_Code), [this](const auto& inscrit) {
                    return inscrit.SA_Matricule == fiche.SA_Matricule;
                })) {
                MAIN_AfficheMessage(Boite::Information, FormateurInscrit,
                                    libelleDeFormation(NatureCode::Salarie, fiche.SA_Matricule));
                fiche.SA_Matricule = "";
                codes_.reread();
            } else if (caches_.contains(fiche.SA_Matricule)) { // his cost tells his pay
                reportMissingRight();
                fiche.SA_Matricule = "";
                codes_.reread();
            }
            couts_.recompute();
        });
        codes_.declare("stage", NatureCode::Stage, stageSaisi_, 0, [this] { takeItsStage(); });
        onValidate(fiche.FO_StageInterne, siChange([this](FieldCall& call) {
                       fiche.FO_StageInterne = Byte(call.value.integer());
                       couts_.recompute();
                       return Answer::YesRedisplay;
                   }));
    }

    void takeItsStage()
    {
        SessionDeFormation session = saisie();
        if (stageSaisi_.isBlank())
            session.fiche.ST_Stage = "";
        else
            takeStage(session, stageDe(stageSaisi_));
        fiche = session.fiche;
        dates_.set(session.dates);
        couts_.set(session.couts);
        reportee_ = dureeDesDates(session);
        detailsModifies_ = true;
        codes_.reread();
        reportMemesDates();
    }

    void declareDossier()
    {
        bind("etape", etape_);
        bind("stageSaisi", stageSaisi_);
        bind("inscrits", participants_);
        bind("dossier", dossier_);
        // An import may have given one; the absences take that of their framework.
        bind("natureDesAbsences", natureDesAbsences_);
        bind("payeCachee", sansPaye_ = programText(u"FORNIV"));
        visibleIf(sansPaye_, [this] { return payeCachee_; });
        visibleIf(natureDesAbsences_, [this] { return !natureDesAbsences_.isEmpty(); });
        onField(FieldKey::value(etape_), [this](FieldCall& call) {
            if (call.displaying()) {
                QStringList lignes;
                for (const F_PARFOR_ETA& etape : etapes_) {
                    if (!etape.FE_.FORM_.CodeEtape.isBlank())
                        lignes << etape.FE_.FORM_.IntituleEtape.text();
                }
                FixeLignesCombo(call.field, lignes);
            }
            if (call.validating()) {
                fiche.FO_Statut = etapes_.at(call.value.integer()).FE_.FORM_.CodeEtape;
                showDossier();
                return Answer::YesRedisplay;
            }
            return modifiable() ? Answer::Yes : Answer::Disabled;
        });
        const auto& elements = SocieteCourante->DonneParforPG().fiche().PF_.FORM_.Dossiers;
        for (int i = 0; i < int(elements.size()); ++i) {
            bind("element" + QString::number(i + 1), titres_[i] = elements[i].IntituleDossier);
            const auto demande = [this, element = elements[i]](FieldCall&) {
                return !element.IntituleDossier.isBlank() &&
                               (fiche.FO_StageInterne ? element.FormationInterne
                                                      : element.FormationExterne)
                           ? Answer::Yes
                           : Answer::Hidden;
            };
            onField(PremierElement + i,
                    {.display = demande, .validate = [=, this](FieldCall& call) {
                         fiche.FO_ElementPresent[i] = Byte(call.value.integer());
                         showDossier();
                         return Answer::YesRedisplay;
                     }});
        }
    }

    void showDossier()
    {
        dossier_ = LibelleCodeTable(tableDossier, int(dossierComplet(fiche)) + 1);
        const auto courante = std::ranges::find_if(etapes_, [this](const F_PARFOR_ETA& etape) {
            return etape.FE_.FORM_.CodeEtape == fiche.FO_Statut;
        });
        etape_ = courante == etapes_.end() ? 0 : int(courante - etapes_.begin());
    }

    // --- The dates: those of the session are those of its only line

    F_FORMDATESSESSIONS* ligneUnique()
    {
        return dates_.lignes().size() <= 1 ? &dates_.premiere() : nullptr;
    }

    void declareDates()
    {
        const auto suit = [this](auto F_FORMATION::*duSession, auto F_FORMDATESSESSIONS::*duJour) {
            const ValueRef saisie = fiche.*duSession;
            const bool debut = saisie == ValueRef(fiche.FO_DateDebut);
            const bool fin = saisie == ValueRef(fiche.FO_DateFin);
            onField(fiche.*duSession,
                    {.enter = [this](FieldCall&) { return yesIf(modifiable()); },
                     .validate =
                         [=, this](FieldCall& call) {
                             if (!call.changed())
                                 return Answer::Yes;
                             const auto valeur = DayNumber(call.value.integer());
                             if (fin && valeur != 0 && isBefore(valeur, fiche.FO_DateDebut))
                                 return Answer::No;
                             ValueRef(fiche.*duSession).setNumber(valeur);
                             if (debut)
                                 finPoussee_.follow(valeur, fiche.FO_DateFin);
                             if (F_FORMDATESSESSIONS* jour = ligneUnique()) {
                                 ValueRef(jour->*duJour).setNumber(valeur);
                                 if (debut || fin) {
                                     jour->FDS_DateDebut = fiche.FO_DateDebut;
                                     jour->FDS_DateFin = fiche.FO_DateFin;
                                 }
                                 detailsModifies_ = true;
                             }
                             if (debut || fin) {
                                 couts_.recompute();
                                 reportMemesDates();
                             }
                             return Answer::YesRedisplay;
                         }});
        };
        suit(&F_FORMATION::FO_DateDebut, &F_FORMDATESSESSIONS::FDS_DateDebut);
        suit(&F_FORMATION::FO_DateFin, &F_FORMDATESSESSIONS::FDS_DateFin);
        suit(&F_FORMATION::FO_HeureDeDebut, &F_FORMDATESSESSIONS::FDS_HeureDebut);
        suit(&F_FORMATION::FO_HeureDeFin, &F_FORMDATESSESSIONS::FDS_HeureFin);

        const auto cellule = [this](int champ, FieldHandler valide) {
            onField(champ, {.enter =
                                [this](FieldCall&) {
                                    return modifiable() ? Answer::Yes : Answer::LockCell;
                                },
                            .validate = siChange(std::move(valide))});
        };
        cellule(HeuresDuJour, [this](FieldCall& call) {
            detailsModifies_ = true;
            const Answer answer = followHeures(call, dates_.courante().FDS_NbHeuresAbsenceSociete);
            if (accepts(answer))
                followDates();
            return answer;
        });
        cellule(AutreDuJour, [this](FieldCall& call) {
            if (call.value.number() < 0)
                return Answer::No;
            detailsModifies_ = true;
            followDates();
            return Answer::YesRedisplay;
        });
        cellule(DebutDuJour, [this](FieldCall& call) {
            F_FORMDATESSESSIONS& jour = dates_.courante();
            finPoussee_.follow(DayNumber(call.value.integer()), jour.FDS_DateFin);
            detailsModifies_ = true;
            suitLigneUnique(DayNumber(call.value.integer()), jour.FDS_DateFin);
            return Answer::YesRedisplay;
        });
        cellule(FinDuJour, [this](FieldCall& call) {
            const auto fin = DayNumber(call.value.integer());
            const DayNumber debut = dates_.courante().FDS_DateDebut;
            if (fin != 0 && isBefore(fin, debut))
                return Answer::No;
            detailsModifies_ = true;
            suitLigneUnique(debut, fin);
            return Answer::YesRedisplay;
        });
    }

    // The only date is that of the only year. With several, the user is asked when he saves.
    void followDates()
    {
        SessionDeFormation session = saisie();
        if (session.dates.empty() || !aUneSeuleDuree(session))
            return;
        reporteSurLesAnnees(session, reportee_);
        takeAnnees(session);
    }

    void takeAnnees(const SessionDeFormation& session)
    {
        reportee_ = dureeDesDates(session);
        fiche.FO_ = session.fiche.FO_;
        couts_.recompute();
    }

    void suitLigneUnique(DayNumber debut, DayNumber fin)
    {
        if (!ligneUnique() || (fiche.FO_DateDebut == debut && fiche.FO_DateFin == fin))
            return;
        fiche.FO_DateDebut = debut;
        fiche.FO_DateFin = fin;
        couts_.recompute();
        reportMemesDates();
    }

    void reportMemesDates()
    {
        const F_FORMATION autre = sessionAuxMemesDates(fiche);
        if (!autre.FO_Code.isBlank())
            MAIN_AfficheMessage(Boite::Information, MemesDates,
                                autre.FO_Code.text().trimmed() + "  " + autre.FO_Intitule.text());
    }

    // --- The years of the agreement, and the headcounts

    void declareAnnees()
    {
        MemoryRows& annees = MemoryRows::declare(
            *this, 6, [] { return int(F_FORMATION().FO_.size()); }, [](int) {});
        bindGroup(202, [this, &annees](int colonne) -> ValueRef {
            auto& annee = fiche.FO_.at(annees.current());
            switch (colonne) {
            case 1:
                return annee.Annee;
            case 2:
                return annee.PeriodeDeCalcul;
            case 3:
                return periode_ = libellePeriode(annee.PeriodeDeCalcul);
            case 4:
                return annee.Heures;
            case 5:
                return annee.Jours;
            default:
                return annee.HeuresAbsenceSociete;
            }
        });
        bindGroup(225, [this](int rang) -> ValueRef { return totauxDesDates_.at(rang - 1); });
        bindGroup(213, [this](int rang) -> ValueRef { return totauxDesAnnees_.at(rang - 1); });
        onField(Totaux, {.display = [this](FieldCall&) {
                    totauxDesAnnees_ = dureeDesAnnees(saisie());
                    totauxDesDates_ = dureeDesDates(saisie());
                    return Answer::Yes;
                }});
        const auto premiere = [this, &annees](FieldCall&) {
            return modifiable() && annees.current() == 0 ? Answer::Yes : Answer::LockCell;
        };
        onField(PeriodeDeLAnnee,
                {.enter = premiere, .validate = siChange([this](FieldCall& call) {
                                        int periode = int(call.value.integer());
                                        if ((call.zoom() && !PARCAL_L_ChoisitPeriode(periode)) ||
                                            (periode != 0 && libellePeriode(periode).isEmpty()))
                                            return Answer::No;
                                        call.value.setNumber(periode);
                                        fiche.FO_[0].PeriodeDeCalcul = Byte(periode);
                                        followAnnees();
                                        return Answer::YesRedisplay;
                                    })});
        onField(DureeDeLAnnee, {.enter = premiere, .validate = siChange([this](FieldCall& call) {
                                                       if (call.value.number() < 0)
                                                           return Answer::No;
                                                       followAnnees();
                                                       return Answer::YesRedisplay;
                                                   })});
        onField(HeuresDeLAnnee,
                {.enter = premiere, .validate = siChange([this](FieldCall& call) {
                                        const Answer answer =
                                            followHeures(call, fiche.FO_[0].HeuresAbsenceSociete);
                                        if (accepts(answer))
                                            followAnnees();
                                        return answer;
                                    })});
        onField(DureeDeLAnnee + 1,
                {.enter = premiere, .validate = siChange([this](FieldCall& call) {
                                        if (call.value.number() < 0)
                                            return Answer::No;
                                        fiche.FO_[0].HeuresAbsenceSociete = call.value.number();
                                        followAnnees();
                                        return Answer::YesRedisplay;
                                    })});
    }

    void followAnnees()
    {
        if (F_FORMDATESSESSIONS* jour = ligneUnique()) {
            jour->FDS_NbHeures = TotalHeuresConvention(fiche);
            jour->FDS_NbJours = TotalJoursConvention(fiche);
            jour->FDS_NbHeuresAbsenceSociete = TotalHeuresAbsenceConvention(fiche);
            reportee_ = dureeDesDates(saisie());
            detailsModifies_ = true;
        }
        couts_.recompute();
    }

    void declareEffectifs()
    {
        MemoryRows& rows = MemoryRows::declare(
            *this, 2, [this] { return int(effectifs_.size()); }, [](int) {});
        bindGroup(208, [this, &rows](int colonne) -> ValueRef {
            static EffectifPrevu aucun;
            EffectifPrevu& effectif = rows.hasCurrent() ? effectifs_[rows.current()] : aucun;
            return colonne == 1   ? ValueRef(effectif.categorie)
                   : colonne == 2 ? ValueRef(effectif.intitule)
                   : colonne == 3 ? ValueRef(effectif.effectif)
                                  : ValueRef(effectif.participants);
        });
        onField(
            EffectifPrevuSaisi,
            {.enter = [this](FieldCall&) { return modifiable() ? Answer::Yes : Answer::LockCell; },
             .validate = siChange([this](FieldCall& call) {
                 if (call.value.integer() < 0)
                     return Answer::No;
                 detailsModifies_ = true;
                 couts_.recompute();
                 return Answer::YesRedisplay;
             })});
    }

    // --- The commands

    void declareCommandes()
    {
        FIN_STD_DeclareCommande(ChoisirDates, [this] {
            const F_STAGE stage = stageDe(fiche.ST_Stage);
            if (!modifiable() || stage.ST_Code.isBlank()) {
                bip_erreur();
                return ScreenAnswer::Stay;
            }
            const int numero = SESS_L_ChoisitSession(stage.ST_Code, sessionPrevue(stage, fiche));
            if (numero == 0)
                return ScreenAnswer::Stay;
            const auto& prevue = stage.ST_Session_[numero - 1];
            fiche.FO_DateDebut = prevue.DateDebut;
            fiche.FO_DateFin = prevue.DateFin;
            if (F_FORMDATESSESSIONS* jour = ligneUnique()) {
                jour->FDS_DateDebut = prevue.DateDebut;
                jour->FDS_DateFin = prevue.DateFin;
                detailsModifies_ = true;
            }
            couts_.recompute();
            reportMemesDates();
            return ScreenAnswer::Redisplay;
        });
        FIN_STD_DeclareCommande(RetirerLaDate, [this] {
            if (!modifiable())
                return ScreenAnswer::Stay;
            dates_.remove();
            detailsModifies_ = true;
            if (const F_FORMDATESSESSIONS* reste = ligneUnique(); reste && !dates_.lignes().empty())
                suitLigneUnique(reste->FDS_DateDebut, reste->FDS_DateFin);
            followDates();
            return ScreenAnswer::Redisplay;
        });
        FIN_STD_DeclareCommande(RecalculerLesCouts, [this] {
            if (!modifiable())
                return ScreenAnswer::Stay;
            couts_.recompute();
            // The real ones too: the participants may have been paid since.
            LignesDeCout couts = couts_.lignes();
            accumulateParticipants(couts, fiche);
            couts_.replace(couts);
            return ScreenAnswer::Redisplay;
        });
        FIN_STD_DeclareCommande(OuvrirParticipants, [this](ScreenCall&) {
            if (!requireRight(DroitFormation::Participants))
                return ScreenAnswer::Stay;
            if (creating() || modified()) {
                if (MAIN_AfficheMessage(Boite::Question, Poursuivre) != Reponse::Oui)
                    return ScreenAnswer::Stay;
                puisParticipants_ = true;
                ScreenCall call{Commande::Valider};
                const ScreenAnswer answer = FIN_STD_ExecuteCommande(call);
                puisParticipants_ = false;
                return answer;
            }
            PARTIC_L_ListeParticipants(fiche);
            rereadDetails();
            return ScreenAnswer::Redisplay;
        });
    }

    // --- Loading and saving

    SessionDeFormation saisie() const
    {
        return {.fiche = fiche,
                .effectifs = effectifs_,
                .dates = dates_.lignes(),
                .couts = couts_.lignes()};
    }

    void newRecord() override
    {
        source_ = copying() ? fiche.FO_Code : ShortString<10>();
        FicheCodee::newRecord();
        if (copying()) {
            fiche.FO_ElementPresent = {};
            fiche.FO_DateModifStatut = 0;
        } else {
            fiche.FO_StatutAbsence = Byte(SocieteCourante->DonneParforPG().DonneStatutAbsence());
            fiche.FO_TypeConvention =
                codeDeFormation(NatureCode::CodeTableGRH, TypeConvention, "002");
            fiche.FO_[0].PeriodeDeCalcul = Byte(SocieteCourante->DonneParforPG().DonnePeriodeRef());
            fiche.FO_[0].Annee = Int16(exercice_);
        }
        fiche.FO_Exercice = Int16(exercice_);
        fiche.FO_Statut =
            etapeDonnee_.isEmpty() ? etapes_.front().FE_.FORM_.CodeEtape.text() : etapeDonnee_;
        if (copying())
            fiche.FO_NoSession = Int16(numeroDeSession(fiche));
    }

    void recordLoaded() override
    {
        setSubtitle(fiche.FO_Code.text().trimmed() + "  " + fiche.FO_Intitule.text());
        stageSaisi_ = fiche.ST_Stage;
        natureDesAbsences_ =
            libelleDeFormation(NatureCode::NatureEvenement, fiche.FO_CodeNatureAbsence);
        codes_.reread();
        rereadDetails();
        showDossier();
    }

    // A copy starts from the dates and the budgets of its source.
    void rereadDetails()
    {
        F_FORMATION lue = fiche;
        if (!source_.isBlank())
            lue.FO_Code = source_;
        stockee_ = readSession(lue);
        if (!source_.isBlank()) {
            for (EffectifPrevu& effectif : stockee_.effectifs)
                effectif.participants = 0;
            for (LigneDeCout& ligne : stockee_.couts) {
                ligne.identifiant = 0;
                std::fill(ligne.montants.begin() + Cout::ReelIndividuel, ligne.montants.end(), 0.0);
            }
        } else if (creating()) {
            addAutomatiques(stockee_.couts, CoutsAutomatiques::Sessions);
        }
        payeCachee_ = paieLUnDe(caches_, stockee_.fiche);
        effectifs_ = stockee_.effectifs;
        dates_.set(stockee_.dates);
        couts_.set(stockee_.couts);
        reportee_ = dureeDesDates(stockee_);
        participants_ = stockee_.participants();
        detailsModifies_ = false;
    }

    bool otherChanges() override { return couts_.modifiee() || detailsModifies_; }

    bool refuse(int message, const QString& detail = {})
    {
        MAIN_AfficheMessage(Boite::Information, message, detail);
        return false;
    }

    bool complete() override
    {
        if (fiche.FO_DateDebut == 0 || fiche.FO_DateFin == 0)
            return refuse(SansDates);
        const Periode annee = anneeDeFormation(fiche.FO_Exercice);
        const bool dedans =
            !isBefore(fiche.FO_DateDebut, annee.debut) && !isBefore(annee.fin, fiche.FO_DateDebut);
        if (!dedans && !closing() &&
            (creating() || fiche.FO_DateDebut != stockee_.fiche.FO_DateDebut) &&
            MAIN_AfficheMessage(Boite::Confirmation,
                                creating() ? HorsExerciceCreation : HorsExercice,
                                QString::number(fiche.FO_Exercice)) != Reponse::Oui)
            return false;
        if (!acceptCouts(couts_.lignes()))
            return false;
        const std::vector<F_FORMDATESSESSIONS> dates = dates_.lignes();
        if (dates.empty())
            return refuse(AucuneDate);
        for (std::size_t i = 0; i < dates.size(); ++i) {
            if (dates[i].FDS_DateDebut == 0 || dates[i].FDS_DateFin == 0)
                return refuse(DateIncomplete, QString::number(i + 1));
        }
        if (fiche.FO_CadreFonctionnement.isBlank())
            return refuse(SansCadre);
        return true;
    }

    // Asked once the user has chosen to save.
    bool chooseRepercussion()
    {
        repercussion_ = {};
        SessionDeFormation session = saisie();
        if (reporteSelonLUtilisateur(session, reportee_))
            takeAnnees(session);
        const int changements = creating() ? 0 : changementsDe(stockee_, saisie());
        const int retirees = changements & ChangementSession::LignesRetirees; // from everybody
        if (changements != retirees)
            repercussion_ = FORM_G_ChoisitParticipantsAMettreAJour(fiche, changements);
        repercussion_.changements |= retirees;
        return true;
    }

    void beforeWrite() override
    {
        FicheCodee::beforeWrite();
        fiche.FO_DossierComplet = dossierComplet(fiche);
        if (!creating() && fiche.FO_Statut != stockee_.fiche.FO_Statut)
            fiche.FO_DateModifStatut = DonneDateDuJour();
        fiche.FO_NoSession = Int16(numeroDeSession(fiche));
    }

    // The participants, the lines that the session has now, then what they add up to.
    bool writeSession()
    {
        const SessionDeFormation session = saisie();
        return (repercussion_.changements == 0 ||
                repercuteSurParticipants(stockee_, session, repercussion_.changements,
                                         repercussion_.participants)) &&
               writeDetailsDeSession(session) && PARTIC_G_ActualiseCoutsSession(fiche) &&
               apporteCompetences(fiche);
    }

    const int exercice_;
    const SalariesCaches caches_{DroitFormation::Participants};
    const QString etapeDonnee_;
    ShortString<10> source_; // of a copy
    ShortString<10> stageSaisi_;
    std::vector<F_PARFOR_ETA> etapes_;
    int etape_ = 0;
    std::array<QString, 5> titres_;
    QString dossier_;
    QString periode_;
    int participants_ = 0;
    DureeDeFormation reportee_{}; // what the dates counted when the years last took it
    DureeDeFormation totauxDesDates_{};
    DureeDeFormation totauxDesAnnees_{};
    QString natureDesAbsences_;
    QString sansPaye_;
    bool payeCachee_ = false;
    SessionDeFormation stockee_;
    std::vector<EffectifPrevu> effectifs_;
    bool detailsModifies_ = false;
    bool puisParticipants_ = false;
    Repercussion repercussion_;

    CodesDeFormation codes_{*this, [this] { return modifiable(); }};
    PushedEnd finPoussee_;
    LignesSaisies<F_FORMDATESSESSIONS> dates_{*this, 10, 224,
                                              [](F_FORMDATESSESSIONS& jour, int colonne) {
                                                  return ResoutChampDateSession(jour, colonne);
                                              },
                                              [](const F_FORMDATESSESSIONS& jour) {
                                                  return jour.FDS_DateDebut == 0 &&
                                                         jour.FDS_DateFin == 0;
                                              }};
    GrilleDeCouts couts_{*this,
                         {.genre = GrilleDeCouts::Genre::Session,
                          .regles = [this] { return reglesDe(saisie()); },
                          .modifiable = [this] { return modifiable(); },
                          .payeCachee = [this] { return payeCachee_; }}};
};

JeuModes modesDeLaSession()
{
    JeuModes modes = GrilleDeCouts::modes(GrilleDeCouts::Genre::Session);
    for (int page = 0; page < DroitFormation::NombreDePages; ++page) {
        if (UFILED_FonctionAutorisee(DroitFormation::PremierePage + page))
            modes.add(premiereFamille + page);
    }
    return modes;
}

// --- The changes that go to the participants

class MiseAJourDesParticipants : public ContexteStandard {
public:
    MiseAJourDesParticipants(const F_FORMATION& session, int changements) : trouves_(changements)
    {
        using namespace ChangementSession;
        // In the order of the boxes.
        static constexpr std::array options{ChangementSession::TypeAction,
                                            Classification,
                                            Cadre,
                                            Convention,
                                            Dates,
                                            Couts,
                                            Montants,
                                            ChangementSession::TypeFinancement,
                                            ChangementSession::OrganismeFinancement,
                                            Recalcul};
        for (std::size_t i = 0; i < options.size(); ++i) {
            const int option = options[i];
            choix_[i] = (changements & option) != 0;
            const int champ = int(i) + 1;
            bind("option" + QString::number(champ), choix_[i]);
            // Only what has changed; after other hours or other dates, pay is always worked out
            // again.
            const Answer etat = !choix_[i]           ? Answer::Hidden
                                : option == Recalcul ? Answer::Disabled
                                                     : Answer::Yes;
            onField(choix_[i],
                    [=](FieldCall& call) { return call.validating() ? Answer::Yes : etat; });
        }
        for (const F_PARTICIPANT& fiche : participantsDe(session.FO_Code))
            participants_.push_back({fiche.IdPartic, fiche.SA_Matricule,
                                     libelleDeFormation(NatureCode::Salarie, fiche.SA_Matricule),
                                     true});
        MemoryRows& rows = MemoryRows::declare(
            *this, 1, [this] { return int(participants_.size()); }, [](int) {});
        bindGroup(201, [this, &rows](int colonne) -> ValueRef {
            static Participant aucun;
            Participant& p = rows.hasCurrent() ? participants_[rows.current()] : aucun;
            return colonne == 1   ? ValueRef(p.choisi)
                   : colonne == 2 ? ValueRef(p.matricule)
                                  : ValueRef(p.nom);
        });
        onValidate(20, [](FieldCall&) { return Answer::Yes; });
        FIN_STD_DeclareCommande(Commande::Valider, [this] {
            repercussion.changements = trouves_ & LignesRetirees;
            for (std::size_t i = 0; i < options.size(); ++i) {
                if (choix_[i])
                    repercussion.changements |= options[i];
            }
            if (repercussion.changements & (Convention | Dates | Couts | Montants))
                repercussion.changements |= Recalcul;
            for (const Participant& p : participants_) {
                if (p.choisi)
                    repercussion.participants.insert(p.id);
            }
            return ScreenAnswer::Close;
        });
    }

    Repercussion repercussion;

private:
    struct Participant {
        int id = 0;
        ShortString<10> matricule;
        QString nom;
        bool choisi = false;
    };

    const int trouves_;
    std::array<bool, 10> choix_{};
    std::vector<Participant> participants_;
};

} // namespace

Repercussion FORM_G_ChoisitParticipantsAMettreAJour(const F_FORMATION& session, int changements)
{
    constexpr int ecran = 1323;
    const auto choix = std::make_shared<MiseAJourDesParticipants>(session, changements);
    OuvreEcran(ecran, choix, {.alwaysModal = true});
    return choix->repercussion;
}

bool wantsDatesCounted(const DureeDeFormation& dates, const DureeDeFormation& annees)
{
    constexpr int tableEcarts = 7219;
    QStringList ecarts;
    for (std::size_t i = 0; i < dates.size(); ++i) {
        if (dates[i] != annees[i])
            ecarts << LibelleCodeTable(tableEcarts, int(i) + 1)
                          .arg(formatAmount(dates[i]), formatAmount(annees[i]));
    }
    return MAIN_AfficheMessage(Boite::Question, DatesEtConvention, ecarts.join(", ")) ==
           Reponse::Oui;
}

Answer followHeures(FieldCall& call, Real& surLeTempsDeTravail)
{
    const double heures = call.value.number();
    if (heures < 0)
        return Answer::No;
    followHeures(surLeTempsDeTravail, call.before.number(), heures);
    return Answer::YesRedisplay;
}

void FORM_G_GereSession(OptionsFiche options, int exercice, const QString& etape)
{
    OuvreEcran(FicheSession, std::make_shared<FicheDeSession>(options, exercice, etape),
               {.modes = modesDeLaSession(), .workspace = true});
}

void FORM_G_CreeSession(QString& code)
{
    const auto fiche = std::make_shared<FicheDeSession>(OptionsFiche{.mode = ModeFiche::Creation},
                                                        ExerciceFormationCourant(), "", code);
    OuvreEcran(FicheSession, fiche, {.modes = modesDeLaSession()});
    if (!fiche->codeEcrit.isEmpty())
        code = fiche->codeEcrit;
}

void declareSessionSamples()
{
    const auto premiere = [] {
        const auto sessions = openFile<F_FORMATION>();
        for (const F_FORMATION& session : records(sessions, 1)) {
            if (participantsDe(session.FO_Code).size() > 1)
                return session;
        }
        return F_FORMATION();
    };
    declareScreenSample(FicheSession, [=] {
        const F_FORMATION session = premiere();
        OuvreEcran(FicheSession,
                   std::make_shared<FicheDeSession>(OptionsFiche{.record = session.NoEnreg},
                                                    session.FO_Exercice),
                   {.modes = modesDeLaSession()});
    });
    declareScreenSample(1318, FicheSession, {.number = 303});
    declareScreenSample(1323, [=] {
        using namespace ChangementSession;
        FORM_G_ChoisitParticipantsAMettreAJour(premiere(), Dates | Convention | Recalcul | Couts);
    });
}

} // namespace ravo
