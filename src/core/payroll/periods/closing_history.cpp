#include "core/payroll/periods/closing_history.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/paid_here.h"
#include "core/datamodel/employee/paid_days.h"
#include "core/datamodel/helpers/date_texts.h"
#include "core/datamodel/helpers/record_groups.h"
#include "core/datamodel/histories/histories.h"
#include "core/datamodel/records/F_AMORTIS.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCOM.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/records/F_HVAN.h"
#include "core/datamodel/records/F_PRET.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/records/F_VAN.h"
#include "core/datamodel/tables/breakdown_kinds.h"
#include "core/payroll/accounting/entry_models.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/late_payslips.h"
#include "core/payroll/employees/pay_state.h"
#include "core/payroll/employees/payments_made.h"
#include "core/payroll/instalments/loan_items.h"
#include "core/payroll/instalments/partial_instalments.h"
#include "core/payroll/instalments/schedule.h"
#include "core/payroll/loans/decisions.h"
#include "core/payroll/payslips/closed_payslips.h"
#include "core/payroll/payslips/duplicates.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"

#include <set>

namespace ravo {

namespace {

// Sums of rounded amounts are off by far less than this.
constexpr int sumDecimals = 6;

// `first` is the key of line 0 of a payslip.
template <RecordLayout R, typename Date, typename Type>
bool hasLinesOf(const File<R>& file, const R& first, Date R::*date, Type R::*type)
{
    constexpr int byPayslip = 2;
    *file = first;
    const Status status = SCHERCHER(file, byPayslip);
    return (status == Status::Done || status == Status::Read) &&
           file->SA_No_Salarie == first.SA_No_Salarie && (*file).*date == first.*date &&
           (*file).*type == first.*type;
}

// Answers whether the column is then other than 0.
bool accumulate(Real& column, double value)
{
    column += value;
    return ArrondiDecimales(sumDecimals, column) != 0;
}

constexpr bool isRate(Element element)
{
    return element == Element::TauxSalarial || element == Element::TauxPatronal;
}

// Two payslips of one day were paid at one rate, or at the one that gives their amount together.
bool joinRate(Real& column, double taux, double montant, double base)
{
    const bool differ = column != 0 && taux != 0 && column != taux;
    if (differ && base != 0 && montant != 0)
        column = montant * 100 / base;
    else if (taux != 0)
        column = taux;
    return ArrondiDecimales(sumDecimals, column) != 0;
}

template <typename R>
double valueIn(R& historique, Element element)
{
    const Real* column = valeurHistorique(historique, element);
    return column ? column->get() : 0;
}

void copyBreakdown(const F_VAN& from, F_HVAN& to)
{
    to.VA_Pourcentage = from.VA_Pourcentage;
    to.VA_Valeur = from.VA_Valeur;
    to.VA_NumeroCloture = from.VA_NumeroCloture;
    to.VA_TypeVentilation = from.VA_TypeVentilation;
}

// A further payslip of somebody who turns out to have stayed: his salary of those days would be
// added to one that has none.
bool suitUnDepartDementi(const F_HAFF& dernier, const F_RENSSAL& fiche)
{
    F_HAFF bulletin;
    datePaieDuBulletin(bulletin, fiche);
    return dernier.HA_FlagsBulletin & bulletinSansJours &&
           !(bulletin.HA_FlagsBulletin & bulletinSansJours);
}

// One that is added to another of the same day pays the days of both.
void addPeriode(F_HAFF& bulletin, const F_RENSSAL& fiche, bool complete)
{
    const F_HAFF premier = bulletin;
    datePaieDuBulletin(bulletin, fiche);
    if (!complete || premier.HA_FlagsBulletin & bulletinSansJours)
        return;
    const bool sansJours = bulletin.HA_FlagsBulletin & bulletinSansJours;
    bulletin.HA_FlagsBulletin = premier.HA_FlagsBulletin;
    bulletin.HA_DebutPaiement = sansJours
                                    ? premier.HA_DebutPaiement
                                    : std::min(premier.HA_DebutPaiement, bulletin.HA_DebutPaiement);
    bulletin.HA_FinPaiement = sansJours ? premier.HA_FinPaiement
                                        : std::max(premier.HA_FinPaiement, bulletin.HA_FinPaiement);
}

} // namespace

HistoriqueDeCloture::HistoriqueDeCloture(SalarieEnPaie& salarie, DayNumber date, bool nouveauType)
    : salarie_(salarie), numero_(salarie.salarie->SA_No_Salarie),
      matricule_(salarie.salarie->SA_Matricule), date_(date)
{
    const auto affectations = donnees_.file<F_HAFF>();
    PrepareCleHistoAffectation(*affectations, numero_, date, 0);
    const auto sameDay = readGroupe(affectations, 1, [&](const F_HAFF& bulletin) {
        return bulletin.SA_No_Salarie == numero_ && bulletin.HA_Date == date;
    });
    if (!sameDay.empty()) {
        const F_HAFF& last = sameDay.back();
        const bool booked = last.HA_FlagsBulletin & bulletinTransfere;
        const bool isNew = nouveauType || booked || suitUnDepartDementi(last, salarie.fiche);
        type_ = last.HA_TypeDuBulletin + (isNew ? 1 : 0);
    }

    F_HBNS item;
    PrepareCleHistoRubrique(item, numero_, 0, date, type_);
    hasItems_ =
        hasLinesOf(donnees_.file<F_HBNS>(), item, &F_HBNS::HB_Date, &F_HBNS::HB_TypeDuBulletin);
    F_HCOT contribution;
    PrepareCleHistoCotisation(contribution, numero_, 0, date, type_);
    hasContributions_ = hasLinesOf(donnees_.file<F_HCOT>(), contribution, &F_HCOT::HC_Date,
                                   &F_HCOT::HC_TypeDuBulletin);
    F_HCUM cumul;
    PrepareCleHistoConstante(cumul, numero_, 0, date, type_);
    hasCumuls_ =
        hasLinesOf(donnees_.file<F_HCUM>(), cumul, &F_HCUM::HU_Date, &F_HCUM::HU_TypeDuBulletin);
}

// `add` answers whether the record then holds anything; one that does not is not kept.
template <typename R, typename Add>
bool HistoriqueDeCloture::addTo(R key, bool mayExist, const Add& add)
{
    const auto file = donnees_.file<R>();
    key.SA_Matricule = matricule_;
    *file = key;
    const bool exists = mayExist && found(SCHERCHER(file, 1));
    if (!exists)
        *file = key;
    if (add(*file))
        return written(exists ? SMODIFIER(file) : SCREER(file));
    return !exists || written(SDETRUIRE(file));
}

bool HistoriqueDeCloture::writeLine(const F_RUB& rubrique)
{
    const LigneBulletin ligne(salarie_.bulletin, rubrique);
    if (!ligne.estActive())
        return true;
    const auto addElements = [&](auto& historique) {
        bool holds = false;
        for (int index = 0; index <= int(Element::RapportTC); ++index) {
            Real* column = valeurHistorique(historique, Element(index));
            if (column && !isRate(Element(index)))
                holds |= accumulate(*column, ligne.valeur(Element(index)));
        }
        for (const auto& [taux, montant] :
             {std::pair(Element::TauxSalarial, Element::MontantSalarial),
              {Element::TauxPatronal, Element::MontantPatronal}}) {
            if (Real* column = valeurHistorique(historique, taux))
                holds |= joinRate(*column, ligne.valeur(taux), valueIn(historique, montant),
                                  valueIn(historique, Element::Base));
        }
        return holds;
    };

    if (const F_COTSAL* cotisation = ligne.cotisation()) {
        F_HCOT key;
        PrepareCleHistoCotisation(key, numero_, rubrique.RU_Rubrique, date_, type_);
        return addTo(key, hasContributions_, [&](F_HCOT& historique) {
            const bool hasBase =
                accumulate(historique.HC_.ValeurBase, cotisation->CB_Rub_.ValeurBase);
            return addElements(historique) || hasBase;
        });
    }
    F_HBNS key;
    PrepareCleHistoRubrique(key, numero_, rubrique.RU_Rubrique, date_, type_);
    return addTo(key, hasItems_, addElements);
}

bool HistoriqueDeCloture::BCLO_G_HistoriseLignes()
{
    return std::ranges::all_of(salarie_.rubriques(),
                               [this](const F_RUB* rubrique) { return writeLine(*rubrique); });
}

bool HistoriqueDeCloture::BCLO_G_HistoriseCumuls()
{
    return std::ranges::all_of(salarie_.cumuls.lignes<F_CUMSAL>(), [this](const F_CUMSAL* cumul) {
        const double value = cumul->VB_.ValeurCum_.Intermediaire;
        F_HCUM key;
        PrepareCleHistoConstante(key, numero_, cumul->VB_Numero, date_, type_);
        return value == 0 || addTo(key, hasCumuls_, [=](F_HCUM& stored) {
                   return accumulate(stored.HU_ValeurCumul, value);
               });
    });
}

bool HistoriqueDeCloture::BCLO_G_DateCommentaires()
{
    const auto commentaires = donnees_.file<F_HCOM>();
    PrepareCleHistoCommentaire(*commentaires, numero_, 0, DateSansFin, 0, 1);
    const auto open =
        readGroupe(commentaires, 1, [this](const F_HCOM& c) { return c.SA_No_Salarie == numero_; });
    return std::ranges::all_of(open, [&](const F_HCOM& commentaire) {
        *commentaires = commentaire;
        commentaires->HM_Date = date_;
        commentaires->HM_TypeDuBulletin = Byte(type_);
        return written(SMODIFIER(commentaires));
    });
}

bool HistoriqueDeCloture::BCLO_G_DateHistoriques()
{
    const auto date = [this](int kind) {
        const RecordFile file = HST_PrepareCle(donnees_.owner(), kind, matricule_, DateSansFin);
        if (!file || !found(SCHERCHER(file, 1)))
            return true;
        file.as<TeteHistorique>()->Date = DonneFinMoisPrecedent(date_, 1);
        return written(SMODIFIER(file));
    };
    return std::ranges::all_of(std::views::iota(0, TypeHistorique::BTP + 1), date) &&
           date(TypeHistorique::Commentaire) &&
           dateSorties(donnees_.owner(), numero_, {PieceVersee::Net}, date_, type_);
}

bool HistoriqueDeCloture::reporteLesVersements()
{
    F_HAFF bulletin;
    PrepareCleHistoAffectation(bulletin, numero_, date_, type_);
    return reporteExcedent(donnees_.owner(),
                           {{.salarie = numero_, .bulletin = date_, .typeDuBulletin = type_},
                            cumulDuBulletin(donnees_, bulletin, Cumul::NetAPayer)},
                           {{.salarie = numero_}});
}

bool HistoriqueDeCloture::copyBreakdowns(int kind, const QString& key)
{
    const auto ventilations = donnees_.file<F_VAN>();
    SVIDER(ventilations);
    ventilations->VA_Ventilation = Byte(kind);
    ventilations->VA_CptGeneraux = key;
    const auto lines = readGroupe(ventilations, 1, [&](const F_VAN& line) {
        return line.VA_Ventilation == kind && (key.isEmpty() || line.VA_CptGeneraux == key);
    });
    if (lines.empty())
        return true;

    // Employees share some breakdowns, so this payslip may not be the first of its date to come.
    const auto historique = donnees_.file<F_HVAN>();
    SVIDER(historique);
    historique->VA_Ventilation = Byte(kind);
    historique->VA_CptGeneraux = key;
    const auto replaced = [&](const F_HVAN& old) {
        return old.KE_DateEffet == date_ && old.HV_TypeBulletin == type_ &&
               (kind < GenreVentilation::RubriqueDuSalarie ||
                std::ranges::count(lines, old.RU_Rubrique, &F_VAN::RU_Rubrique));
    };
    const bool cleared = changeGroup(
        historique, 1,
        [&](const F_HVAN& old) { return old.VA_Ventilation == kind && old.VA_CptGeneraux == key; },
        [&](const F_HVAN& old) { return !replaced(old) || written(SDETRUIRE(historique)); });

    return cleared && std::ranges::all_of(lines, [&](const F_VAN& line) {
               F_HVAN copy;
               PrepareCleHistoVentilation(copy, kind, line.VA_CptGeneraux, line.VA_CptAnalytique,
                                          line.RU_Rubrique, line.VA_NoOrdre, line.AXE_Code, date_,
                                          type_);
               *historique = copy;
               // An event and the user may both have given that account to an item of his.
               const bool exists =
                   kind < GenreVentilation::RubriqueDuSalarie && found(SCHERCHER(historique, 1));
               if (!exists)
                   *historique = copy;
               copyBreakdown(line, *historique);
               return written(exists ? SMODIFIER(historique) : SCREER(historique));
           });
}

bool HistoriqueDeCloture::BCLO_G_HistoriseVentilations()
{
    const F_SAL& salarie = *salarie_.salarie;
    const std::pair<int, QString> keys[] = {
        {GenreVentilation::Salarie, matricule_},
        {GenreVentilation::RubriqueDuSalarie, matricule_},
        {GenreVentilation::CumulDuSalarie, matricule_},
        {GenreVentilation::Categorie, salarie.OR_Categorie},
        {GenreVentilation::Etablissement, salarie.ET_Etablissement},
        {GenreVentilation::Departement, salarie.OR_Departement},
        {GenreVentilation::Service, salarie.OR_Service},
        {GenreVentilation::Unite, salarie.OR_Unite}};
    return std::ranges::all_of(
        keys, [this](const auto& key) { return copyBreakdowns(key.first, key.second); });
}

bool HistoriqueDeCloture::BCLO_G_SupprimeVentilations()
{
    if (parametresPaie().PP_ReportConges & conserveLesVentilations)
        return true;
    const auto ventilations = donnees_.file<F_VAN>();
    return std::ranges::all_of(
        std::array{GenreVentilation::RubriqueDuSalarie, GenreVentilation::CumulDuSalarie},
        [&](int kind) {
            SVIDER(ventilations);
            ventilations->VA_Ventilation = Byte(kind);
            ventilations->VA_CptGeneraux = matricule_;
            return deleteGroup(ventilations, 1, [&](const F_VAN& line) {
                return line.VA_Ventilation == kind && line.VA_CptGeneraux == matricule_;
            });
        });
}

// What was typed on the line that repays his loans, as only his last payslip takes it.
bool HistoriqueDeCloture::rembourseSesPrets()
{
    if (!estSonDernierBulletin(salarie_.fiche, salarie_.fiche.FP_Salaire_.FinPeriodePaie))
        return true;
    std::set<int> rubriques;
    const auto prets = donnees_.file<F_PRET>();
    PrepareClePret(*prets, 0, matricule_, {});
    for (const F_PRET& pret : recordsOf(prets, 2, &F_PRET::SA_Matricule)) {
        if (peutEtreRembourse(pret))
            rubriques.insert(pret.RU_RubriqueRembourse);
    }
    return std::ranges::all_of(rubriques, [&](int code) {
        const F_RUB* rubrique = donnees_.rubrique(code);
        if (!rubrique)
            return true;
        const LigneBulletin ligne(salarie_.bulletin, *rubrique);
        return !ligne.estActive() || !ligne.operande(Element::MontantSalarial).isEntered() ||
               rembourseAuDepart(matricule_, code, ligne.valeur(Element::MontantSalarial), date_);
    });
}

bool HistoriqueDeCloture::BCLO_G_SoldeEcheances(bool payees)
{
    if (payees && (!rembourseSesPrets() || !partagePrets(salarie_.bulletin, donnees_, matricule_)))
        return false;
    const auto echeances = donnees_.file<F_AMORTIS>();
    PrepareCleEcheancePret(*echeances, matricule_, 0, 0);
    return changeGroup(
        echeances, 2, [this](const F_AMORTIS& e) { return e.SA_Matricule == matricule_; },
        [&](F_AMORTIS& echeance) {
            if (echeance.AP_FlagagePret != EcheancePrelevee)
                return true;
            echeance.AP_FlagagePret = payees ? EcheanceSoldee : EcheanceDue;
            return written(SMODIFIER(echeances)) &&
                   (!payees || soldePretRembourse(echeance.PR_NoPret));
        });
}

bool HistoriqueDeCloture::BCLO_G_HistoriseAffectation()
{
    const F_SAL& salarie = *salarie_.salarie;
    const F_RENSSAL& fiche = salarie_.fiche;
    const auto& salaire = fiche.FP_Salaire_;
    int previous = 0;
    F_HAFF key;
    PrepareCleHistoAffectation(key, numero_, date_, type_);
    const bool stored = addTo(key, true, [&](F_HAFF& bulletin) {
        completes_ = bulletin.NoEnreg != 0;
        previous = bulletin.HA_No_Cloture;
        bulletin.OR_Departement = salarie.OR_Departement;
        bulletin.OR_Service = salarie.OR_Service;
        bulletin.OR_Unite = salarie.OR_Unite;
        bulletin.OR_Categorie = salarie.OR_Categorie;
        bulletin.ET_Etablissement = salarie.ET_Etablissement;
        bulletin.HA_No_Cloture = salaire.CompteurCloture;
        bulletin.HA_TauxAT = fiche.FP_DAS_.Taux_AT;
        bulletin.HA_ModePaiement = salaire.ModeDePayement;
        // Added to one that paid the whole month, it has the next month's days, which it doesn't
        // pay.
        if (!completes_ || salaire.DebutPeriodePaie <= date_)
            addPeriode(bulletin, fiche, completes_);
        noteRetard(bulletin);
        bulletin.HA_DateEnregistrementHeures = fiche.FP_GHR_DateDerEnreg;
        bulletin.HA_Devise = parametresPaie().PP_MonnaieTenuePaie.Code;
        return true;
    });
    return stored && noteBulletinClos(date_) &&
           ClasseDuplicataCloture(numero_, salaire.CompteurCloture, previous);
}

} // namespace ravo
