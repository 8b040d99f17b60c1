// The form in which a training session is created and changed.
#pragma once

#include "core/datamodel/records/F_PARFOR_ETA.h"
#include "core/forms/pushed_end.h"
#include "core/payroll/employees/hidden_employees.h"
#include "core/payroll/training/session_costs.h"
#include "features/training/cost_grid.h"
#include "features/training/session_record.h"
#include "features/training/training.h"
#include "features/training/training_codes.h"
#include "toolkit/common/coded_record.h"
#include "toolkit/common/editable_rows.h"

namespace ravo {

class FicheDeSession : public FicheCodee<F_FORMATION> {
public:
    FicheDeSession(const OptionsFiche& options, int exercice, const QString& etape = {},
                   const QString& code = {});

private:
    bool modifiable() { return FIN_STD_FicheModifiable() && !estClose(fiche); }

    // --- The fields: session_fields.cpp

    void declareCodes();
    void takeItsStage();
    void declareDossier();
    void showDossier();

    // --- The dates: those of the session are those of its only line

    F_FORMDATESSESSIONS* ligneUnique();
    void declareDates();
    void followDates();
    void takeAnnees(const SessionDeFormation& session);
    void suitLigneUnique(DayNumber debut, DayNumber fin);
    void reportMemesDates();

    // --- The years of the agreement, and the headcounts

    void declareAnnees();
    void followAnnees();
    void declareEffectifs();

    // --- The commands

    void declareCommandes();

    // --- Loading and saving: session_record.cpp

    SessionDeFormation saisie() const;
    void newRecord() override;
    void recordLoaded() override;
    void rereadDetails();
    bool otherChanges() override { return couts_.modifiee() || detailsModifies_; }

    bool complete() override;
    bool chooseRepercussion();
    void beforeWrite() override;
    bool writeSession();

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

} // namespace ravo
