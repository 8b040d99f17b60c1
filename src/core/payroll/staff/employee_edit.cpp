// Reading, preparing and writing an employee. His checks are in employee_checks.cpp.
#include "core/payroll/staff/employee_edit.h"
#include "core/datamodel/helpers/modification_stamp.h"

#include "core/database/audit/audit_trail.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/employee/paid_days.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/events/kept_weeks.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/datamodel/links/contact_copies.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_CPX.h"
#include "core/datamodel/records/F_ORG.h"
#include "core/datamodel/tables/categories.h"
#include "core/payroll/accounting/account_titles.h"
#include "core/payroll/calculation/cumul_check.h"
#include "core/payroll/calculation/departure_items.h"
#include "core/payroll/calculation/model_application.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/memo_codes.h"
#include "core/payroll/constants/owner_files.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/constants/period_totals.h"
#include "core/payroll/employees/amendments.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/late_departure.h"
#include "core/payroll/employees/told_stay.h"
#include "core/payroll/entry/open_payslip.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/time_generation.h"
#include "core/payroll/events/time_tables.h"
#include "core/payroll/events/waiting_events.h"
#include "core/payroll/questions/answers.h"
#include "core/payroll/staff/doubtful_values.h"
#include "core/payroll/staff/sub_files.h"
#include "core/runtime/amounts.h"
#include "core/runtime/dates.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"

#include <QScopeGuard>

namespace ravo {
namespace {

bool changesContacts(const F_RENSSAL& avant, const F_RENSSAL& apres)
{
    return avant.FP_Identite_.Civilite != apres.FP_Identite_.Civilite ||
           avant.FP_Identite_.Nom != apres.FP_Identite_.Nom ||
           avant.FP_Identite_.Prenom != apres.FP_Identite_.Prenom ||
           avant.FP_Affectation_.EmploiOccupe != apres.FP_Affectation_.EmploiOccupe;
}

bool updateContacts(const File<F_CONTACT>& contacts, const F_RENSSAL& fiche)
{
    for (F_CONTACT& contact : records(contacts, 1)) {
        if (contact.CNT_TypeContact != ContactInterne || contact.SA_Matricule != fiche.SA_Matricule)
            continue;
        const F_CONTACT avant = contact;
        contact.CNT_Civilite = fiche.FP_Identite_.Civilite;
        contact.CNT_Nom = fiche.FP_Identite_.Nom;
        contact.CNT_Prenom = fiche.FP_Identite_.Prenom;
        if (!written(SMODIFIER(contacts)) || !CONTACT_G_PropageContact(avant, contact))
            return false;
    }
    return true;
}

// The title of his own auxiliary account is his name, until somebody gives it another.
bool renameAccount(const File<F_CPX>& comptes, const F_RENSSAL& avant, const F_RENSSAL& apres)
{
    PrepareCleCompte(comptes, apres.FP_Salaire_.CompteAuxiliaire);
    if (nomComplet(avant) == nomComplet(apres) || !found(SCHERCHER(comptes, 1)))
        return true;
    F_CPX named; // as the field keeps a long name
    named.CX_Intitule = nomComplet(avant);
    if (comptes->CX_Intitule != named.CX_Intitule)
        return true;
    comptes->CX_Intitule = nomComplet(apres);
    if (!comptes->CX_IntituleAbrege.isBlank())
        comptes->CX_IntituleAbrege = intituleAbrege(nomComplet(apres));
    return written(SMODIFIER(comptes));
}

// The audit trail takes only these classes of change, for the guard's lifetime.
[[nodiscard]] auto auditOnly(int classes)
{
    SUIVI_FixeMasque(0, classes);
    return qScopeGuard([] { SUIVI_FixeMasque(0, toutesClassesSuivi); });
}

// A departure within a month of the start pays parts of a day of leave. If his contract goes on
// after all, the leave year that has ended since gives him whole ones, as its closing would have.
void followBriefEnd(FileOwner& owner, const F_RENSSAL& lue, F_RENSSAL& fiche)
{
    if (fiche.FP_Societe_.DateDepart == lue.FP_Societe_.DateDepart ||
        fiche.FP_Societe_.DateDEmbauche != lue.FP_Societe_.DateDEmbauche)
        return;
    const auto donnees = donneesDePaie(owner);
    const int cloture = donnees->moisClotureConges(fiche);
    const DayNumber annee =
        debutAnneeConges(cloture, SocieteCourante->DonnePAI().DonneMoisDePaie().debut);
    const auto leftBefore = [=](const F_RENSSAL& whose) {
        const DayNumber depart = whose.FP_Societe_.DateDepart;
        return depart != 0 && isBefore(depart, annee);
    };
    const bool stays = !leftBefore(fiche);
    if (stays == !leftBefore(lue) || !donnees->BSEL_D_LitConstante("CONGE1"))
        return;
    const DayNumber veille = addDays(annee, -1);
    const Periode derniere{
        std::max(fiche.FP_Societe_.DateDEmbauche.get(), debutAnneeConges(cloture, veille)), veille};
    HistoriqueDePaie paie;
    paie.read(*ownerFile<F_SAL>(owner), derniere);
    // A stay that ended earlier in that month keeps what it was paid.
    paie.keep([&](const BulletinPaye& bulletin) {
        return !estDUnAncienSejour(bulletin.affectation, fiche.FP_Societe_.DateDEmbauche);
    });
    double payes = 0;
    for (const F_RUB* rubrique : donnees->rubriquesActives()) {
        if (paieLesCongesNonPris(*rubrique))
            payes += paie.rubrique(rubrique->RU_Rubrique, int(Element::Nombre), derniere);
    }
    ContexteEvaluation contexte(owner);
    const double parMois = CALCCST_CalculUneConstante(contexte, Operand::ofCode(u"CONGE1"));
    const double regles = payes + paie.cumul(Cumul::CongesPris, derniere);
    if (payes <= 0 || regles >= parMois)
        return;
    const double part = joursEntiers(regles, parMois) - regles;
    auto& conges = fiche.FP_Conges_;
    conges.AcquisPrecedent += stays ? part : -part;
    conges.ResteAPrendre += stays ? part : -part;
}

} // namespace

SaisieSalarie::SaisieSalarie(FileOwner& owner)
    : fiche(owner.temporaries().add<F_RENSSAL>()),
      edition_(&F_RENSSAL::table(), recordBytes(fiche)), lue(recordBefore<F_RENSSAL>(edition_)),
      owner_(owner), set_(employeeSet(owner)), salarie_(ownerFile<F_SAL>(owner)),
      stockee_(set_.add<F_RENSSAL>())
{
}

// --- Reading

void SaisieSalarie::commence(int copieDe)
{
    creation_ = true;
    valeurs = {};
    finAvenant = 0;
    SAL_G_DefautsSalarie(owner_, fiche);
    if (copieDe != 0 && LIRE_SAL(set_, copieDe, LireSal::Fiche | LireSal::Cumuls)) {
        SAL_G_CopieModele(*stockee_, fiche);
        valeurs.salaire =
            readValeursDuContrat(Get_PCumulSalarie(set_), fiche.FP_Salaire_.Type).salaire;
    }
    valeurs.periodesPayees = Operand::ofValue(1);
    const auto donnees = donneesDePaie(owner_);
    if (const F_CST* taux = donnees->constanteDuCumul(Cumul::TauxImpot)) {
        valeurs.tauxImpot = taux->CT_Constante1;
        valeurs.tauxImpot.flags &= ~Operand::Entered;
    }
    propose_.usages = {fiche.FP_CodeCaisseDeCongesPayes, fiche.FP_AlsaceMoselle};
    if (copieDe == 0)
        proposeUsages(fiche.FP_Etab_.Code);
    LIRE_SAL(set_, 0, LireSal::Tout);
    if (fiche.FP_Contrat_.Nature.isBlank())
        fiche.FP_Contrat_.Nature = natureDuContrat(fiche);
    *stockee_ = fiche;
    propose_ = {fiche.FP_Salaire_.Type,
                valeurs.salaire.HoraireBase,
                valeurs.horaireReference,
                {},
                propose_.usages};
    takeAsRead();
    natureProposee_ = copieDe == 0 ? fiche.FP_Contrat_.Nature.text() : QString();
}

bool SaisieSalarie::load()
{
    const int numero = salarie_->SA_No_Salarie;
    const bool read = LIRE_SAL(set_, numero, LireSal::Tout) && numero != 0;
    finish();
    return read;
}

void SaisieSalarie::takeAsRead()
{
    edition_.markUnchanged();
    valeursLues = valeurs;
    finAvenantLue_ = finAvenant;
    propose_.usages.caisseDeConges = fiche.FP_CodeCaisseDeCongesPayes;
    tentative_.reset();
    finDuComplementaire_.reset();
    situation_.reset();
    salairePasse_.reset();
    retour_.reset();
    departDit_ = sejourPasse_ = false;
    statutsProposes_.reset();
    categorieProposee_.reset();
    natureProposee_.clear();
}

void SaisieSalarie::takeMatricule(const QString& matricule)
{
    F_RENSSAL saisie = std::exchange(fiche, lue);
    fiche.SA_Matricule = saisie.SA_Matricule = matricule;
    edition_.markUnchanged();
    fiche = saisie;
}

bool SaisieSalarie::modifiee() const
{
    return fiche != lue || valeurs.saisies() || brutCongesModifie() || finAvenant != finAvenantLue_;
}

void SaisieSalarie::changeEtablissement(const F_ETA& nouveau)
{
    followEtablissement(fiche, nouveau);
    proposeUsages(nouveau.ET_Code);
    putMutation(owner_, fiche, lue, nouveau.ET_Code);
}

void SaisieSalarie::changeTypeDeSalaire(Byte type)
{
    fiche.FP_Salaire_.Type = type;
    const int cumul = cumulDuSalaire(type);
    Operand* paie = cumul == 0 ? nullptr : valeurs.operande(cumul);
    if (creation_ || !paie || paie->isCode() || paie->value() != 0)
        return;
    F_RENSSAL ancienne = fiche;
    ValeursDuContrat anciennes;
    HST_RestaureALaDate(owner_, ancienne, addDays(HST_DonneDateEffet(fiche), -1),
                        EnsembleHistoriques().set(TypeHistorique::Salaire), &anciennes.salaire);
    if (cumulDuSalaire(ancienne.FP_Salaire_.Type) != cumul)
        return;
    // A raise of this month is in none of his histories.
    const Operand& gardee = fiche.FP_InfosDADSU_.SalaireMoyen;
    const bool isKept = cumul == Cumul::SalaireMensuel && (gardee.isCode() || gardee.value() != 0);
    *paie = isKept ? gardee : *anciennes.operande(cumul);
    paie->flags |= Operand::Entered;
}

void SaisieSalarie::changeModele(const F_BMOD& modele)
{
    fiche.FP_Salaire_.BulletinModele = modele.BM_Code;
    proposeNature();
    proposeCategorieDEffectif();
    proposeStatuts();
    // A hire may well be saved before its model is known.
    if (!creation_ && lue.FP_Salaire_.BulletinModele != 0)
        return;
    const auto propose = [](auto& valeur, auto& proposee, const auto& duModele) {
        if (valeur == proposee)
            valeur = proposee = duModele;
    };
    // Under a type that has its pay in another cumul, the pay that was typed would be dropped.
    const int cumul = cumulDuSalaire(fiche.FP_Salaire_.Type);
    const bool paid = cumul != 0 && valeurs.operande(cumul)->isEntered();
    if (!paid || cumulDuSalaire(modele.BM_Type) == cumul)
        propose(fiche.FP_Salaire_.Type, propose_.type, modele.BM_Type);
    if (valeurs.salaire.HoraireBase == propose_.horaire)
        proposeExercice(modele.BM_HoraireStandard);
    propose(valeurs.salaire.HoraireBase, propose_.horaire, modele.BM_HoraireStandard);
    propose(valeurs.horaireReference, propose_.horaireReference, modele.BM_HoraireStandard);
}

// --- Preparing

std::optional<RefusSalarie> SaisieSalarie::prepare(bool recalcule)
{
    cancel();
    planningRendu_ = false;
    proposeTitulaire();
    proposeNature();
    proposeCategorieDEffectif();
    proposeStatuts();
    suisSonHoraireHebdomadaire();
    Class_CumulSalarie& cumuls = Get_PCumulSalarie(set_);
    tentative_ = Tentative{fiche, *stockee_, Get_PBulletinSalarie(set_).save(), cumuls.save(),
                           valeurs.salaire};
    if (brutCongesFige())
        valeurs.brutConges = valeursLues.brutConges;
    if (creation_)
        fiche.FP_Salaire_.EtaPaie = EtatPaie::Parti; // a leaver may have a payslip to come
    indemnitesRetirees_ = creation_ ? QStringList() : retireIndemnitesDeDepart(owner_, lue, fiche);
    departIndemnise_ = creation_ ? QString() : departDejaIndemnise(owner_, lue, fiche);
    saisiesGardees_.clear();
    const DayNumber embauche = fiche.FP_Societe_.DateDEmbauche;
    if (!creation_ && embauche != lue.FP_Societe_.DateDEmbauche && HST_EstRetour(lue, embauche)) {
        for (const F_RUB& rubrique : rubriquesSaisies(set_))
            saisiesGardees_ << rubrique.RU_Intitule.text();
    }
    aSavoir_ = valeursDouteuses(valeurs, fiche.FP_Salaire_.Type);
    if (!creation_ && !valeurs.tauxImpot.isEntered())
        aSavoir_ << tauxDImpotDAvant(cumuls, lue, embauche);
    if (!creation_ && estDAvantLaReprise(lue, fiche))
        aSavoir_ << programText(u"SAIREP").arg(FormateDate(embauche),
                                               FormateDate(fiche.FP_Societe_.DateDepart));
    annonceSonEmbaucheReportee();
    if (sejourPasse_)
        annonceLeSejourPasse();
    if (!creation_) {
        retireSonDernierAvenant();
        retireSonSalairePasse();
    }
    if (!creation_ && fiche.FP_GHR_CodePAM != lue.FP_GHR_CodePAM)
        aSavoir_ << gardeDeSonAncienPlanning(fiche);
    suitSesDates(lue, fiche, recalcule || !indemnitesRetirees_.isEmpty());
    completeFiche();
    completeConges();
    if (!creation_)
        followBriefEnd(owner_, lue, fiche);
    if (const std::optional<RefusSalarie> refus = prepareBulletin()) {
        cancel();
        return refus;
    }
    if (!creation_)
        followSituation();
    return std::nullopt;
}

void SaisieSalarie::retireSonSalairePasse()
{
    salairePasse_ = retireSalairePasse(owner_, lue, fiche, valeursLues.salaire, valeurs.salaire);
    if (!salairePasse_)
        return;
    const auto& [debut, fin] = salairePasse_->jours;
    finAvenant = finAvenantLue_;
    aSavoir_ << programText(u"SAISPA").arg(FormateDate(addDays(fin, 1)), FormateDate(debut),
                                           FormateDate(fin));
}

// What was paid after his departure ended with its payslip, and not on the day that he comes back.
void SaisieSalarie::followSituation()
{
    F_RENSSAL avant = lue;
    if (lue.FP_EtatPaieComplementaire == EtatComplementaire::EnCours &&
        HST_EstRetour(lue, fiche.FP_Societe_.DateDEmbauche)) {
        avant.FP_EtatPaieComplementaire = EtatComplementaire::Aucun;
        finDuComplementaire_.emplace(owner_, lue, avant, valeursLues.salaire, nullptr);
    }
    const bool endsAmendment =
        Avenants(owner_, lue, valeursLues.salaire).finitAvec(valeurs.salaire);
    situation_.emplace(owner_, avant, fiche, valeursLues.salaire, &Get_PCumulSalarie(set_),
                       endsAmendment ? finAvenant.get() : DayNumber(0), redonneLeSalaire);
    const DayNumber debut = addDays(situation_->dateEffet, 1);
    if (endsAmendment)
        rendSonPlanning(debut);
    if (finAvenant != finAvenantLue_ && finAvenant != 0 && !endsAmendment &&
        valeurs.salaire.HoraireBase != valeursLues.salaire.HoraireBase && finAvenant < debut)
        aSavoir_ << programText(u"SAIAVE").arg(FormateDate(finAvenant), FormateDate(debut));
}

// Unless he was given one with his hours, or it doesn't exist any more.
void SaisieSalarie::rendSonPlanning(DayNumber debut)
{
    const QString avant = Avenants(owner_, lue, valeursLues.salaire).planningDAvant();
    if (avant.isEmpty() || fiche.FP_GHR_CodePAM != lue.FP_GHR_CodePAM ||
        lue.FP_GHR_CodePAM.text().trimmed() == avant)
        return;
    const auto planning = readTableTemps(TableTemps::Plannings, avant);
    if (!planning)
        return;
    fiche.FP_GHR_CodePAM = avant;
    planningRendu_ = true;
    aSavoir_ << programText(u"SAIPLA").arg(planning->GT_Intitule.text(), FormateDate(debut))
             << gardeDeSonAncienPlanning(fiche, debut);
}

DayNumber SaisieSalarie::finDeLAvenant() const
{
    const bool back = Avenants(owner_, lue, valeursLues.salaire).finitAvec(valeurs.salaire);
    return finAvenant == finAvenantLue_ && back ? DayNumber(0) : finAvenant.get();
}

SuiviSituation* SaisieSalarie::situation()
{
    return situation_ ? &*situation_ : nullptr;
}

QString SaisieSalarie::remarque() const
{
    QStringList remarques = aSavoir_;
    if (!indemnitesRetirees_.isEmpty())
        remarques << programText(u"SAI103").arg(indemnitesRetirees_.join(", "));
    if (!departIndemnise_.isEmpty())
        remarques << departIndemnise_;
    if (!saisiesGardees_.isEmpty())
        remarques << programText(u"SAI109").arg(saisiesGardees_.join(", "));
    if (!saisiesPerdues_.isEmpty())
        remarques << programText(u"SAI106").arg(saisiesPerdues_.join(", "));
    return remarques.join('\n');
}

std::optional<RefusSalarie> SaisieSalarie::prepareBulletin()
{
    auto& modele = fiche.FP_Salaire_.BulletinModele;
    remises_.clear();
    saisiesPerdues_.clear();
    if (creation_ || modele != lue.FP_Salaire_.BulletinModele) {
        remises_ = rubriquesRetirees();
        const std::vector<F_RUB> saisies =
            creation_ ? std::vector<F_RUB>() : rubriquesSaisies(set_);
        if (!changeDeModele(set_, modele))
            return RefusSalarie{RefusSalarie::BulletinPlein, modele};
        std::erase_if(remises_, [&](const F_RUB& rubrique) { return !isOnPayslip(rubrique); });
        for (const F_RUB& rubrique : saisies) {
            if (!isOnPayslip(rubrique))
                saisiesPerdues_ << rubrique.RU_Intitule.text();
        }
    }
    if (!prepareCumuls())
        return RefusSalarie{RefusSalarie::CumulsRefuses};
    return std::nullopt;
}

bool SaisieSalarie::isOnPayslip(const F_RUB& rubrique) const
{
    return LigneBulletin(Get_PBulletinSalarie(set_), rubrique).estActive();
}

std::vector<F_RUB> SaisieSalarie::rubriquesRetirees() const
{
    return creation_ ? std::vector<F_RUB>()
                     : ravo::rubriquesRetirees(set_, lue.FP_Salaire_.BulletinModele);
}

QStringList SaisieSalarie::rubriquesRemises() const
{
    QStringList titres;
    for (const F_RUB& rubrique : remises_)
        titres << rubrique.RU_Intitule.text();
    return titres;
}

void SaisieSalarie::laisseRetirees()
{
    for (const F_RUB& rubrique : std::exchange(remises_, {}))
        desactiveRubrique(Get_PBulletinSalarie(set_), rubrique);
}

// A rate of income tax that was typed on a payslip survives its closing, and would hold against the
// new one.
void SaisieSalarie::forgetTypedTaxRate()
{
    const auto donnees = donneesDePaie(owner_);
    for (const F_RUB* rubrique : donnees->rubriquesActives()) {
        if (rubrique->RU_CodeMemo.text() != memoImpot)
            continue;
        const LigneBulletin ligne(Get_PBulletinSalarie(set_), *rubrique);
        if (!ligne.estActive() || !ligne.has(Element::TauxSalarial) ||
            !ligne.operande(Element::TauxSalarial).isEntered())
            continue;
        ligne.operande(Element::TauxSalarial) = {};
        ligne.store();
    }
}

bool SaisieSalarie::prepareCumuls()
{
    const auto& paie = fiche.FP_Salaire_;
    if (!writeValeursDuContrat(Get_PCumulSalarie(set_), paie.Type, valeurs))
        return false;
    if (!creation_ && valeurs.tauxImpot.isEntered())
        forgetTypedTaxRate();
    if (creation_ && !initialiseCumulsDuSalarie(set_, paie.BulletinModele))
        return false;
    return !brutCongesModifie() || corrigeBrutConges(owner_, valeurs.brutConges);
}

// --- Writing

bool SaisieSalarie::write(RecordNumber reservation)
{
    Transaction transaction;
    return tentative_ && validateAllAnnexes(owner_, fiche.SA_Matricule, true) &&
           (creation_      ? writeEmbauche(reservation)
            : sejourPasse_ ? writeSejourPasse()
                           : writeChangement()) &&
           transaction.commit();
}

bool SaisieSalarie::writeEmbauche(RecordNumber reservation)
{
    // The lines that come with his model and his first cumuls are not the user's changes.
    const auto audit = auditOnly(SuiviFichePersonnel);
    fiche.FP_ModiFiche_ = modificationActuelle();
    *stockee_ = fiche;
    if (!createSalarie(set_, LireSal::Tout, reservation))
        return false;

    return (finAvenant == 0 ||
            Avenants(owner_, *stockee_, valeurs.salaire).putFin(finAvenant, {})) &&
           HST_EnregistreMotifs(owner_, {.ancienne = lue, .nouvelle = fiche, .avecPasse = false});
}

namespace {

// The one that he was given with his post, or with his hours, began with them.
bool deplaceSonPlanning(const F_RENSSAL& lue, const SuiviSituation& situation)
{
    const std::optional<JourCorrige> poste = situation.posteDeplace();
    return !poste || poste->vers > finDuProchainBulletin(&lue) ||
           debutDeSonPlanning(lue) != poste->de || dateSonPlanning(lue, poste->vers);
}

} // namespace

bool SaisieSalarie::writeChangement()
{
    if ((changesContacts(lue, fiche) && !updateContacts(ownerFile<F_CONTACT>(owner_), fiche)) ||
        !renameAccount(ownerFile<F_CPX>(owner_), lue, fiche))
        return false;
    F_RENSSAL avant = lue;
    const DayNumber fin = finDeLAvenant();
    if ((finDuComplementaire_ && !finDuComplementaire_->save(avant)) || !situation_->save(fiche) ||
        (salairePasse_ && !ecritSalairePasse(owner_, fiche, valeurs.salaire, *salairePasse_)))
        return false;
    const bool otherHours = valeurs.salaire.HoraireBase != valeursLues.salaire.HoraireBase;
    if ((otherHours || finAvenant != finAvenantLue_) &&
        !Avenants(owner_, fiche, valeurs.salaire).putFin(fin, lue.FP_GHR_CodePAM))
        return false;
    const bool isDated = planningRendu_ || (otherHours && situation_->precedeLaCloture());
    const DayNumber planning = isDated ? addDays(situation_->dateEffet, 1) : DayNumber(0);
    if (fiche.FP_GHR_CodePAM != lue.FP_GHR_CodePAM
            ? !gardeSesSemainesAvant(lue, planning, fiche.FP_GHR_CodePAM)
            : !deplaceSonPlanning(lue, *situation_))
        return false;
    const bool isBack = fiche.FP_Societe_.DateDEmbauche != lue.FP_Societe_.DateDEmbauche &&
                        HST_EstRetour(lue, fiche.FP_Societe_.DateDEmbauche);
    const bool isPaidAgain = lue.FP_EtatPaieComplementaire == EtatComplementaire::Aucun &&
                             fiche.FP_EtatPaieComplementaire != EtatComplementaire::Aucun;
    const bool wakesUp = lue.FP_Etab_.MiseEnSommeil && !fiche.FP_Etab_.MiseEnSommeil;
    if ((isBack || isPaidAgain || wakesUp) && !reporteCeQuiAttend(owner_, fiche))
        return false;
    const auto audit = auditOnly(SuiviFichePersonnel | SuiviCumuls);
    fiche.FP_ModiFiche_ = modificationActuelle();
    *stockee_ = fiche;
    const auto donnees = donneesDePaie(owner_);
    SalarieEnPaie enPaie(owner_, *donnees);
    if (!suitSonAncienEmployeur(enPaie, lue))
        return false;
    if (fiche.FP_Salaire_.EtaPaie == EtatPaie::ACloturer)
        shareNet();
    return bool(saveSalarie(set_));
}

// A payslip that stays as it is goes to the accounts that are chosen now.
void SaisieSalarie::shareNet()
{
    Class_CumulSalarie& cumuls = Get_PCumulSalarie(set_);
    ContexteEvaluation contexte(owner_);
    for (const int numero : {Cumul::NetBanque1, Cumul::NetBanque2}) {
        if (F_CUMSAL* part = CSAL_X_Lire_Cum_sal(cumuls, numero)) {
            part->VB_.ValeurCum_.Intermediaire = ArrondiDecimales(
                contexte.decimales.montant,
                CALCCST_CalculUneConstante(contexte, part->VB_.ElementCum) + part->VB_.ValeurEvt);
            CSAL_X_Ecr_Cum_Sal(cumuls, *part);
        }
    }
}

void SaisieSalarie::finish()
{
    creation_ = false;
    propose_ = {};
    edition_.load(recordBytes(*stockee_));
    stockees_ = valeurs = readValeursDuContrat(Get_PCumulSalarie(set_), fiche.FP_Salaire_.Type);
    finAvenant = Avenants(owner_, fiche, valeurs.salaire).fin();
    takeAsRead();
}

void SaisieSalarie::cancel()
{
    if (!tentative_)
        return;
    fiche = tentative_->saisie;
    *stockee_ = tentative_->stockee;
    Get_PBulletinSalarie(set_).restore(tentative_->bulletin);
    Get_PCumulSalarie(set_).restore(tentative_->cumuls);
    valeurs.salaire = tentative_->salaire;
    tentative_.reset();
    finDuComplementaire_.reset();
    situation_.reset();
    salairePasse_.reset();
}

} // namespace ravo
