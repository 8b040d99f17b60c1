#include "features/training/session_form.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/links/training_totals.h"
#include "core/datamodel/records/F_PARFOR_ETA.h"
#include "core/datamodel/sheets/general_sheets.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/datamodel/tables/table_types.h"
#include "core/forms/pushed_end.h"
#include "core/payroll/employees/hidden_employees.h"
#include "core/payroll/training/planned_sessions.h"
#include "core/payroll/training/session_costs.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/session/rights.h"
#include "features/training/cost_grid.h"
#include "features/training/session_record.h"
#include "features/training/training.h"
#include "features/training/training_codes.h"
#include "toolkit/common/coded_record.h"
#include "toolkit/fields/choices/choice_fields.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/screen_audit.h"

namespace ravo {
namespace {

using namespace TypeTableGRH;

constexpr int tableDossier = 290;

enum Message { MemesDates = 331, FormateurInscrit = 345, Poursuivre = 435 };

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

} // namespace

void FicheDeSession::declareCodes()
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

void FicheDeSession::takeItsStage()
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

void FicheDeSession::declareDossier()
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
        onField(PremierElement + i, {.display = demande, .validate = [=, this](FieldCall& call) {
                                         fiche.FO_ElementPresent[i] = Byte(call.value.integer());
                                         showDossier();
                                         return Answer::YesRedisplay;
                                     }});
    }
}

void FicheDeSession::showDossier()
{
    dossier_ = LibelleCodeTable(tableDossier, int(dossierComplet(fiche)) + 1);
    const auto courante = std::ranges::find_if(etapes_, [this](const F_PARFOR_ETA& etape) {
        return etape.FE_.FORM_.CodeEtape == fiche.FO_Statut;
    });
    etape_ = courante == etapes_.end() ? 0 : int(courante - etapes_.begin());
}

F_FORMDATESSESSIONS* FicheDeSession::ligneUnique()
{
    return dates_.lignes().size() <= 1 ? &dates_.premiere() : nullptr;
}

void FicheDeSession::declareDates()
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
        onField(
            champ,
            {.enter = [this](FieldCall&) { return modifiable() ? Answer::Yes : Answer::LockCell; },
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
void FicheDeSession::followDates()
{
    SessionDeFormation session = saisie();
    if (session.dates.empty() || !aUneSeuleDuree(session))
        return;
    reporteSurLesAnnees(session, reportee_);
    takeAnnees(session);
}

void FicheDeSession::takeAnnees(const SessionDeFormation& session)
{
    reportee_ = dureeDesDates(session);
    fiche.FO_ = session.fiche.FO_;
    couts_.recompute();
}

void FicheDeSession::suitLigneUnique(DayNumber debut, DayNumber fin)
{
    if (!ligneUnique() || (fiche.FO_DateDebut == debut && fiche.FO_DateFin == fin))
        return;
    fiche.FO_DateDebut = debut;
    fiche.FO_DateFin = fin;
    couts_.recompute();
    reportMemesDates();
}

void FicheDeSession::reportMemesDates()
{
    const F_FORMATION autre = sessionAuxMemesDates(fiche);
    if (!autre.FO_Code.isBlank())
        MAIN_AfficheMessage(Boite::Information, MemesDates,
                            autre.FO_Code.text().trimmed() + "  " + autre.FO_Intitule.text());
}

void FicheDeSession::declareAnnees()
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
    onField(HeuresDeLAnnee, {.enter = premiere, .validate = siChange([this](FieldCall& call) {
                                                    const Answer answer = followHeures(
                                                        call, fiche.FO_[0].HeuresAbsenceSociete);
                                                    if (accepts(answer))
                                                        followAnnees();
                                                    return answer;
                                                })});
    onField(DureeDeLAnnee + 1, {.enter = premiere, .validate = siChange([this](FieldCall& call) {
                                                       if (call.value.number() < 0)
                                                           return Answer::No;
                                                       fiche.FO_[0].HeuresAbsenceSociete =
                                                           call.value.number();
                                                       followAnnees();
                                                       return Answer::YesRedisplay;
                                                   })});
}

void FicheDeSession::followAnnees()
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

void FicheDeSession::declareEffectifs()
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
    onField(EffectifPrevuSaisi,
            {.enter = [this](FieldCall&) { return modifiable() ? Answer::Yes : Answer::LockCell; },
             .validate = siChange([this](FieldCall& call) {
                 if (call.value.integer() < 0)
                     return Answer::No;
                 detailsModifies_ = true;
                 couts_.recompute();
                 return Answer::YesRedisplay;
             })});
}

void FicheDeSession::declareCommandes()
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

} // namespace ravo
