#include "core/payroll/periods/global_change.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/events/kept_weeks.h"
#include "core/datamodel/helpers/modification_stamp.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_COL.h"
#include "core/datamodel/records/F_HST_PREVOYANCE.h"
#include "core/datamodel/records/F_ORG.h"
#include "core/datamodel/records/F_RATTACHEMENTCAISSE.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/tables/categories.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/calculation/cumul_check.h"
#include "core/payroll/calculation/model_application.h"
#include "core/payroll/employees/category_change.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/fund_slots.h"
#include "core/payroll/employees/late_departure.h"
#include "core/payroll/employees/new_employee.h"
#include "core/payroll/employees/pay_state.h"
#include "core/payroll/entry/open_payslip.h"
#include "core/payroll/events/time_generation.h"
#include "core/payroll/questions/answers.h"
#include "core/payroll/staff/provident.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/dates.h"
#include "core/runtime/texts.h"

namespace ravo {

namespace {

using namespace Modification;

constexpr int yesNoTable = 124;
constexpr int labelContracts = 76;
constexpr Byte reasonGlobalChange = 1; // ACP_Motif

// The field that an item changes, and the code table that names its values.
struct Target {
    ValueRef field = {};
    int table = 0;
};

Target targetOf(int element, F_RENSSAL& f)
{
    if (element >= PremierRattachement && element <= DernierRattachement)
        return {f.FP_IdRattachementCaisse[element - PremierRattachement]};
    // clang-format off
    switch (element) {
    case MiseEnSommeil:       return {f.FP_Etab_.MiseEnSommeil, yesNoTable};
    case DateDepart:          return {f.FP_Societe_.DateDepart};
    case MotifDepart:         return {f.FP_Societe_.MotifDepart};
    case Etablissement:       return {f.FP_Etab_.Code};
    case DateEntree:          return {f.FP_Etab_.DateDEntree};
    case TypeEntree:          return {f.FP_Etab_.TypeDEntree};
    case DateSortie:          return {f.FP_Etab_.DateDeSortie};
    case Departement:         return {f.FP_Affectation_.Departement};
    case Service:             return {f.FP_Affectation_.Service};
    case Unite:               return {f.FP_Affectation_.Unite};
    case Categorie:           return {f.FP_Affectation_.Categorie};
    case NatureContrat:       return {f.FP_Contrat_.Nature};
    case DebutContrat:        return {f.FP_Contrat_.DateDebutt};
    case FinContrat:          return {f.FP_Contrat_.DateFint};
    case Planning:            return {f.FP_GHR_CodePAM};
    case ASupprimer:          return {f.FP_Societe_.SalarieASupprimer, yesNoTable};
    case PaysDeNaissance:     return {f.FP_CodePays};
    case Nationalite:         return {f.FP_.Nation};
    case StatutProfessionnel: return {f.FP_InfosDADSU_.StatutProf};
    case StatutConventionnel: return {f.FP_CategorielConvention, 467};
    case StatutCategoriel:    return {f.FP_InfosDADSU_.StatutCategoriel, 353};
    case Classification:      return {f.FP_CodeClassification};
    case DecalageDePaie:      return {f.FP_InfosDADSU_.DecalageDePaie, 394};
    case College:             return {f.FP_Election_.College, 14};
    case Section:             return {f.FP_Election_.Section, 15};
    case DroitDuContrat:      return {f.FP_InfosDADSU_.ElecContratDroit, 357};
    case RegimeChomage:       return {f.FP_CodeRegimeAssuranceChomage};
    case Modalite:            return {f.FP_ModaliteDeRemuneration, 363};
    case PeriodiciteHoraire:  return {f.FP_PeriodiciteDHoraire, 388};
    case LienDeParente:       return {f.FP_CodeLienDeParente, 503};
    case AssuranceChomage:    return {f.FP_AssujettissementAssedic, 442};
    case GarantieSalaires:    return {f.FP_CodeAssujettissementAGS, 504};
    case ExonerationChomage:  return {f.FP_CodeExonerationChomage, 505};
    case AlsaceMoselle:       return {f.FP_AlsaceMoselle, yesNoTable};
    case ExonereAgff:         return {f.FP_ExonereDAGFF, yesNoTable};
    case Emploi:              return {f.FP_CodeEmploi};
    case ExerciceDuTravail:   return {f.FP_ModaliteDExerciceDuTravail, 540};
    case PeriodicitePaiement: return {f.FP_PeriodiciteDePaiement, 541};
    case SecondeModalite:     return {f.FP_ModaliteDeRemuneration, 542};
    case ModaliteActivite:    return {f.FP_ModaliteDeLActivite, 543};
    case Situation:           return {f.FP_SituationAdministrative, 356};
    case CaisseDeConges:      return {f.FP_CodeCaisseDeCongesPayes, yesNoTable};
    case BulletinModele:      return {f.FP_Salaire_.BulletinModele};
    case DecalculeCalcules:
    case DecalculeEdites:     return {f.FP_Salaire_.EtaPaie, tableLibellesEtatPaie};
    default:                  return {};
    }
    // clang-format on
}

} // namespace

ValueRef DemandeModification::valeur(int element)
{
    if (element == Nationalite)
        return nationalite;
    if (element == SecondeModalite)
        return secondeModalite;
    return element < DecalculeCalcules ? targetOf(element, valeurs).field : ValueRef();
}

ModificationGlobale::ModificationGlobale(FileOwner& fichiers, const DemandeModification& demande,
                                         const OptionsChangement& options)
    : ChangementDuPersonnel(fichiers, options), fichiers_(fichiers), demande_(demande)
{
}

SalarieModifie ModificationGlobale::modify()
{
    const RecordLock lock(salarie_.salarie);
    if (lock.status() == Status::Locked)
        return {SalarieModifie::Verrouille};
    failed_ |= !lock || !salarie_.read();
    if (failed_)
        return {SalarieModifie::Echec};

    Transaction savepoint;
    const F_RENSSAL before = fiche_;
    SalarieModifie result;
    plein_ = false;
    retirees_.clear();
    perdues_.clear();
    for (int element = 0; element <= DecalculeEdites; ++element) {
        if (!demande_.choix.test(element))
            continue;
        if (element == Prevoyance) {
            result.lignes.push_back(changeProvidentContract());
            continue;
        }
        if (accepts(element))
            apply(element);
        if (element != DecalculeCalcules || !demande_.choix.test(DecalculeEdites))
            result.lignes.push_back({element, textOf(element, before), textOf(element, fiche_)});
    }
    if (plein_)
        return {SalarieModifie::BulletinPlein};
    std::ranges::move(suitesDesChoix(before), std::back_inserter(result.lignes));
    result.rubriquesRetirees = retirees_;
    result.saisiesPerdues = perdues_;
    result.departDejaPaye = changeSonDepart(before, fiche_) && departDejaPaye(fiche_);
    result.complementaire = result.departDejaPaye && before.FP_Societe_.DateDepart == 0;
    if (result.complementaire)
        fiche_.FP_EtatPaieComplementaire = etatComplementairePour(fiche_);
    if (before.FP_GHR_CodePAM != fiche_.FP_GHR_CodePAM)
        result.ancienPlanning = gardeDeSonAncienPlanning(fiche_);
    if (losesPrintedPayslip(before, fiche_))
        return {SalarieModifie::BulletinEdite};
    result.indemnitesRetirees = retireIndemnitesDeDepart(fichiers_, before, fiche_);
    result.departIndemnise = departDejaIndemnise(fichiers_, before, fiche_);
    if (!result.indemnitesRetirees.isEmpty())
        setBackToCalculate(fiche_);
    if (demande_.reviserEtatDePaie)
        suitSesDates(before, fiche_, demande_.recalculerEdites);
    result.editeAilleurs = before.FP_Etab_.Code != fiche_.FP_Etab_.Code &&
                           fiche_.FP_Salaire_.EtaPaie == EtatPaie::ACloturer;

    if (!options_.simulation && fiche_ != before) {
        const EnsembleHistoriques types =
            options_.historique ? HST_DetecteChangements(before, fiche_) : EnsembleHistoriques();
        failed_ |= !followChangement(before, valeursSalaire(), types) ||
                   !suitSonAncienEmployeur(salarie_, before) || !salarie_.write();
    }
    failed_ |= !savepoint.commit();
    return failed_ ? SalarieModifie{SalarieModifie::Echec} : result;
}

// Two refusals still clear what would have no meaning without the value.
bool ModificationGlobale::accepts(int element)
{
    const ValueRef value = demande_.valeur(element);
    const auto number = int(value.integer());
    auto& presence = fiche_.FP_Societe_;
    // An end goes with the start typed beside it, and none is an end too.
    const auto acceptsEnd = [&](int start, DayNumber since) {
        const bool startRefused =
            demande_.choix.test(start) && demande_.valeur(start).integer() != since;
        return !startRefused && (number == 0 || number >= since);
    };
    if (element >= PremierRattachement && element <= DernierRattachement)
        return number == 0 ||
               std::ranges::count(fiche_.FP_IdRattachementCaisse, number, &Int32::get) == 0;

    switch (element) {
    case DateDepart:
        if (number == 0)
            presence.SalarieASupprimer = 0;
        return number != presence.DateDepart &&
               (number == 0 || (presence.DateDEmbauche != 0 && number >= presence.DateDEmbauche));
    case Etablissement:
        return donnees_->etablissement(value.text());
    case DateEntree:
        if (number == 0)
            fiche_.FP_Etab_.DateDeSortie = 0;
        return number >= presence.DateDEmbauche;
    case DateSortie:
        return acceptsEnd(DateEntree, fiche_.FP_Etab_.DateDEntree);
    case DebutContrat:
        return number == 0 || (number >= presence.DateDEmbauche &&
                               (presence.DateDepart == 0 || number <= presence.DateDepart));
    case FinContrat:
        return acceptsEnd(DebutContrat, fiche_.FP_Contrat_.DateDebutt);
    case Planning:
        return !value.text().isEmpty() && fiche_.FP_GHR_CodePAM != value.text();
    case ASupprimer:
        return presence.DateDepart != 0;
    case Nationalite: {
        bool valid = false;
        value.text().toShort(&valid);
        return valid;
    }
    case DecalculeCalcules:
        return fiche_.FP_Salaire_.EtaPaie == EtatPaie::Calcule;
    case DecalculeEdites:
        return fiche_.FP_Salaire_.EtaPaie == EtatPaie::ACloturer;
    default:
        return true;
    }
}

void ModificationGlobale::apply(int element)
{
    const ValueRef value = demande_.valeur(element);
    switch (element) {
    case DecalculeCalcules:
    case DecalculeEdites:
        return setBackToCalculate(fiche_);
    case Nationalite:
        fiche_.FP_.Nation = value.text().toShort();
        return;
    case Categorie:
        moveToCategorie(value.text());
        break;
    case DateDepart:
        leave(DayNumber(value.integer()));
        break;
    case MotifDepart:
        return putMotifDeDepart(fiche_, value.text());
    case Etablissement:
        return moveTo(*donnees_->etablissement(value.text()));
    case DateEntree:
        enter(DayNumber(value.integer()));
        return regleDeDate(fiche_, fiche_.FP_Etab_.DateDEntree)
            .putDebut(DayNumber(value.integer()));
    case DebutContrat:
        return regleDeDate(fiche_, fiche_.FP_Contrat_.DateDebutt)
            .putDebut(DayNumber(value.integer()));
    case Planning:
        failed_ |= !options_.simulation &&
                   !gardeSesSemainesAvant(fiche_,
                                          options_.dateEffet > 0 ? addDays(options_.dateEffet, 1)
                                                                 : DayNumber(0),
                                          value.text());
        break;
    case ExerciceDuTravail:
        return changeExerciceDuTravail(fiche_, Byte(value.integer()));
    case ModaliteActivite:
        return changeModaliteDeLActivite(fiche_, Byte(value.integer()));
    case Classification:
        fiche_.FP_Convention = demande_.valeurs.FP_Convention;
        break;
    case Emploi:
        return takeEmploi(fiche_, F_RENSSAL(fiche_), value.text());
    default:
        break;
    }
    ValueCopy(value).storeInto(targetOf(element, fiche_).field);
}

// His statuses follow, and the payslip model that the user chose for them all.
void ModificationGlobale::moveToCategorie(const QString& code)
{
    constexpr Byte categories = 3; // OR_Type
    const auto unites = donnees_->file<F_ORG>();
    PrepareCleOrganisation(*unites, categories, code);
    if (fiche_.FP_Affectation_.Categorie == code || !found(SCHERCHER(unites, 1)))
        return;
    changeCategorie(fiche_, F_RENSSAL(fiche_), *unites);
    if (demande_.modele != 0 && demande_.modele != fiche_.FP_Salaire_.BulletinModele)
        changeModele();
}

void ModificationGlobale::changeModele()
{
    const std::vector<F_RUB> retirees =
        rubriquesRetirees(salarie_.set, fiche_.FP_Salaire_.BulletinModele);
    const std::vector<F_RUB> saisies = rubriquesSaisies(salarie_.set);
    fiche_.FP_Salaire_.BulletinModele = demande_.modele;
    plein_ = !changeDeModele(salarie_.set, demande_.modele);
    for (const F_RUB& rubrique : saisies) {
        if (!LigneBulletin(salarie_.bulletin, rubrique).estActive())
            perdues_ << rubrique.RU_Intitule.text();
    }
    for (const F_RUB& rubrique : retirees) {
        if (LigneBulletin(salarie_.bulletin, rubrique).estActive())
            retirees_ << rubrique.RU_Intitule.text();
        desactiveRubrique(salarie_.bulletin, rubrique);
    }
}

// What they have changed beside what was ticked.
std::vector<SalarieModifie::Ligne> ModificationGlobale::suitesDesChoix(const F_RENSSAL& before)
{
    std::vector<SalarieModifie::Ligne> lignes;
    for (const auto& [choisi, element] : {std::pair(DateEntree, DateSortie),
                                          {DebutContrat, FinContrat},
                                          {Categorie, StatutProfessionnel},
                                          {Categorie, StatutConventionnel},
                                          {Categorie, StatutCategoriel},
                                          {Categorie, BulletinModele}}) {
        if (!demande_.choix.test(choisi) || demande_.choix.test(element))
            continue;
        const SalarieModifie::Ligne ligne{element, textOf(element, before),
                                          textOf(element, fiche_)};
        if (ligne.ancien != ligne.nouveau)
            lignes.push_back(ligne);
    }
    return lignes;
}

void ModificationGlobale::leave(DayNumber date)
{
    const F_RENSSAL lue = fiche_;
    putDateDeDepart(donnees_->owner(), fiche_, lue, date);
    if (demande_.cloreLesAutresDates && date != 0)
        carryDateDeDepart(fiche_);
}

void ModificationGlobale::moveTo(const F_ETA& etablissement)
{
    followEtablissement(fiche_, etablissement);
    fiche_.FP_Etab_.Code = etablissement.ET_Code;
}

void ModificationGlobale::enter(DayNumber date)
{
    if (demande_.recalculerAnciennete && date != fiche_.FP_Etab_.DateDEntree)
        fiche_.FP_Conges_.AncienneteEtab = float(ancienneteEnMois(date));
}

// An employee holds a contract once at most, so both ways of adding it come to the same.
SalarieModifie::Ligne ModificationGlobale::changeProvidentContract()
{
    const QString code = demande_.contrat.CP_Code;
    const auto contrats = donnees_->file<F_PREVOYANCESALARIE>();
    PrepareClePrevoyanceSalarie(*contrats, fiche_.SA_Matricule, code);
    const bool had = found(SCHERCHER(contrats, 1));
    const bool has = code.isEmpty() ? had : demande_.action != ActionPrevoyance::Supprimer;

    if (!options_.simulation && had && !has) {
        failed_ |=
            (options_.historique && !recordEndOf(*contrats)) || !written(SDETRUIRE(contrats));
    } else if (!options_.simulation && has && !had) {
        *contrats = demande_.contrat;
        contrats->SA_Matricule = fiche_.SA_Matricule;
        contrats->PS_ModiFiche_ = modificationActuelle();
        failed_ |= !written(SCREER(contrats)) || !removeChangementsAnnules(fiche_);
    }
    const auto text = [&](int count) {
        return QString("%1 %2 %3").arg(count).arg(LibelleCodeC(labelContracts), code);
    };
    return {Prevoyance, text(had), text(has)};
}

bool ModificationGlobale::recordEndOf(const F_PREVOYANCESALARIE& contrat)
{
    const DayNumber date = dateEffet(fiche_);
    F_HST_PREVOYANCE ended = historiqueDeCopie(contrat);
    ended.ACP_Date = date;
    ended.ACP_DateDebut =
        HST_ChercheALaDate(donnees_->owner(), TypeHistorique::Prevoyance, fiche_, date);
    ended.ACP_Motif = reasonGlobalChange;

    const auto historique = donnees_->file<F_HST_PREVOYANCE>();
    *historique = ended;
    return written(SCREER(historique));
}

QString ModificationGlobale::textOf(int element, F_RENSSAL fiche)
{
    const auto [field, table] = targetOf(element, fiche);
    if (table != 0)
        return LibelleCodeTable(table, int(field.integer()) + 1);
    if (field.isText())
        return field.text().trimmed();
    if (field.type() == ValueRef::Type::Day)
        return FormateDate(DayNumber(field.integer()));
    if (element == Nationalite)
        return QString::number(field.integer());
    if (element == BulletinModele) {
        const auto modeles = donnees_->file<F_BMOD>();
        PrepareCleBulletinModele(*modeles, int(field.integer()));
        return found(SCHERCHER(modeles, 1)) ? modeles->BM_Intitule.text().trimmed() : QString();
    }

    const auto rattachements = donnees_->file<F_RATTACHEMENTCAISSE>();
    RattachementCaisse_PoseCleIdentifiant(*rattachements, int(field.integer()));
    return found(SCHERCHER(rattachements, 2)) ? designationDuRattachement(*rattachements)
                                              : QString();
}

} // namespace ravo
