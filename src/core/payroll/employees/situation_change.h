// What an edit of the personnel record leaves in the histories: which kinds, at which dates, and
// with which reason for the annual declaration. The user may adjust it before it is recorded.
#pragma once

#include "core/datamodel/histories/change_reasons.h"
#include "core/datamodel/histories/histories.h"
#include "core/datamodel/records/F_RENSSAL.h"

namespace ravo {

// FP_InfosDADSUBTP_.Activite
namespace Activite {
constexpr Byte Poursuivie = 0;
constexpr Byte Interrompue = 1;
constexpr Byte Reprise = 2;
} // namespace Activite

// The last day of the payslip that closes next: his, or without a record, that of the month.
DayNumber finDuProchainBulletin(const F_RENSSAL* fiche = nullptr);

// Whether former values may last until that day, which the user typed. New ones count at once: the
// payslips until then would pay them already, so a change of pay is refused until that closing, and
// any other is asked about.
bool acceptDateEffet(DayNumber date, DayNumber finDuBulletin, bool changeLaPaie);

class SuiviSituation {
public:
    // `cumuls` hold the new salary values, and `anciennesValeurs` the former ones. An amendment
    // that ends with this edit has its last day. `redonneLeSalaire`: a workbook tells the salary
    // with the day of the post, which is that of both.
    SuiviSituation(FileOwner& owner, const F_RENSSAL& ancienne, const F_RENSSAL& nouvelle,
                   const ValeursSalaire& anciennesValeurs, Class_CumulSalarie* cumuls,
                   DayNumber finAvenant = 0, bool redonneLeSalaire = false);

    // Who was never closed has no past, unless the user asks for one.
    void ask();

    // Whether the user has a say; otherwise enregistre() does what the company's settings ask.
    bool needsConfirmation() const;
    bool misEnSommeilOuReveille() const;
    // An entry or a departure has its own date.
    bool dateImposee() const;
    bool activiteModifiable() const;
    // The open payslip pays its first days at the former salary, unless another type of salary
    // takes its place: then it pays all of them at the new one.
    bool coupeLeBulletin() const;
    bool changeDeType() const;

    // His last payslip is closed, and he stays gone: nothing changes for him any more, so what is
    // typed was so all along.
    bool correctsLeaver() const;
    // The change comes after payslips that were closed without it.
    bool precedeLaCloture() const;
    // What this edit corrects the day of: his post, or the salary that came with it.
    std::optional<JourCorrige> posteDeplace() const;
    // The day typed for his new establishment or contract, when the next payslip, which already has
    // it, ends before; otherwise 0.
    DayNumber annonce() const { return annonce_; }

    // A change of situation that neither a hire, a departure nor a day that was typed dates.
    bool isUndated() const;

    void declare(bool declaration);
    // Whether the former values may last until that day.
    bool acceptDateEffet(DayNumber date) const;
    void setDateChangement(DayNumber date);
    void setDateEffet(DayNumber date);
    void setActivite(Byte valeur);
    // No history at all, unless he comes back: nothing else has his former stay.
    void abandonne();
    // A correction of everything else: only what he was paid, and for which hours, was so until
    // now.
    void keepPayOnly();

    // One transaction. The reason of a change of activity also goes to `fiche`, to be written.
    [[nodiscard]] bool save(F_RENSSAL& fiche) const;

    EnsembleHistoriques detectes; // what differs from his last closing
    EnsembleHistoriques types;
    Day dateChangement;
    Day dateEffet; // the last day of the former values
    std::array<ShortString<58>, 4> commentaires;
    ShortString<10> motif;
    bool aDeclarer = false;
    bool sansDeclaration = false;
    Byte activite = Activite::Poursuivie;

private:
    std::optional<JourCorrige> jourCorrige(int type) const;
    bool comesBack() const;
    bool partChange() const;
    bool changesHisLaterPay() const;
    bool changesHisSalary() const;
    // The first day of his new post, or after his amendment, when this edit gives it with another
    // salary and the next payslip pays days before it; otherwise 0.
    DayNumber newSalaryFrom() const;
    // That of a salary of which closed payslips paid days without it: of the new post that comes
    // with it, or of the salary that it corrects; otherwise 0.
    DayNumber lateSalaryFrom() const;
    // Of these, that of a new post: it dates his salary, whatever else this edit changes.
    DayNumber salaireDuPosteDepuis() const;
    // The day of his last salary, when this edit corrects it alone, as that of the post that came
    // with it.
    std::optional<JourCorrige> movedSalary() const;
    // That of a raise which was told without its day.
    std::optional<JourCorrige> datedSalary() const;
    DayNumber firstRevisedDay() const;
    DayNumber firstDayOfOtherRates() const;
    bool saveMove(F_RENSSAL& deplace) const;
    // When this edit gives him another post without saying since when: the first day on which he
    // has it, or had it if it is the one of before. 0 otherwise.
    DayNumber jourDuNouveauPoste(const DescriptionChangement& description) const;
    // Whether his last closed payslip has the same ones; nothing when it doesn't tell.
    std::optional<bool> estPaye(const ValeursSalaire& valeurs) const;
    // The first day of the post that this edit gives him, or corrects, when it does nothing else.
    DayNumber prisDePoste() const;
    // The day that he typed for what this edit changes: his establishment, his contract or his
    // post.
    void lisJourSaisi(const F_RENSSAL& avant);
    void propose();
    ChangementSituation changement(const F_RENSSAL& nouvelle) const;
    void proposeMotif();
    void proposeActivite();
    DayNumber knownDay() const;
    void computeDates();

    FileOwner& owner_;
    const F_RENSSAL ancienne_;
    F_RENSSAL nouvelle_;
    const ValeursSalaire anciennesValeurs_;
    const ValeursSalaire nouvellesValeurs_;
    const DayNumber finAvenant_;
    const bool redonneLeSalaire_;
    bool avecPasse_;
    bool sommeilChange_ = false;
    int natures_ = 0;
    DayNumber jourSaisi_ = 0;
    DayNumber jourDuLieu_ = 0; // of his place, when his salary changes later
    DayNumber annonce_ = 0;
    bool changementSaisi_ = false;
    bool effetSaisi_ = false;
};

} // namespace ravo
