#include "core/payroll/loans/loan_reports.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/helpers/roundings.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_ORG.h"
#include "core/datamodel/tables/code_lookups.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/forms/decimals.h"
#include "core/payroll/employees/hidden_employees.h"
#include "core/payroll/employees/period_value.h"
#include "core/payroll/instalments/debt.h"
#include "core/payroll/instalments/loan_items.h"
#include "core/payroll/instalments/partial_instalments.h"
#include "core/payroll/loans/decisions.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/dates.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"

namespace ravo {

namespace {

constexpr int imprimerPrets = 1204;
constexpr int tableModesDePaiement = 65;
constexpr int libelleSolde = 977;
constexpr int libellePartiel = 978;

bool dans(const Periode& periode, DayNumber date)
{
    return date >= periode.debut && date <= periode.fin;
}

const F_AMORTIS* premiereEcheance(const PretSelectionne& p,
                                  const std::function<bool(const F_AMORTIS&)>& test)
{
    const auto found = std::ranges::find_if(p.echeances, test);
    return found == p.echeances.end() ? nullptr : &*found;
}

// The last one reached on that day; the first when none is.
const F_AMORTIS* echeanceAtteinte(const PretSelectionne& p, DayNumber date)
{
    const F_AMORTIS* atteinte = p.echeances.empty() ? nullptr : &p.echeances.front();
    for (const F_AMORTIS& e : p.echeances) {
        if (e.AP_DateEcheance <= date)
            atteinte = &e;
    }
    return atteinte;
}

bool isPostponed(const F_AMORTIS& e)
{
    return e.AP_NombreReports >= 1 && e.AP_NombreReports <= plusLongReport;
}

// Due in the period: what an early repayment of the whole loan took the place of is not.
bool isDueWithin(const Periode& periode, const F_PRET& pret, const F_AMORTIS& e)
{
    const bool replaced =
        pret.PR_Pretsolde && e.AP_FlagagePret != EcheanceSoldee &&
        (pret.RU_RubriqueRembourse != 0 || e.AP_DateEcheance >= pret.PR_DRemboursementAnticipe);
    return dans(periode, e.AP_DateEcheance) && !replaced;
}

// --- Which loans

bool keepSalarie(const SelectionPrets& s, const F_SAL& salarie)
{
    enum { Actif, EnSommeil, HorsPaie, Parti };
    const auto wanted = [&](int bit) { return (s.salaries >> bit) & 1; };
    const Byte etat = salarie.SA_Etat_Paie;
    if (etat == EtatPaie::Parti || etat == EtatPaie::HorsPaie)
        return wanted(etat == EtatPaie::Parti ? Parti : HorsPaie) ||
               (salarie.SA_MiseEnSommeil && wanted(EnSommeil));
    return wanted(salarie.SA_MiseEnSommeil ? EnSommeil : Actif);
}

bool keepEtat(const SelectionPrets& s, const F_PRET& pret)
{
    const bool debloque = pret.PR_Pretdebloque;
    const bool arrete = pret.PR_Pretarrete;
    return (s.deblocages & (debloque ? 1 : 2)) && (s.arrets & (arrete ? 1 : 2));
}

DayNumber dateDecidee(const SelectionPrets& s, const F_PRET& pret)
{
    switch (s.decision) {
    case DecisionEditee::Report:
        return pret.PR_DateReportEcheance;
    case DecisionEditee::RemboursementPartiel:
        return pret.PR_DRemboursementPartiel;
    case DecisionEditee::RemboursementTotal:
        return pret.PR_DRemboursementAnticipe;
    case DecisionEditee::Arret:
        return pret.PR_DateArret;
    case DecisionEditee::Contentieux:
        return pret.PR_DateContentieux;
    }
    return 0;
}

bool wasDecided(const SelectionPrets& s, const PretSelectionne& p)
{
    switch (s.decision) {
    case DecisionEditee::Report:
        return premiereEcheance(p, isPostponed);
    case DecisionEditee::RemboursementPartiel:
        return p.pret.PR_PretRemboursePartiel;
    case DecisionEditee::RemboursementTotal:
        return p.pret.PR_Pretsolde;
    case DecisionEditee::Arret:
        return p.pret.PR_Pretarrete;
    case DecisionEditee::Contentieux:
        return p.pret.PR_Pretcontentieux && p.pret.PR_Pretarrete;
    }
    return false;
}

bool keepDates(const SelectionPrets& s, const PretSelectionne& p)
{
    switch (s.etat) {
    case EtatPrets::Liste:
        return dans(s.dates, p.pret.PR_DateDecision);
    case EtatPrets::Situation:
        return !p.pret.PR_Pretdebloque || dans(s.dates, p.pret.PR_DateDeblocage);
    case EtatPrets::Decisions:
        return dans(s.dates, p.pret.PR_DateDeblocage) &&
               dans(s.datesDecisions, dateDecidee(s, p.pret)) && wasDecided(s, p);
    case EtatPrets::Amortissement:
    case EtatPrets::Statistiques:
        return true;
    default:
        return premiereEcheance(
            p, [&](const F_AMORTIS& e) { return isDueWithin(s.dates, p.pret, e); });
    }
}

using PartagesParSalarie = std::map<int, std::vector<PretPartage>>;

// The open payslip may have taken a part of its instalment.
void takeOpenPayslip(PretSelectionne& p, PartagesParSalarie& partages)
{
    const auto isTaken = [](const F_AMORTIS& e) { return e.AP_FlagagePret == EcheancePrelevee; };
    if (std::ranges::none_of(p.echeances, isTaken))
        return;
    const auto [his, isNew] = partages.try_emplace(p.numeroSalarie);
    if (isNew)
        his->second = pretsPartages(p.numeroSalarie, p.pret.SA_Matricule);
    for (const PretPartage& partage : his->second) {
        if (partage.pret.PR_NoPret == p.pret.PR_NoPret)
            std::tie(p.pret, p.echeances) = std::tie(partage.pret, partage.echeances);
    }
}

std::deque<PretSelectionne> select(const SelectionPrets& s)
{
    const auto prets = openFile<F_PRET>();
    const auto salaries = openFile<F_SAL>();
    const auto echeances = openFile<F_AMORTIS>();
    const SalariesCaches caches{imprimerPrets};
    std::deque<PretSelectionne> gardes;
    PartagesParSalarie partages;
    PrepareClePretNumero(*prets, s.premierNumero);
    for (const F_PRET& pret : recordsFromKey(prets, 1)) {
        if (s.dernierNumero != 0 && pret.PR_NoPret > s.dernierNumero)
            break;
        if (!s.types.contient(pret.TG_TypeDePret) || !s.objets.contient(pret.TG_ObjetDuPret) ||
            !s.preteurs.contient(pret.TG_Etabpreteur) ||
            !s.matricules.contient(pret.SA_Matricule) || !keepEtat(s, pret) ||
            caches.contains(pret.SA_Matricule))
            continue;
        if (salaries->SA_Matricule != pret.SA_Matricule &&
            !found(ChercheSalarie(salaries, pret.SA_Matricule)))
            continue;
        const F_SAL& salarie = *salaries;
        if (!keepSalarie(s, salarie) || !s.categories.contient(salarie.OR_Categorie) ||
            !s.departements.contient(salarie.OR_Departement) ||
            !s.etablissements.contient(salarie.ET_Etablissement))
            continue;
        PretSelectionne& garde = gardes.emplace_back(
            PretSelectionne{pret, nomComplet(salarie), salarie.SA_No_Salarie, salarie.OR_Categorie,
                            salarie.OR_Departement, salarie.ET_Etablissement,
                            echeancesDe(echeances, pret.PR_NoPret)});
        takeOpenPayslip(garde, partages);
        if (!keepDates(s, garde))
            gardes.pop_back();
    }
    return gardes;
}

// --- Their order, and the groups that it makes

QString cleDeTri(const SelectionPrets& s, const PretSelectionne& p)
{
    const auto number = [](int n) { return QString::number(n).rightJustified(6, u'0'); };
    switch (s.tri) {
    case TriPrets::Numero:
        return number(p.pret.PR_NoPret);
    case TriPrets::Type:
        return p.pret.TG_TypeDePret;
    case TriPrets::Nom:
        return p.salarie;
    case TriPrets::ModeDePaiement:
        return number(p.pret.PR_ModeDePaiement);
    case TriPrets::Preteur:
        return p.pret.TG_Etabpreteur;
    case TriPrets::Objet:
        return p.pret.TG_ObjetDuPret;
    case TriPrets::Categorie:
        return p.categorie;
    case TriPrets::Departement:
        return p.departement;
    case TriPrets::Etablissement:
        return p.etablissement;
    case TriPrets::DateDeDecision:
        return number(dayRank(dateDecidee(s, p.pret)) - dayRank(PremierJour));
    default:
        return p.pret.SA_Matricule;
    }
}

// Debts and positions are those of an employee, whatever the order.
bool parSalarie(const SelectionPrets& s)
{
    return s.etat == EtatPrets::Endettement || s.etat == EtatPrets::Salaries;
}

void sort(const SelectionPrets& s, std::deque<PretSelectionne>& prets)
{
    using enum TriPrets;
    constexpr std::array ofLoan{Numero, Type, ModeDePaiement, Preteur, Objet, DateDeDecision};
    const bool wouldPartHisLoans =
        parSalarie(s) && std::ranges::find(ofLoan, s.tri) != ofLoan.end();
    std::ranges::stable_sort(prets, {}, [&](const PretSelectionne& p) {
        return std::tuple(wouldPartHisLoans ? QString() : foldText(cleDeTri(s, p)),
                          foldText(p.pret.SA_Matricule.text()), int(p.pret.PR_NoPret));
    });
}

QString codeEtLibelle(const QString& code, const QString& libelle)
{
    return QString("%1  %2").arg(code.trimmed(), libelle).trimmed();
}

QString codeGRH(int type, const ShortString<10>& code)
{
    const QString intitule = intituleDuCode(type, code);
    return codeEtLibelle(code, intitule == code.text() ? QString() : intitule);
}

QString intituleDeLUnite(int type, const QString& code)
{
    const auto unites = openFile<F_ORG>();
    return UTILGA_ChercheTable(unites, type, code) ? unites->OR_Intitule.text() : QString();
}

QString unite(int type, const QString& code)
{
    return codeEtLibelle(code, intituleDeLUnite(type, code));
}

// Empty when the order makes no groups.
QString groupeDe(const SelectionPrets& s, const PretSelectionne& p)
{
    if (s.etat == EtatPrets::Liste && s.tri != TriPrets::ModeDePaiement)
        return {};
    if (parSalarie(s))
        return codeEtLibelle(p.pret.SA_Matricule, p.salarie);
    if (s.etat == EtatPrets::Amortissement)
        return codeEtLibelle(QString::number(p.pret.PR_NoPret),
                             p.salarie + "  " + p.pret.PR_LibellePret.text());
    switch (s.tri) {
    case TriPrets::Matricule:
        return codeEtLibelle(p.pret.SA_Matricule, p.salarie);
    case TriPrets::Type:
        return codeGRH(TypeTableGRH::TypeDePret, p.pret.TG_TypeDePret);
    case TriPrets::ModeDePaiement:
        return LibelleCodeTable(tableModesDePaiement, p.pret.PR_ModeDePaiement + 1);
    case TriPrets::Preteur:
        return codeGRH(TypeTableGRH::EtablissementPreteur, p.pret.TG_Etabpreteur);
    case TriPrets::Objet:
        return codeGRH(TypeTableGRH::ObjetDuPret, p.pret.TG_ObjetDuPret);
    case TriPrets::Categorie:
        return unite(3, p.categorie);
    case TriPrets::Departement:
        return unite(0, p.departement);
    case TriPrets::Etablissement:
        return p.etablissement;
    case TriPrets::DateDeDecision:
        return FormateDate(dateDecidee(s, p.pret));
    default:
        return {};
    }
}

// --- The lines of one loan

double arrondi(double montant)
{
    return ArrondiSelonDecimales(GenreDecimales::Montants, montant);
}

void addEcheance(LigneEtatPrets& ligne, const F_AMORTIS& e)
{
    ligne.echeance = e;
    MontantsEtat& m = ligne.montants;
    m[MontantEcheances] += e.AP_Annuite;
    m[MontantInterets] += e.AP_MontantDesInterets;
    m[MontantTVA] += arrondi(e.AP_MontantDesInterets * ligne.pret->pret.PR_TauxTva / 100);
    m[MontantIntercalaires] += e.AP_InteretsIntercalaires;
    m[MontantAmorti] += e.AP_CapitalAmorti;
    m[MontantRestant] = e.AP_MontantCapitalDu - e.AP_CapitalAmorti;
    m[MontantEcarts] += e.AP_EcartArrondiSurEcheance;
}

void addEcheancesDe(LigneEtatPrets& ligne, const Periode& periode)
{
    for (const F_AMORTIS& e : ligne.pret->echeances) {
        if (isDueWithin(periode, ligne.pret->pret, e))
            addEcheance(ligne, e);
    }
}

std::vector<LigneEtatPrets> reportsDe(const PretSelectionne& p)
{
    std::vector<LigneEtatPrets> lignes;
    for (const F_AMORTIS& e : p.echeances) {
        if (!isPostponed(e))
            continue;
        LigneEtatPrets& ligne = lignes.emplace_back(LigneEtatPrets{.pret = &p});
        addEcheance(ligne, e);
        ligne.montants[MontantApresDecision] = e.AP_CapitalAmorti;
        ligne.dateAvantReport = PRET_L_DecaleDateEcheance(
            e.AP_DateEcheance,
            -moisParEcheance(p.pret.PR_PeriodiciteEcheance) * e.AP_NombreReports);
    }
    return lignes;
}

LigneEtatPrets decisionSur(const SelectionPrets& s, const PretSelectionne& p)
{
    const F_PRET& pret = p.pret;
    LigneEtatPrets ligne{.pret = &p};
    MontantsEtat& m = ligne.montants;
    // What it was repaid by that decision, and by a later one, is still in the debt.
    F_PRET avant = pret;
    if (s.decision != DecisionEditee::Arret)
        avant.PR_Pretsolde = 0;
    m[MontantRestant] = situationDuPret(avant, p.echeances).due;
    if (s.decision == DecisionEditee::RemboursementPartiel) {
        m[MontantDecide] = pret.PR_MontantRemboursePartiel;
        // Since then, payslips have taken instalments of a loan that goes on.
        if (pret.PR_CalculAutomatique)
            m[MontantRestant] = pret.PR_MontantRestant;
        m[MontantRestant] += m[MontantDecide];
    } else if (s.decision == DecisionEditee::RemboursementTotal) {
        m[MontantDecide] = pret.PR_MontantRembourseTotal;
    } else if (s.decision == DecisionEditee::Contentieux) {
        m[MontantDecide] = pret.PR_MontantContentieux;
    }
    m[MontantApresDecision] = m[MontantRestant] - m[MontantDecide];
    ligne.motif = pret.PR_PretRemboursePartiel ? LibelleCodeC(libellePartiel)
                  : pret.PR_Pretsolde          ? LibelleCodeC(libelleSolde)
                                      : codeGRH(TypeTableGRH::MotifArretPret, pret.TG_MotifArret);
    return ligne;
}

std::vector<LigneEtatPrets> lignesDe(const SelectionPrets& s, const PretSelectionne& p)
{
    LigneEtatPrets ligne{.pret = &p};
    MontantsEtat& m = ligne.montants;
    const F_AMORTIS* atteinte = echeanceAtteinte(p, s.dates.fin);
    const SituationPret situation = situationDuPret(p.pret, p.echeances, s.dates.fin);
    switch (s.etat) {
    case EtatPrets::Preteurs:
    case EtatPrets::Endettement:
        addEcheancesDe(ligne, s.dates);
        break;
    case EtatPrets::Amortissement: {
        std::vector<LigneEtatPrets> lignes;
        for (const F_AMORTIS& e : p.echeances)
            addEcheance(lignes.emplace_back(LigneEtatPrets{.pret = &p}), e);
        return lignes;
    }
    case EtatPrets::Situation:
        m[MontantEcheances] = atteinte ? atteinte->AP_Annuite.get() : 0;
        m[MontantInterets] = situation.interets;
        m[MontantAmorti] = situation.rembourse;
        m[MontantRestant] = situation.due;
        ligne.restantes = int(situation.restantes.size());
        ligne.prochaine = situation.prochaine ? situation.prochaine->AP_NoEcheance.get() : 0;
        break;
    case EtatPrets::Salaries:
        addEcheancesDe(ligne, s.dates);
        m[MontantRestant] = situation.due;
        m[MontantProchaine] = situation.prochaine ? situation.prochaine->AP_Annuite.get() : 0;
        break;
    case EtatPrets::Decisions:
        if (s.decision == DecisionEditee::Report)
            return reportsDe(p);
        ligne = decisionSur(s, p);
        break;
    case EtatPrets::Echeances:
        addEcheancesDe(ligne, s.dates);
        m[MontantRestant] = situation.due;
        break;
    default:
        break;
    }
    return {ligne};
}

// --- Totals

void add(MontantsEtat& total, const MontantsEtat& montants)
{
    std::ranges::transform(total, montants, total.begin(), std::plus());
}

// What the employee was paid over those dates.
double baseDeSalaire(const SelectionPrets& s, const PretSelectionne& p)
{
    FileOwner owner;
    const auto salaries = owner.files().add<F_SAL>();
    if (!found(ChercheSalarie(salaries, p.pret.SA_Matricule)) ||
        !LIRE_SAL(owner.files(), salaries->SA_No_Salarie, LireSal::Tout))
        return s.baseDeSalaire.isCode() ? 0 : s.baseDeSalaire.value();
    ContexteEvaluation contexte(owner);
    const Periode mois = SocieteCourante->DonnePAI().DonneMoisDePaie();
    contexte.debutPeriode = mois.debut;
    contexte.dateDePaie = contexte.finPeriode = mois.fin;
    // The open payslip counts too.
    return valeurSurPeriode(contexte, salaries, s.baseDeSalaire, {.periode = s.dates}).value_or(0);
}

} // namespace

double LigneEtatPrets::tauxEndettement() const
{
    return montants[MontantBase] == 0 ? 0
                                      : montants[MontantEcheances] * 100 / montants[MontantBase];
}

QString intituleDuCode(int type, const ShortString<10>& code)
{
    const auto tables = openFile<F_TABGRH>();
    const bool named = TABGRH_ChercheCode(tables, type, code) && !tables->TG_Intitule.isBlank();
    return named ? tables->TG_Intitule.text() : code.text();
}

LignesEtatPrets computeEtatPrets(const SelectionPrets& selection)
{
    LignesEtatPrets etat{.prets = select(selection), .lignes = {}};
    sort(selection, etat.prets);
    MontantsEtat total{};
    MontantsEtat sousTotal{};
    const PretSelectionne* precedent = nullptr;
    QString groupe;
    const bool detail = selection.detail || selection.etat != EtatPrets::Endettement;
    const auto closeGroupe = [&] {
        if (precedent && !groupe.isEmpty()) {
            if (selection.etat == EtatPrets::Endettement)
                sousTotal[MontantBase] = baseDeSalaire(selection, *precedent);
            etat.lignes.push_back({.genre = LigneEtatPrets::SousTotal,
                                   .groupe = groupe,
                                   .pret = precedent,
                                   .montants = sousTotal});
        }
        add(total, sousTotal);
        sousTotal = {};
    };
    for (const PretSelectionne& pret : etat.prets) {
        const QString sien = groupeDe(selection, pret);
        if (!precedent || sien != groupe) {
            closeGroupe();
            groupe = sien;
            if (!groupe.isEmpty())
                etat.lignes.push_back(
                    {.genre = LigneEtatPrets::Groupe, .groupe = groupe, .pret = &pret});
        }
        precedent = &pret;
        bool premiere = true;
        for (LigneEtatPrets& ligne : lignesDe(selection, pret)) {
            // A loan with several lines is lent once.
            ligne.montants[MontantPrete] =
                std::exchange(premiere, false) ? pret.pret.PR_MontantPret.get() : 0;
            add(sousTotal, ligne.montants);
            if (detail)
                etat.lignes.push_back(ligne);
        }
    }
    closeGroupe();
    if (!etat.lignes.empty())
        etat.lignes.push_back({.genre = LigneEtatPrets::Total, .montants = total});
    return etat;
}

std::vector<LigneStatistiquePrets> computeStatistiquesPrets(const SelectionPrets& selection)
{
    using Cellules = std::map<QString, double>;
    std::map<QString, Cellules> rangees; // by row, then by category
    Cellules totaux;
    double general = 0;
    for (const PretSelectionne& p : select(selection)) {
        const QString code = selection.parObjet ? p.pret.TG_ObjetDuPret : p.pret.TG_TypeDePret;
        const QString categorie = p.categorie.trimmed();
        rangees[code][categorie] += p.pret.PR_MontantPret;
        totaux[categorie] += p.pret.PR_MontantPret;
        general += p.pret.PR_MontantPret;
    }
    if (rangees.empty())
        return {};

    const auto part = [](double montant, double total) {
        return total == 0 ? 0 : montant * 100 / total;
    };
    std::vector<QString> categories;
    for (const auto& [categorie, montant] : totaux)
        categories.push_back(categorie);
    std::vector<LigneStatistiquePrets> lignes;
    for (std::size_t debut = 0; debut <= categories.size(); debut += colonnesParPage) {
        LigneStatistiquePrets titres{.genre = LigneStatistiquePrets::Titres};
        const auto rangee = [&](LigneStatistiquePrets::Genre genre, const QString& code,
                                const Cellules& cellules) {
            LigneStatistiquePrets ligne{.genre = genre, .code = code};
            double total = 0;
            for (const auto& [categorie, montant] : cellules)
                total += montant;
            for (int i = 0; i < colonnesParPage; ++i) {
                const std::size_t colonne = debut + i;
                const bool laDerniere =
                    i == colonnesParPage - 1 && categories.size() < debut + colonnesParPage;
                if (laDerniere) {
                    titres.titres[i] = "Total";
                    ligne.montants[i] = total;
                    ligne.parts[i] = part(total, general);
                } else if (colonne < categories.size()) {
                    const QString intitule = intituleDeLUnite(3, categories[colonne]);
                    titres.titres[i] = intitule.isEmpty() ? categories[colonne] : intitule;
                    const auto cellule = cellules.find(categories[colonne]);
                    ligne.montants[i] = cellule == cellules.end() ? 0 : cellule->second;
                    ligne.parts[i] = part(ligne.montants[i], total);
                }
            }
            return ligne;
        };
        const LigneStatistiquePrets enBas = rangee(LigneStatistiquePrets::Totaux, {}, totaux);
        lignes.push_back(titres);
        for (const auto& [code, cellules] : rangees)
            lignes.push_back(rangee(LigneStatistiquePrets::Ligne, code, cellules));
        lignes.push_back(enBas);
    }
    return lignes;
}

} // namespace ravo
