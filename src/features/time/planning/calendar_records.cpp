#include "features/time/planning/calendar_records.h"

#include "core/database/company/bases.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/forms/pushed_end.h"
#include "core/payroll/events/company_calendar.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "features/time/parameters/groups.h"
#include "features/time/parameters/time_fields.h"
#include "toolkit/common/coded_record.h"
#include "toolkit/common/computed_texts.h"
#include "toolkit/common/record_use.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/standard/deletion.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {

namespace {

enum Ecran { FichePeriode = 582, FicheJour, ListeDesJours };
enum Champ { Date = 1, Option = 5 };
constexpr int groupeTextes = 210;
constexpr int reservationTables = 2252;
constexpr int tableJours = 6026; // every day, then Saturday to Friday
constexpr int tableEtats = 157;
constexpr int messageIncomplet = 366;

int typeDe(int salarie)
{
    return salarie != 0 ? TypeCalendrier::Salarie : TypeCalendrier::Societe;
}

class FicheCalendrier : public Fiche<F_GHRCAL> {
public:
    FicheCalendrier(const OptionsFiche& options, int salarie, DayNumber jour, bool jourSeul)
        : Fiche(options), salarie_(salarie), jour_(jour)
    {
        bind("debut", debut_);
        bind("fin", fin_);
        bind("donneEtat", donneEtat_);
        bind("donneModele", donneModele_);
        bindTexts(*this, groupeTextes, [this](int) {
            return titreDuGroupe(TypeFiche::ModeleHebdomadaire, fiche.CL_Critere_.ModJournalier);
        });
        champSi(
            *this, Date, [jourSeul] { return !jourSeul; },
            [this](FieldCall& call) { return saisieDate(call); });
        champSi(*this, fiche.CL_Critere_.EtatJour, [this] { return donneEtat_; });
        champSi(
            *this, fiche.CL_Critere_.ModJournalier, [this] { return donneModele_; },
            [](FieldCall& call) { return saisieGroupe(call, TypeFiche::ModeleHebdomadaire); });
        onField(Option, reaffiche);
        reserveForWriting([] { return ReserveTraitementListe(reservationTables); });
        beforeSaving([this](CommandCall& call) {
            if (donneEtat_ || donneModele_)
                return Check::GoOn;
            MAIN_AfficheMessage(Boite::Information, messageIncomplet);
            return call.stay();
        });
    }

private:
    // No date stands for the weekly pattern, which never ends.
    Answer saisieDate(FieldCall& call)
    {
        if (!call.changed())
            return Answer::Yes;
        const auto jour = DayNumber(call.value.integer());
        const bool isStart = call.field.donnee == ValueRef(debut_);
        if (!isStart && jour < debut_)
            return refuseAvec(call, programText(u"TPSFIN"));
        if (isStart && jour == 0)
            fin_ = 0;
        else if (isStart)
            poussee_.follow(jour, fin_);
        return Answer::YesRedisplay;
    }

    void newRecord() override
    {
        if (copying())
            return;
        fiche.CL_TypeCalendrier = Byte(typeDe(salarie_));
        fiche.SA_No_Salarie = salarie_;
        fiche.CL_PeriodeDebut = fiche.CL_PeriodeFin = jour_;
        fiche.CL_TypeParametre = DonneLEtat;
    }

    void recordLoaded() override
    {
        const bool pattern = fiche.CL_PeriodeFin == DateSansFin;
        debut_ = pattern ? DayNumber(0) : fiche.CL_PeriodeDebut.get();
        fin_ = pattern ? DayNumber(0) : fiche.CL_PeriodeFin.get();
        donneEtat_ = fiche.CL_TypeParametre & DonneLEtat;
        donneModele_ = fiche.CL_TypeParametre & DonneLeModele;
        lues_ = values();
    }

    using Values = std::tuple<DayNumber, DayNumber, bool, bool>;
    Values values() const { return {debut_, fin_, donneEtat_, donneModele_}; }
    bool otherChanges() override { return values() != lues_; }

    void beforeWrite() override
    {
        fiche.CL_PeriodeDebut = debut_;
        fiche.CL_PeriodeFin = fin_ != 0 ? fin_.get() : DateSansFin;
        fiche.CL_NoCritere = debut_ != 0 && debut_ == fin_ ? CritereJour : CriterePeriode;
        fiche.CL_TypeParametre =
            Byte((donneEtat_ ? DonneLEtat : 0) | (donneModele_ ? DonneLeModele : 0));
    }

    const int salarie_;
    const DayNumber jour_;
    Day debut_;
    Day fin_;
    PushedEnd poussee_;
    bool donneEtat_ = false;
    bool donneModele_ = false;
    Values lues_;
};

class ListeCalendrier : public ContexteListe {
public:
    ListeCalendrier(int salarie, DayNumber jour) : salarie_(salarie)
    {
        prepareCle(Bord::Debut);
        FSS_L_InitContexteListe({.fichier = jour_});
        bind("jours", jours_);
        bind("etat", etat_);
        bind("modele", modele_);
        bind("debut", debut_);
        bind("fin", fin_);
        onListCommand({Commande::Creer, Commande::Modifier, Commande::Dupliquer},
                      [=, this](OptionsFiche options) {
                          options.serie = false;
                          openFiche<FicheCalendrier>(FichePeriode, options, salarie_, jour, false);
                      });
        onListCommand(Commande::Supprimer,
                      [this] { FSS_S_OuvreFiche(*this, jour_, {.reserve = reserveDeletion}); });
    }

private:
    RowAnswer acceptLigne() override
    {
        return jour_->CL_TypeCalendrier == typeDe(salarie_) && jour_->SA_No_Salarie == salarie_
                   ? RowAnswer::Accept
                   : RowAnswer::Stop;
    }

    bool prepareCle(Bord bord) override
    {
        PrepareCleCalendrier(*jour_, typeDe(salarie_), salarie_ + (bord == Bord::Fin), 0, 0);
        return true;
    }

    void loadLigne() override
    {
        const bool pattern = jour_->CL_PeriodeFin == DateSansFin;
        debut_ = pattern ? DayNumber(0) : jour_->CL_PeriodeDebut.get();
        fin_ = pattern ? DayNumber(0) : jour_->CL_PeriodeFin.get();
        jours_ = LibelleCodeTable(tableJours, jour_->CL_TypeJour + 1);
        const auto& critere = jour_->CL_Critere_;
        etat_ = jour_->CL_TypeParametre & DonneLEtat
                    ? LibelleCodeTable(tableEtats, critere.EtatJour + 1)
                    : QString();
        modele_ = jour_->CL_TypeParametre & DonneLeModele
                      ? titreDuGroupe(TypeFiche::ModeleHebdomadaire, critere.ModJournalier)
                      : QString();
    }

    const int salarie_;
    const File<F_GHRCAL> jour_ = files().add<F_GHRCAL>();
    Day debut_;
    Day fin_;
    QString jours_;
    QString etat_;
    QString modele_;
};

} // namespace

void showJoursDuCalendrier(int salarie, DayNumber jour)
{
    OuvreEcran(ListeDesJours, std::make_shared<ListeCalendrier>(salarie, jour),
               {.alwaysModal = true});
}

void editJour(int salarie, DayNumber jour)
{
    const auto calendriers = openFile<F_GHRCAL>();
    const bool stored = GHRCAL_LitJour(calendriers, salarie, jour);
    OuvreEcran(FicheJour,
               std::make_shared<FicheCalendrier>(
                   stored ? OptionsFiche{.record = calendriers.recordNumber()}
                          : OptionsFiche{.mode = ModeFiche::Creation},
                   salarie, jour, true),
               {.alwaysModal = true});
}

} // namespace ravo
