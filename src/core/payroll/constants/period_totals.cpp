#include "core/payroll/constants/period_totals.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/helpers/record_groups.h"
#include "core/datamodel/records/F_HCOM.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/owner_files.h"
#include "core/payroll/constants/payroll_data.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/runtime/amounts.h"
#include "core/runtime/dates.h"

namespace ravo {

namespace {

int lastMonthOfYear(int mode, int moisClotureConges)
{
    if (mode == ModeTotaux::AnneeDePaie)
        return parametresPaie().PP_DebutAnnee - 1;
    return mode == ModeTotaux::AnneeDeConges ? moisClotureConges : mode - ModeTotaux::MoisSeul;
}

bool hasNoYear(int mode, int moisClotureConges)
{
    return mode == ModeTotaux::SansFin ||
           (mode == ModeTotaux::AnneeDeConges && moisClotureConges == 0);
}

bool endsPeriod(int months, int mode, int moisClotureConges)
{
    return mode == ModeTotaux::MoisSeul ||
           (parametresPaie().PP_MoisEnCours - lastMonthOfYear(mode, moisClotureConges)) % months ==
               0;
}

template <typename Values>
Totaux totalsOf(double periode, Values& values)
{
    return {periode, values.Mois, values.Trimestre, values.Annee};
}

TValeursPeriodes cumulDe(const Class_CumulSalarie& cumuls, int numero)
{
    const F_CUMSAL* found = cumuls.LireLigne<F_CUMSAL>(numero);
    return found ? found->VB_.ValeurCum_ : TValeursPeriodes();
}

// What the month adds to a balance of the record, which has it once his month is closed.
double ofTheOpenMonth(const F_RENSSAL& fiche, const Class_CumulSalarie& cumuls, int numero)
{
    const TValeursPeriodes cumul = cumulDe(cumuls, numero);
    const bool isClosed =
        !parametresPaie().PP_Mois_Ouvert || fiche.FP_Salaire_.EtaPaie == EtatPaie::Cloture;
    return (isClosed ? 0 : cumul.Mois.get()) + cumul.Intermediaire;
}

// An earlier payslip of his contract has paid that month.
bool isFurther(const F_RENSSAL& fiche)
{
    const auto& salaire = fiche.FP_Salaire_;
    if (isBefore(salaire.DateDeCloture, fiche.FP_Societe_.DateDEmbauche))
        return false;
    const DayNumber fin = salaire.FinPeriodePaie;
    const bool late = fin != 0 && fin < SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
    return salaire.Clot & IndicateurCloture::MensuelleDue ||
           (late && salaire.Clot & IndicateurCloture::DejaCloture);
}

// What an employee's payslips keep from one to the next.
class KeptEntries {
public:
    KeptEntries(const File<F_SAISIEGARDEE>& file, int salarie, bool further, bool parted)
        : file_(file), salarie_(salarie), further_(further), parted_(parted),
          before_(saisiesGardees(file, salarie)), read_(file.status() != Status::Failed)
    {
    }

    // What is emptied on a further payslip was in excess there, and comes back on the next one. So
    // does what the calculation had replaced.
    void keep(Operand& typed, int rubrique, Element element, bool isReplaced)
    {
        const std::pair key(rubrique, int(element));
        typed.flags &= Byte(~IndicateurElement::ApresContrat);
        const bool emptied = !typed.isEntered() || (!typed.isCode() && typed.value() == 0);
        if ((further_ || isReplaced) && emptied) {
            const auto before = before_.find(key);
            typed = before == before_.end() ? Operand() : before->second;
        }
        // What is typed after his departure is for that payslip alone, should he come back.
        if (parted_ && !emptied && (!before_.contains(key) || before_.at(key) != typed))
            typed = {};
        if (typed.isEntered())
            now_[key] = typed;
    }

    [[nodiscard]] bool store() const
    {
        if (!read_ || now_ == before_)
            return read_;
        PrepareCleSaisieGardee(*file_, salarie_);
        return deleteGroup(file_, 1,
                           [this](const F_SAISIEGARDEE& entry) {
                               return entry.SA_No_Salarie == salarie_;
                           }) &&
               std::ranges::all_of(now_, [this](const auto& entry) {
                   PrepareCleSaisieGardee(*file_, salarie_);
                   file_->SI_Rubrique = Int16(entry.first.first);
                   file_->SI_Element = Byte(entry.first.second);
                   file_->SI_Valeur = entry.second;
                   return written(SCREER(file_));
               });
    }

private:
    const File<F_SAISIEGARDEE> file_;
    const int salarie_;
    const bool further_;
    const bool parted_;
    const SaisiesGardees before_;
    const bool read_;
    SaisiesGardees now_;
};

void clearLine(const LigneBulletin& ligne, const F_RUB& rubrique, bool keepRates,
               KeptEntries& entries)
{
    std::vector<std::pair<Element, double>> rates;
    for (const Element rate : {Element::TauxSalarial, Element::TauxPatronal}) {
        if (keepRates && ligne.has(rate))
            rates.emplace_back(rate, ligne.valeur(rate));
    }
    ligne.resetValues();
    for (const auto& [rate, value] : rates)
        ligne.valeur(rate) = value;
    if (F_COTSAL* cotisation = ligne.cotisation())
        cotisation->CB_Rub_.ValeurBase = 0;

    std::vector<Element> replaced;
    for (const Element amount : {Element::MontantSalarial, Element::MontantPatronal}) {
        if (ligne.has(amount) && estRepris(ligne.operande(amount)))
            replaced.push_back(amount);
    }
    ligne.forgetRepris();
    for (int index = 0; ligne.has(Element(index)); ++index) {
        const auto element = Element(index);
        if (element == Element::Assiette)
            continue;
        if (ligne.estActive() &&
            operandeDeRubrique(rubrique, element).flags & IndicateurElement::Conserve)
            entries.keep(ligne.operande(element), rubrique.RU_Rubrique, element,
                         std::ranges::count(replaced, element) != 0);
        else
            ligne.operande(element) = {};
    }
    ligne.store();
}

} // namespace

SaisiesGardees saisiesGardees(const File<F_SAISIEGARDEE>& file, int salarie)
{
    SaisiesGardees saisies;
    PrepareCleSaisieGardee(*file, salarie);
    for (const F_SAISIEGARDEE& entry : recordsOf(file, 1, &F_SAISIEGARDEE::SA_No_Salarie))
        saisies[{entry.SI_Rubrique, entry.SI_Element}] = entry.SI_Valeur;
    return saisies;
}

bool finDeTrimestre(int mode, int moisClotureConges)
{
    return hasNoYear(mode, moisClotureConges) || endsPeriod(3, mode, moisClotureConges);
}

bool finDAnnee(int mode, int moisClotureConges)
{
    return !hasNoYear(mode, moisClotureConges) && endsPeriod(12, mode, moisClotureConges);
}

int rangDansAnneeDePaie(int mois)
{
    return (mois - parametresPaie().PP_DebutAnnee + 12) % 12 + 1;
}

bool isActif(const F_SAL& salarie)
{
    return salarie.SA_Etat_Paie != EtatPaie::HorsPaie && salarie.SA_Etat_Paie != EtatPaie::Parti &&
           !salarie.SA_MiseEnSommeil;
}

std::map<int, int> salariesParEtat()
{
    std::map<int, int> nombres;
    for (const F_SAL& salarie : records(openFile<F_SAL>(), 1)) {
        if (isActif(salarie))
            ++nombres[salarie.SA_Etat_Paie];
    }
    return nombres;
}

TotauxDuJour totauxDuJour(DayNumber jour, int mode, int moisClotureConges, Byte etatDePaie)
{
    const Class_PAI& pai = SocieteCourante->DonnePAI();
    const int reference = pai.DonneMoisDeReference(mode, moisClotureConges);
    const PositionPeriode position =
        pai.DonnePositionPeriode(jour, reference != 0 ? reference : int(pai->PP_DebutAnnee));
    if (position == PositionPeriode::Mois) {
        const bool closed = etatDePaie == EtatPaie::Cloture;
        return {true, closed, closed};
    }
    if (mode == ModeTotaux::MoisSeul || (position == PositionPeriode::HorsAnnee && reference != 0))
        return {};
    return {false, reference != 0 && position == PositionPeriode::Trimestre, true};
}

SalarieEnPaie::SalarieEnPaie(FileOwner& fichiers, DonneesDePaie& donneesDuLot)
    : donnees(donneesDuLot), set(employeeSet(fichiers)), salarie(ownerFile<F_SAL>(fichiers)),
      fiche(*set.add<F_RENSSAL>()), bulletin(Get_PBulletinSalarie(set)),
      cumuls(Get_PCumulSalarie(set))
{
}

bool SalarieEnPaie::read()
{
    if (!LIRE_SAL(set, salarie->SA_No_Salarie, LireSal::Tout))
        return false;
    // Selections go by the short record, so it has the last word.
    fiche.FP_Salaire_.EtaPaie = salarie->SA_Etat_Paie;
    fiche.FP_Salaire_.Clot = salarie->SA_Cloture;
    return true;
}

bool SalarieEnPaie::write()
{
    return bool(saveSalarie(set));
}

std::vector<const F_RUB*> SalarieEnPaie::rubriques() const
{
    std::vector<const F_RUB*> items;
    const auto add = [&](int code, bool contribution) {
        const F_RUB* rubrique = donnees.rubrique(code);
        if (rubrique && (rubrique->RU_type == RubriqueCotisation) == contribution)
            items.push_back(rubrique);
    };
    for (const F_BNSSAL* ligne : bulletin.lignes<F_BNSSAL>())
        add(ligne->RB_Numero, false);
    for (const F_COTSAL* ligne : bulletin.lignes<F_COTSAL>())
        add(ligne->CB_Numero, true);
    return items;
}

int SalarieEnPaie::modeDuCumul(int numero) const
{
    const F_CST* definition = donnees.constanteDuCumul(numero);
    return definition ? lowByte(definition->CT_Operande3) : ModeTotaux::AnneeDePaie;
}

void oublieLesJoursNonMaintenus(DonneesDePaie& donnees, Class_BulletinSalarie& bulletin,
                                Class_CumulSalarie& cumuls)
{
    const F_CST* constante = donnees.BSEL_D_LitConstante("J_MAINTIEN");
    F_CUMSAL* jours =
        constante ? CSAL_X_Lire_Cum_sal(cumuls, constante->CT_Operande1.get()) : nullptr;
    if (!jours || jours->VB_.ValeurCum_.Intermediaire == 0)
        return;
    const auto& maintien = donnees.rubriquesSommees("ABS_MAINTI");
    const bool estMaintenu = std::ranges::any_of(maintien, [&](const F_CST_RUBRIQUE& somme) {
        const F_RUB* rubrique = donnees.rubrique(somme.CRB_CodeRubrique);
        const LigneBulletin ligne(bulletin, rubrique ? *rubrique : F_RUB());
        return ligne && ligne.valeur(Element::MontantSalarial) != 0;
    });
    if (!maintien.empty() && !estMaintenu)
        jours->VB_.ValeurCum_.Intermediaire = 0;
}

TValeursPeriodes SalarieEnPaie::cumul(int numero) const
{
    return cumulDe(cumuls, numero);
}

void SalarieEnPaie::pourChaqueTotal(const std::function<void(const Totaux&, int)>& change)
{
    for (const F_RUB* rubrique : rubriques()) {
        const int mode = rubrique->RU_Cloture;
        if (rubrique->RU_type != RubriqueCotisation) {
            auto& rub = bulletin.LireLigne<F_BNSSAL>(rubrique->RU_Rubrique)->RB_Rub_;
            change({rub.Valeur_MontantSal, rub.Val_Monsal_Mois, rub.Val_Monsal_Trim,
                    rub.Val_Monsal_annee},
                   mode);
            continue;
        }
        auto& rub = bulletin.LireLigne<F_COTSAL>(rubrique->RU_Rubrique)->CB_Rub_;
        change(totalsOf(rub.Valeurs_.BaseDeCalcul, rub.Basecal_), mode);
        change(totalsOf(rub.Valeurs_.MontantSal, rub.Montantsal_), mode);
        change(totalsOf(rub.Valeurs_.MontantPat, rub.Montantpar_), mode);
        for (auto* limit : {&rub.Plafond_, &rub.Plancher_, &rub.RapportTB_, &rub.RapportTC_})
            change(totalsOf(limit->Intermediaire, *limit), mode);
    }
    for (F_CUMSAL* ligne : cumuls.lignes<F_CUMSAL>()) {
        TValeursPeriodes& values = ligne->VB_.ValeurCum_;
        change(totalsOf(values.Intermediaire, values), modeDuCumul(ligne->VB_Numero));
    }
    bulletin.markAllModified();
    cumuls.markAllModified();
}

bool SalarieEnPaie::emptyPeriode(bool garderTaux)
{
    const DayNumber depart = fiche.FP_Societe_.DateDepart;
    KeptEntries entries(donnees.file<F_SAISIEGARDEE>(), salarie->SA_No_Salarie,
                        garderTaux && isFurther(fiche),
                        depart != 0 && isBefore(depart, fiche.FP_Salaire_.DebutPeriodePaie));
    for (const F_RUB* rubrique : rubriques())
        clearLine(LigneBulletin(bulletin, *rubrique), *rubrique, garderTaux, entries);
    for (F_CUMSAL* ligne : cumuls.lignes<F_CUMSAL>()) {
        ligne->VB_.ValeurCum_.Intermediaire = ligne->VB_.ValeurEvt = 0;
        CSAL_X_Ecr_Cum_Sal(cumuls, *ligne);
    }
    return entries.store();
}

bool SalarieEnPaie::BCLO_G_InitialiseCumuls()
{
    for (const auto& [numero, definition] : donnees.constantesDesCumuls()) {
        const int options = definition.CT_Operande2;
        F_CUMSAL* ligne = CSAL_X_Lire_Cum_sal(cumuls, numero);
        if (!ligne || !(options & OptionCumul::RemisALaCloture) || options & OptionCumul::Conserve)
            continue;
        ligne->VB_.ElementCum =
            defautDuCumul(donnees, definition, fiche.FP_Salaire_.BulletinModele);
        CSAL_X_Ecr_Cum_Sal(cumuls, *ligne);
    }
    return dropOpenComments();
}

bool SalarieEnPaie::dropOpenComments()
{
    const int numero = salarie->SA_No_Salarie;
    const auto commentaires = donnees.file<F_HCOM>();
    const auto carriedOver = [&](const F_HCOM& commentaire) {
        const F_RUB* rubrique = donnees.rubrique(commentaire.HM_CodeRubrique);
        if (commentaire.HM_FicheCalculee || !commentaire.HM_Report || !rubrique)
            return false;
        const LigneBulletin ligne(bulletin, *rubrique);
        return ligne && ligne.estActive();
    };
    return std::ranges::all_of(std::array{0, 1}, [&](int calculee) {
        PrepareCleHistoCommentaire(*commentaires, numero, 0, DateSansFin, 0, calculee);
        return changeGroup(
            commentaires, 1,
            [&](const F_HCOM& c) {
                return c.SA_No_Salarie == numero && c.HM_FicheCalculee == calculee;
            },
            [&](const F_HCOM& c) { return carriedOver(c) || written(SDETRUIRE(commentaires)); });
    });
}

SoldeConges soldeDesConges(const F_RENSSAL& fiche, const Class_CumulSalarie& cumuls)
{
    const auto month = [&](int numero) { return ofTheOpenMonth(fiche, cumuls, numero); };
    const auto& conges = fiche.FP_Conges_;
    const double extra = month(Cumul::CongesSupplementaires);
    const SoldeConges solde{conges.AcquisEnCours + month(Cumul::CongesAcquis),
                            conges.ResteAPrendre + extra - month(Cumul::CongesPris)};
    if (fiche.FP_Societe_.DateDepart == 0)
        return solde;
    constexpr double negligible = 0.005;
    if (std::abs(solde.enCours + solde.restants) < negligible)
        return {};
    if (extra >= 0 || solde.restants >= 0)
        return solde;
    return {solde.enCours + solde.restants, 0};
}

SoldeConges sansAvance(const SoldeConges& solde)
{
    const double avance = std::clamp(-solde.restants, 0.0, std::max(solde.enCours, 0.0));
    return {solde.enCours - avance, solde.restants + avance};
}

double reposDu(const F_RENSSAL& fiche, const Class_CumulSalarie& cumuls)
{
    return ArrondiDecimales(2, fiche.FP_Conges_.CumulsRC +
                                   cumulDe(cumuls, Cumul::ReposAcquis).Intermediaire -
                                   cumulDe(cumuls, Cumul::ReposPris).Intermediaire);
}

double formationDue(const F_RENSSAL& fiche, const Class_CumulSalarie& cumuls)
{
    return ArrondiDecimales(2, fiche.FP_DIF_.DIFResteAPrendre +
                                   ofTheOpenMonth(fiche, cumuls, Cumul::FormationAcquise) -
                                   ofTheOpenMonth(fiche, cumuls, Cumul::FormationPrise));
}

double joursEntiers(double earned, double parMois)
{
    constexpr double noise = 1e-6, mostOfRounding = 0.01;
    const double ofYear = 12 * parMois;
    const double more = ofYear - std::floor(ofYear);
    const double least = (more < mostOfRounding ? more : 0) + noise;
    return earned > least ? std::ceil(earned - least) : earned;
}

double joursEntiersDeLAnnee(double earned, double byWeeks, double parMois)
{
    const double more = byWeeks - earned;
    return joursEntiers(more > 0 && more <= parMois ? byWeeks : earned, parMois);
}

} // namespace ravo
