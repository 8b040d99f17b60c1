#include "core/payroll/employees/situation_change.h"

#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/past_salary.h"
#include "core/payroll/employees/salary_values.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"

namespace ravo {

namespace {

ValeursSalaire nouveauSalaire(const F_RENSSAL& nouvelle, const ValeursSalaire& ancien,
                              Class_CumulSalarie* cumuls)
{
    return cumuls ? readValeursDuContrat(*cumuls, nouvelle.FP_Salaire_.Type).salaire : ancien;
}

// No payslip depends on them.
EnsembleHistoriques horsPaie()
{
    using namespace TypeHistorique;
    EnsembleHistoriques types;
    for (const int type : {Adresse, Nationalite, SecuriteSociale, Famille, Medecine, Commentaire})
        types.set(type);
    return types;
}

} // namespace

SuiviSituation::SuiviSituation(FileOwner& owner, const F_RENSSAL& ancienne,
                               const F_RENSSAL& nouvelle, const ValeursSalaire& anciennesValeurs,
                               Class_CumulSalarie* cumuls, DayNumber finAvenant,
                               bool redonneLeSalaire)
    : owner_(owner), ancienne_(ancienne), nouvelle_(nouvelle), anciennesValeurs_(anciennesValeurs),
      nouvellesValeurs_(nouveauSalaire(nouvelle, anciennesValeurs, cumuls)),
      finAvenant_(finAvenant), redonneLeSalaire_(redonneLeSalaire),
      avecPasse_(ancienne.FP_Salaire_.DateDeCloture != 0 || comesBack() || newSalaryFrom() != 0)
{
    if (avecPasse_)
        propose();
}

void SuiviSituation::ask()
{
    if (!std::exchange(avecPasse_, true))
        propose();
    sansDeclaration = !aDeclarer;
}

// What this edit changes, unless it is back to what it was at his last closing.
void SuiviSituation::propose()
{
    const auto changes = [this](const F_RENSSAL& fiche, const ValeursSalaire& salaire) {
        EnsembleHistoriques types = HST_DetecteChangements(fiche, nouvelle_, true);
        if (salaire != nouvellesValeurs_)
            types.set(TypeHistorique::Salaire);
        return types;
    };
    const auto sommeil = [](const F_RENSSAL& fiche) { return fiche.FP_Etab_.MiseEnSommeil; };
    const bool touche = sommeil(ancienne_) != sommeil(nouvelle_);
    detectes = changes(ancienne_, anciennesValeurs_);
    if (detectes.none())
        return;

    F_RENSSAL avant = ancienne_;
    ValeursSalaire salaireAvant = anciennesValeurs_;
    EnsembleHistoriques lus = detectes;
    lus.set(TypeHistorique::DADSU, touche || lus[TypeHistorique::DADSU]);
    HST_RestaureALaDate(owner_, avant, DayNumber(HST_DebutDesCorrections(ancienne_, nouvelle_) - 1),
                        lus, &salaireAvant);
    detectes &= changes(avant, salaireAvant);
    // An amendment of some days leaves him the salary that he had, and was paid all the same.
    if ((finAvenant_ != 0 && newSalaryFrom() != 0) || movedSalary())
        detectes.set(TypeHistorique::Salaire);
    types = detectes;

    sommeilChange_ = touche && sommeil(avant) != sommeil(nouvelle_);
    auto& motifChoisi = nouvelle_.FP_AutresDADSU_.MotifChangSit;
    if (touche && !sommeilChange_ && motifChoisi == ancienne_.FP_AutresDADSU_.MotifChangSit)
        motifChoisi = avant.FP_AutresDADSU_.MotifChangSit;
    if (detectes.none())
        return;
    if (correctsLeaver()) {
        // A raise of his last days may be learnt once he has gone.
        if (nouvelle_.FP_Affectation_.DateEntree != ancienne_.FP_Affectation_.DateEntree)
            jourSaisi_ = lateSalaryFrom();
        // Only a payslip that is still to come would take his new pay for that of before.
        const bool paidAgain =
            jourSaisi_ != 0 || nouvelle_.FP_EtatPaieComplementaire != EtatComplementaire::Aucun;
        types &= EnsembleHistoriques().set(TypeHistorique::Salaire, paidAgain);
        sansDeclaration = types.any() && parametresPaie().PP_HistoriquesNon.isEmpty();
        computeDates();
        return;
    }

    lisJourSaisi(avant);
    if (sommeilChange_)
        activite = nouvelle_.FP_Etab_.MiseEnSommeil ? Activite::Interrompue : Activite::Reprise;
    proposeMotif();
    computeDates();
    proposeActivite();
    aDeclarer = !motif.isEmpty() || sommeilChange_;
    sansDeclaration = !aDeclarer && (parametresPaie().PP_HistoriquesNon.isEmpty() || comesBack());
}

bool SuiviSituation::needsConfirmation() const
{
    return aDeclarer || (sansDeclaration && parametresPaie().PP_HistoriquesAuto.isEmpty());
}

bool SuiviSituation::misEnSommeilOuReveille() const
{
    return sommeilChange_;
}

bool SuiviSituation::comesBack() const
{
    return nouvelle_.FP_Societe_.DateDEmbauche != ancienne_.FP_Societe_.DateDEmbauche &&
           HST_EstAutreSejour(ancienne_, nouvelle_);
}

// Whether he leaves, on another day or for another reason than he did.
bool SuiviSituation::partChange() const
{
    const auto& avant = ancienne_.FP_Societe_;
    const auto& apres = nouvelle_.FP_Societe_;
    return apres.DateDepart != 0 &&
           (apres.DateDepart != avant.DateDepart || apres.MotifDepart != avant.MotifDepart);
}

bool SuiviSituation::changesHisLaterPay() const
{
    return ancienne_.FP_AutresDADSU_.MotifChangSit != nouvelle_.FP_AutresDADSU_.MotifChangSit ||
           ancienne_.FP_PortabiliteCouverture != nouvelle_.FP_PortabiliteCouverture ||
           ancienne_.FP_EtatPaieComplementaire != nouvelle_.FP_EtatPaieComplementaire;
}

bool SuiviSituation::correctsLeaver() const
{
    const auto& avant = ancienne_.FP_Societe_;
    const auto& apres = nouvelle_.FP_Societe_;
    return avant.DateDepart != 0 && avant.DateDepart <= ancienne_.FP_Salaire_.DateDeCloture &&
           apres.DateDepart == avant.DateDepart && apres.MotifDepart == avant.MotifDepart &&
           !comesBack() && !sommeilChange_ && !changesHisLaterPay();
}

DayNumber SuiviSituation::newSalaryFrom() const
{
    const auto& presence = ancienne_.FP_Societe_;
    const DayNumber poste = nouvelle_.FP_Affectation_.DateEntree;
    const DayNumber entree = poste != ancienne_.FP_Affectation_.DateEntree ? poste
                             : finAvenant_ != 0                            ? addDays(finAvenant_, 1)
                                                                           : DayNumber(0);
    const DayNumber cloture = ancienne_.FP_Salaire_.DateDeCloture;
    const DayNumber debut =
        cloture != 0 ? addDays(cloture, 1) : SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
    const bool wasPaid =
        anciennesValeurs_.SalaireBase != Operand() || anciennesValeurs_.SalaireHoraire != Operand();
    return wasPaid && anciennesValeurs_ != nouvellesValeurs_ && presence.DateDEmbauche != 0 &&
                   presence.DateDEmbauche == nouvelle_.FP_Societe_.DateDEmbauche &&
                   entree > std::max(debut, presence.DateDEmbauche.get()) &&
                   entree <= finDuProchainBulletin(&ancienne_)
               ? entree
               : DayNumber(0);
}

DayNumber SuiviSituation::lateSalaryFrom() const
{
    const DayNumber embauche = ancienne_.FP_Societe_.DateDEmbauche;
    const DayNumber cloture = ancienne_.FP_Salaire_.DateDeCloture;
    if (!detectes[TypeHistorique::Salaire] || cloture == 0 || comesBack() || partChange())
        return 0;
    const DayNumber avant = ancienne_.FP_Affectation_.DateEntree;
    const DayNumber poste = nouvelle_.FP_Affectation_.DateEntree;
    if (poste != avant) {
        const bool isDated =
            avant != 0 && poste > embauche && poste <= cloture &&
            (poste > avant || (changesHisSalary() && dateSonSalaire(owner_, ancienne_, poste)));
        return isDated ? poste : DayNumber(0);
    }
    if (changeDeType())
        return 0;
    // The last change gave him the salary that this edit corrects.
    const DayNumber change =
        HST_ChercheALaDate(owner_, TypeHistorique::Salaire, ancienne_, DateSansFin - 1);
    if (change <= embauche || change >= cloture || estPaye(anciennesValeurs_) != false)
        return 0;
    // A payslip that knew of it has neither salary, but the mean of both.
    F_RENSSAL alors = ancienne_;
    ValeursSalaire avantLui = anciennesValeurs_;
    HST_RestaureALaDate(owner_, alors, change, EnsembleHistoriques().set(TypeHistorique::Salaire),
                        &avantLui);
    return estPaye(avantLui) == true ? addDays(change, 1) : DayNumber(0);
}

DayNumber SuiviSituation::salaireDuPosteDepuis() const
{
    if (nouvelle_.FP_Affectation_.DateEntree == ancienne_.FP_Affectation_.DateEntree)
        return 0;
    const DayNumber nouveau = newSalaryFrom();
    return nouveau != 0 ? nouveau : lateSalaryFrom();
}

std::optional<JourCorrige> SuiviSituation::jourCorrige(int type) const
{
    return HST_JourCorrige(type, ancienne_, nouvelle_, anciennesValeurs_ != nouvellesValeurs_);
}

std::optional<JourCorrige> SuiviSituation::posteDeplace() const
{
    if (const auto moved = movedSalary())
        return moved;
    // Another raise, of an earlier day, tells nothing of when he got his planning.
    const bool isRaise = anciennesValeurs_ != nouvellesValeurs_ &&
                         anciennesValeurs_.HoraireBase == nouvellesValeurs_.HoraireBase;
    return isRaise ? std::nullopt : jourCorrige(TypeHistorique::Affectation);
}

std::optional<JourCorrige> SuiviSituation::movedSalary() const
{
    if (const std::optional<JourCorrige> dated = datedSalary())
        return dated;
    const auto corrected = jourCorrige(TypeHistorique::Affectation);
    const EnsembleHistoriques ofAPost = EnsembleHistoriques()
                                            .set(TypeHistorique::Affectation)
                                            .set(TypeHistorique::Poste)
                                            .set(TypeHistorique::Salaire);
    const DayNumber embauche = ancienne_.FP_Societe_.DateDEmbauche;
    if (!corrected || (detectes & ~ofAPost).any() || anciennesValeurs_ != nouvellesValeurs_ ||
        ancienne_.FP_GHR_CodePAM != nouvelle_.FP_GHR_CodePAM ||
        std::min(corrected->de, corrected->vers) <= addDays(embauche, 1) ||
        corrected->vers > finDuProchainBulletin(&ancienne_))
        return std::nullopt;
    const DayNumber veille = addDays(corrected->de, -1);
    return HST_ChercheALaDate(owner_, TypeHistorique::Salaire, ancienne_, veille) == veille
               ? corrected
               : std::nullopt;
}

std::optional<JourCorrige> SuiviSituation::datedSalary() const
{
    const DayNumber cloture = ancienne_.FP_Salaire_.DateDeCloture;
    const DayNumber poste = nouvelle_.FP_Affectation_.DateEntree;
    const DayNumber embauche = ancienne_.FP_Societe_.DateDEmbauche;
    if (!redonneLeSalaire_ || cloture == 0 || comesBack() || partChange() || changeDeType() ||
        anciennesValeurs_ != nouvellesValeurs_ || poste == ancienne_.FP_Affectation_.DateEntree ||
        poste == addDays(cloture, 1) || poste <= addDays(embauche, 1) ||
        poste > finDuProchainBulletin(&ancienne_))
        return std::nullopt;
    // It counts from the open payslip on then.
    const auto lastChange = [this](DayNumber date) {
        return HST_ChercheALaDate(owner_, TypeHistorique::Salaire, ancienne_, date);
    };
    return lastChange(DateSansFin - 1) == cloture && lastChange(addDays(cloture, -1)) < poste &&
                   estPaye(anciennesValeurs_) == false
               ? std::optional(JourCorrige{addDays(cloture, 1), poste})
               : std::nullopt;
}

std::optional<bool> SuiviSituation::estPaye(const ValeursSalaire& valeurs) const
{
    const int cumul = cumulDuSalaire(nouvelle_.FP_Salaire_.Type);
    const Operand& salaire =
        cumul == Cumul::SalaireHoraire ? valeurs.SalaireHoraire : valeurs.SalaireBase;
    const double paye = surLeDernierBulletin(ancienne_, cumul);
    if (paye == 0 || salaire.isCode())
        return std::nullopt;
    const Operand& heures = valeurs.HoraireBase;
    return salaire.value() == paye &&
           (heures.isCode() ||
            heures.value() == surLeDernierBulletin(ancienne_, Cumul::HoraireContrat));
}

void SuiviSituation::lisJourSaisi(const F_RENSSAL& avant)
{
    const auto dayOf = [&](int type, auto code, auto date) -> DayNumber {
        const DayNumber ancien = date(ancienne_), nouveau = date(nouvelle_);
        const DayNumber veille = addDays(ancien, -1);
        const bool changedThen = ancien != 0 && ancien != nouveau && detectes[type] &&
                                 HST_ChercheALaDate(owner_, type, ancienne_, veille) == veille;
        if (const auto corrected = jourCorrige(type); corrected && changedThen)
            return corrected->vers;
        // With the day of before it, his last change never was.
        if (changedThen && code(ancienne_) != code(nouvelle_) && nouveau < ancien)
            return ancien;
        return detectes[type] && code(avant) != code(nouvelle_) && date(avant) != date(nouvelle_)
                   ? nouveau
                   : DayNumber(0);
    };
    using F = const F_RENSSAL&;
    const DayNumber lieu = dayOf(
        TypeHistorique::Etablissement, [](F fiche) { return fiche.FP_Etab_.Code; },
        [](F fiche) { return fiche.FP_Etab_.DateDEntree; });
    const DayNumber contrat = dayOf(
        TypeHistorique::Contrat, [](F fiche) { return fiche.FP_Contrat_.Nature; },
        [](F fiche) { return fiche.FP_Contrat_.DateDebutt; });
    const DayNumber day = lieu != 0 ? lieu : contrat;
    // Another salary counts from the open payslip on, unless it is that of another contract.
    const bool paidOtherwise =
        changesHisSalary() && contrat == 0 && day <= ancienne_.FP_Salaire_.DateDeCloture;
    // Whoever comes back still has the period of his last payslip.
    const DayNumber fin = finDuProchainBulletin(comesBack() ? nullptr : &ancienne_);
    annonce_ = day > fin ? day : DayNumber(0);
    jourSaisi_ = annonce_ == 0 ? salaireDuPosteDepuis() : DayNumber(0);
    if (jourSaisi_ == 0)
        jourSaisi_ = day > nouvelle_.FP_Societe_.DateDEmbauche && annonce_ == 0 && !paidOtherwise
                         ? day
                         : std::max(prisDePoste(), newSalaryFrom());
    if (const auto moved = movedSalary())
        jourSaisi_ = moved->vers;
    else if (jourSaisi_ == 0 && annonce_ == 0)
        jourSaisi_ = lateSalaryFrom();
    jourDuLieu_ = jourSaisi_ == 0 && paidOtherwise && lieu > nouvelle_.FP_Societe_.DateDEmbauche
                      ? lieu
                      : DayNumber(0);
}

bool SuiviSituation::dateImposee() const
{
    return natures_ & (MotifChangement::Entree | MotifChangement::Sortie);
}

bool SuiviSituation::isUndated() const
{
    return aDeclarer && !dateImposee() && !comesBack() && !partChange() && jourSaisi_ == 0;
}

bool SuiviSituation::activiteModifiable() const
{
    return changesHisLaterPay() && aDeclarer && !motif.isEmpty();
}

bool SuiviSituation::coupeLeBulletin() const
{
    const auto& paie = nouvelle_.FP_Salaire_;
    return detectes[TypeHistorique::Salaire] && paie.DebutPeriodePaie != 0 &&
           dateEffet >= paie.DebutPeriodePaie && dateEffet < paie.FinPeriodePaie;
}

bool SuiviSituation::changeDeType() const
{
    return ancienne_.FP_Salaire_.Type != nouvelle_.FP_Salaire_.Type;
}

// And not his payslip model alone.
bool SuiviSituation::changesHisSalary() const
{
    return detectes[TypeHistorique::Salaire] &&
           (anciennesValeurs_ != nouvellesValeurs_ || changeDeType());
}

bool SuiviSituation::precedeLaCloture() const
{
    return detectes[TypeHistorique::Salaire] && dateEffet != 0 && !partChange() && !comesBack() &&
           dateEffet < ancienne_.FP_Salaire_.DateDeCloture &&
           (estPaye(nouvellesValeurs_) != true || movedSalary());
}

bool SuiviSituation::acceptDateEffet(DayNumber date) const
{
    // What a hire or a departure changes has its dates, which may lie ahead.
    return dateImposee() || comesBack() || partChange() ||
           ravo::acceptDateEffet(date, finDuProchainBulletin(&ancienne_),
                                 (detectes & ~horsPaie()).any());
}

ChangementSituation SuiviSituation::changement(const F_RENSSAL& nouvelle) const
{
    return {ancienne_,
            nouvelle,
            dateChangement,
            anciennesValeurs_,
            nouvellesValeurs_,
            avecPasse_,
            changementSaisi_ || jourSaisi_ != 0};
}

void SuiviSituation::proposeMotif()
{
    const MotifChangement propose = HST_CodeChangementEmploye(owner_, changement(nouvelle_));
    motif = propose.code;
    natures_ = propose.natures;
}

void SuiviSituation::proposeActivite()
{
    const Byte complementaire = nouvelle_.FP_EtatPaieComplementaire;
    if (complementaire != ancienne_.FP_EtatPaieComplementaire) {
        if (complementaire == EtatComplementaire::Aucun)
            activite = Activite::Interrompue;
        else if (complementaire == EtatComplementaire::EnCours &&
                 !nouvelle_.FP_PortabiliteCouverture)
            activite = Activite::Reprise;
        computeDates(); // what was paid after his departure ends with its payslip
    }
    if (ancienne_.FP_Societe_.DateDepart != nouvelle_.FP_Societe_.DateDepart ||
        ancienne_.FP_Societe_.MotifDepart != nouvelle_.FP_Societe_.MotifDepart)
        activite = Activite::Interrompue;
}

// That of the record itself: of his return, of his departure, or of what else changes.
DayNumber SuiviSituation::knownDay() const
{
    const auto& presence = nouvelle_.FP_Societe_;
    return comesBack()    ? presence.DateDEmbauche.get()
           : partChange() ? presence.DateDepart.get()
                          : jourSaisi_;
}

void SuiviSituation::computeDates()
{
    const auto& paie = nouvelle_.FP_Salaire_;
    const DayNumber known = knownDay();
    if (!effetSaisi_) {
        const DayNumber lendemain = changementSaisi_ ? dateChangement.get() : known;
        dateEffet = lendemain != 0 ? addDays(lendemain, -1) : HST_DonneDateEffet(ancienne_);
    }
    if (changementSaisi_)
        return;
    if (activite == Activite::Interrompue && paie.DateDeCloture != 0)
        dateChangement = paie.DateDeCloture;
    else if (known != 0 && dateEffet == addDays(known, -1))
        dateChangement = known;
    else if (dateEffet == 0 || dateEffet == DateSansFin)
        dateChangement = addDays(HST_DonneDateEffet(nouvelle_), 1);
    else
        dateChangement =
            paie.DebutPeriodePaie != 0 ? paie.DebutPeriodePaie.get() : addDays(dateEffet, 1);
}

void SuiviSituation::declare(bool declaration)
{
    aDeclarer = declaration;
    sansDeclaration = !declaration;
    if (declaration)
        proposeMotif();
    else
        motif.clear();
}

void SuiviSituation::setDateChangement(DayNumber date)
{
    dateChangement = date;
    changementSaisi_ = true;
    computeDates();
}

void SuiviSituation::setDateEffet(DayNumber date)
{
    dateEffet = date;
    effetSaisi_ = true;
    computeDates();
}

void SuiviSituation::setActivite(Byte valeur)
{
    activite = valeur;
    computeDates();
}

void SuiviSituation::abandonne()
{
    aDeclarer = aDeclarer && comesBack();
    sansDeclaration = !aDeclarer && comesBack();
}

void SuiviSituation::keepPayOnly()
{
    if (comesBack() || !detectes[TypeHistorique::Salaire])
        return abandonne();
    const bool otherActivity =
        ancienne_.FP_InfosDADSU_.CaractActivite != nouvelle_.FP_InfosDADSU_.CaractActivite;
    EnsembleHistoriques ofPay;
    ofPay.set(TypeHistorique::Salaire);
    ofPay.set(TypeHistorique::DADSU, otherActivity);
    types &= ofPay;
    // Of his pay, the annual declaration tells the hours alone.
    if (aDeclarer && !otherActivity &&
        anciennesValeurs_.HoraireBase == nouvellesValeurs_.HoraireBase)
        declare(false);
}

// Of those that closed payslips have paid.
DayNumber SuiviSituation::firstRevisedDay() const
{
    if (!detectes[TypeHistorique::Salaire] || dateEffet == 0 || partChange() || comesBack())
        return 0;
    const DayNumber debut = addDays(dateEffet, 1);
    const auto moved = movedSalary();
    const DayNumber premier = moved ? std::min(moved->de, moved->vers) : debut;
    return premier <= ancienne_.FP_Salaire_.DateDeCloture ? premier : DayNumber(0);
}

// The same of what his contributions depend on.
DayNumber SuiviSituation::firstDayOfOtherRates() const
{
    using namespace TypeHistorique;
    if (dateEffet == 0 || partChange() || comesBack())
        return 0;
    DayNumber premier = 0;
    for (const int type : {SecuriteSociale, Etablissement, Affectation, Contrat, Salaire, DADSU}) {
        // A new post of the same name is no correction of the former one.
        const auto moved = type == Affectation ? movedSalary() : jourCorrige(type);
        if (!types[type] && !moved)
            continue;
        const DayNumber debut = moved ? std::min(moved->de, moved->vers) : addDays(dateEffet, 1);
        premier = premier == 0 ? debut : std::min(premier, debut);
    }
    if (jourDuLieu_ != 0)
        premier = premier == 0 ? jourDuLieu_ : std::min(premier, jourDuLieu_);
    return premier <= ancienne_.FP_Salaire_.DateDeCloture ? premier : DayNumber(0);
}

// As if it had been told alone.
bool SuiviSituation::saveMove(F_RENSSAL& deplace) const
{
    if (jourDuLieu_ == 0 || effetSaisi_ || changementSaisi_ ||
        !types[TypeHistorique::Etablissement])
        return true;
    deplace.FP_Etab_ = nouvelle_.FP_Etab_;
    return HST_EcritHistoriques(owner_, ancienne_,
                                {.types = EnsembleHistoriques().set(TypeHistorique::Etablissement),
                                 .date = addDays(jourDuLieu_, -1),
                                 .salaire = anciennesValeurs_,
                                 .nouvelle = &deplace,
                                 .nouveauSalaire = anciennesValeurs_,
                                 .effet = DateDEffet::Saisie});
}

bool SuiviSituation::save(F_RENSSAL& fiche) const
{
    F_RENSSAL suivie = nouvelle_;
    if (sommeilChange_)
        suivie.FP_AutresDADSU_.MotifChangSit = motif;
    // Whoever typed the day of a transfer here typed that of his entry there.
    if (changementSaisi_ && aDeclarer && ancienne_.FP_Etab_.Code != nouvelle_.FP_Etab_.Code)
        fiche.FP_Etab_.DateDEntree = suivie.FP_Etab_.DateDEntree = dateChangement;
    if (ancienne_.FP_Etab_.MiseEnSommeil != nouvelle_.FP_Etab_.MiseEnSommeil)
        fiche.FP_AutresDADSU_.MotifChangSit = suivie.FP_AutresDADSU_.MotifChangSit;

    for (const auto& [since, revised] :
         {std::pair(&F_RENSSAL::FP_SalaireRevuDepuis, firstRevisedDay()),
          {&F_RENSSAL::FP_SituationRevueDepuis, firstDayOfOtherRates()}}) {
        Day& depuis = fiche.*since;
        if (revised != 0)
            suivie.*since = depuis = depuis == 0 ? revised : std::min(depuis.get(), revised);
    }
    DescriptionChangement description{.date = dateEffet != 0 ? dateEffet.get()
                                                             : HST_DonneDateEffet(ancienne_),
                                      .salaire = anciennesValeurs_,
                                      .nouvelle = &suivie,
                                      .nouveauSalaire = nouvellesValeurs_};
    if ((aDeclarer || sansDeclaration) && (avecPasse_ || effetSaisi_)) {
        description.types = types;
        description.demandes = types & ~detectes;
        if (sommeilChange_)
            description.types.set(TypeHistorique::DADSU);
    }
    if (const auto moved = movedSalary())
        description.finDAncienSalaire = addDays(moved->de, -1);
    if (effetSaisi_ || changementSaisi_ || comesBack() || jourSaisi_ != 0)
        description.effet = DateDEffet::Saisie;
    else if (partChange())
        description.effet = DateDEffet::DuDepart;
    for (std::size_t line = 0; line < commentaires.size(); ++line)
        description.commentaires[line] = commentaires[line].text();

    if (const DayNumber poste = jourDuNouveauPoste(description)) {
        for (F_RENSSAL* each : {&fiche, &suivie}) {
            each->FP_Affectation_.DateEntree = poste;
            regleDeDate(*each, each->FP_Affectation_.DateEntree).recomputeAnciennete();
        }
        // The former one keeps its own day.
        if (description.types[TypeHistorique::Poste])
            description.types.set(TypeHistorique::Affectation);
    }

    F_RENSSAL declaree = suivie;
    if (aDeclarer && !motif.isEmpty()) {
        declaree.FP_InfosDADSUBTP_.Activite = activite;
        declaree.FP_AutresDADSU_DateChangSit = dateChangement;
    }
    F_RENSSAL deplace = ancienne_;
    Transaction transaction;
    return HST_EnregistreMotifs(owner_, changement(declaree), aDeclarer || !avecPasse_) &&
           saveMove(deplace) && HST_EcritHistoriques(owner_, deplace, description) &&
           transaction.commit();
}

} // namespace ravo
