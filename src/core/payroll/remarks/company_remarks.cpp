#include "core/payroll/remarks/company_remarks.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/apprenticeship_tax.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/paid_here.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/helpers/quarters.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/datamodel/records/F_DUCS1.h"
#include "core/datamodel/records/F_PRET.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_RIB.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/constant_texts.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/dated_figures.h"
#include "core/payroll/constants/law_figures.h"
#include "core/payroll/constants/payroll_data.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/constants/plan_values.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/events/input_grids.h"
#include "core/payroll/loans/decisions.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"

#include <QRegularExpression>
#include <QStringList>

namespace ravo {
namespace {

// The rate of accidents of an establishment replaces that of the constants. Only the one that the
// plan brings tells that neither was typed.
std::optional<double> tauxATDuPlan(DonneesDePaie& donnees)
{
    const F_ETA* principal = donnees.etablissement(parametresSociete().ET_Etablissement);
    const auto taux = valeurDeLaSociete(donnees, "TP_AT");
    const bool typed =
        !principal || std::ranges::any_of(principal->ET_.AT_,
                                          [](const TTarifAT& tarif) { return tarif.Taux != 0; });
    return typed || taux != accidentsDuPlan ? std::nullopt : taux;
}

// A payslip names the agreement of his record, else that of his establishment, else the labour
// code.
bool manqueUneConvention(DonneesDePaie& donnees)
{
    for (const F_RENSSAL& fiche : records(openFile<F_RENSSAL>(), 1)) {
        const F_ETA* site = donnees.etablissement(fiche.FP_Etab_.Code);
        if (fiche.FP_Affectation2_Convention.Convention.isBlank() &&
            (!site || site->CO_Convention.isBlank()))
            return true;
    }
    return false;
}

// Payslips print the address, and the annual declaration refuses it without.
bool manqueUnCodePostal()
{
    for (const F_ETA& site : records(openFile<F_ETA>(), 1)) {
        if (site.ET_Adr.CodePostal.isBlank())
            return true;
    }
    return false;
}

// Whoever typed somebody's account means to pay by transfer, and not only from the bank's site.
bool manqueUnCompte()
{
    constexpr int virement = 0;
    if (hasRecord(SPREMIERE(openFile<F_RIB>(), 1)))
        return false;
    for (const F_RENSSAL& fiche : records(openFile<F_RENSSAL>(), 1)) {
        if (fiche.FP_Salaire_.ModeDePayement == virement &&
            !fiche.FP_Banque_.Sal_[0].Code_Banque.isBlank())
            return true;
    }
    return false;
}

// What has dates says for which year it is known. A plain value was given on a day, and a new
// company has those of its plan.
bool estDeLAnPasse(DonneesDePaie& donnees, const F_CST& constante, DayNumber mois)
{
    const DayNumber janvier = JourDepuisDate(1, 1, DateDepuisJour(mois).annee);
    // Whoever is early gives them once December is paid.
    const DayNumber decembre = AjouteMois(janvier, -1);
    if (constante.CT_DateDeDebutDApplication >= decembre)
        return false;
    if (const std::optional<DayNumber> derniere = derniereDate(donnees, constante))
        return *derniere < janvier;
    return constante.CT_TypeCst == ConstanteValeur && !isPremierMois() &&
           constante.CT_DateModification < decembre;
}

// Whoever has no rate from the tax office follows the default scale.
bool baremeDImpotSuivi()
{
    FileOwner apart;
    for (const F_SAL& salarie : records(openFile<F_SAL>(), 1)) {
        if (salarie.SA_Etat_Paie == EtatPaie::HorsPaie || salarie.SA_Etat_Paie == EtatPaie::Parti ||
            !LIRE_SAL(apart.files(), salarie.SA_No_Salarie, LireSal::Cumuls))
            continue;
        const F_CUMSAL* cumul = CSAL_X_Lire_Cum_sal(Get_PCumulSalarie(apart), Cumul::TauxImpot);
        const Operand taux = cumul ? cumul->VB_.ElementCum : Operand();
        if (taux.isCode() || taux.value() < 0 || (taux.value() == 0 && !taux.isEntered()))
            return true;
    }
    return false;
}

// The division of its activity in the national list; 0 for none.
int divisionDActivite(const F_ETA* site)
{
    return site ? site->ET_CodeNAF2008.text().left(2).toInt() : 0;
}

// Health and social work, which seldom charge VAT, owe a tax on wages in its place.
bool manqueLaTaxeSurLesSalaires(DonneesDePaie& donnees)
{
    const F_ETA* principal = donnees.etablissement(parametresSociete().ET_Etablissement);
    const int division = divisionDActivite(principal);
    return division >= 86 && division <= 88 && principal->ET_TaxeSurSalaire;
}

// Typed in words, or as a code of the company's table: its label says then what it is.
QString formeJuridique(DonneesDePaie& donnees)
{
    QString forme = parametresSociete().PS_FormeJuridique.text();
    if (const F_TAB* entree = donnees.entreeDeTable(TypeTable::FormeJuridique, forme))
        forme += ' ' + entree->TA_Intitule.text();
    return foldText(forme).remove('.').trimmed();
}

bool estUneAssociation(DonneesDePaie& donnees, const F_ETA* principal)
{
    static const QRegularExpression formes("ASSOCIATION|LOI (DE )?1901|FONDATION|SYNDICAT");
    constexpr int associations = 94; // division of activity
    const QString forme = formeJuridique(donnees);
    return forme.isEmpty() ? divisionDActivite(principal) == associations : forme.contains(formes);
}

// They owe the apprenticeship tax from that day on (law 2026-103).
bool associationsTaxees()
{
    return SocieteCourante->DonnePAI().DonneMoisDePaie().debut >= JourDepuisDate(1, 3, 2026);
}

// A liberal practice owes no apprenticeship tax, unless it pays corporation tax (article 1599 ter A
// of the tax code), as most companies do. Its legal form says it, or its activity: law, veterinary
// care, health and social work.
bool compteLaTaxeDApprentissage(DonneesDePaie& donnees)
{
    static const QRegularExpression companies(
        "\\b(SOCIETE (?!CIVILE)|(SAS|SASU|SARL|EURL|SNC|SA|SEL|SELARL|SELARLU|SELAS|SELASU)\\b)");
    constexpr std::array divisions{69, 75, 86, 87, 88};
    const F_ETA* principal = donnees.etablissement(parametresSociete().ET_Etablissement);
    if (!principal || !principal->ET_AssujTaxeProf)
        return false;
    if (estUneAssociation(donnees, principal))
        return !associationsTaxees();
    const QString forme = formeJuridique(donnees);
    return !forme.contains(companies) &&
           (forme.contains(u"LIBERAL") ||
            std::ranges::find(divisions, divisionDActivite(principal)) != divisions.end());
}

// A meal in kind is worth less in hotels, cafés and restaurants than the plan's.
std::optional<double> repasAuPrixDuPlan(DonneesDePaie& donnees)
{
    const int division =
        divisionDActivite(donnees.etablissement(parametresSociete().ET_Etablissement));
    const auto prix = valeurDeLaSociete(donnees, "PRIX_REPAS");
    return (division == 55 || division == 56) && prix == repasDuPlan ? prix : std::nullopt;
}

// What the plan brings for the health cover, as long as a contribution asks for it and nobody typed
// any of the company's own values on that screen: whoever did has seen it.
std::optional<double> mutuelleJamaisTapee(DonneesDePaie& donnees)
{
    const bool untouched = std::ranges::all_of(valeursDeDepart, [&](const auto& propre) {
        return valeurDeLaSociete(donnees, propre.first) == propre.second;
    });
    const bool counted = std::ranges::any_of(donnees.rubriquesActives(), [](const F_RUB* rubrique) {
        const Operand& montant = operandeDeRubrique(*rubrique, Element::MontantSalarial);
        return montant.isCode() && montant.code().text() == "MUTU_SAL";
    });
    return untouched && counted ? std::optional(mutuelleDuPlan) : std::nullopt;
}

bool manqueLeVersementMobilite(DonneesDePaie& donnees)
{
    for (const F_ETA& site : records(openFile<F_ETA>(), 1)) {
        if (site.ET_VersementMobilite != 0)
            return false;
    }
    return valeurDeLaSociete(donnees, "TP_MOBILIT") == 0.0;
}

// Whether the payslips would change with a headcount of that many: the plan compares it with the
// thresholds of the law.
bool franchitUnSeuil(double effectif, int payes)
{
    for (const F_CST& constante : records(openFile<F_CST>(), 1)) {
        const double seuil = constante.CT_Constante2.value();
        if (constante.CT_TypeCst == ConstanteTest && constante.CT_Constante1.isCode() &&
            constante.CT_Constante1.code().text().trimmed() == "EFFECTIF" && effectif < seuil &&
            seuil <= payes)
            return true;
    }
    return false;
}

} // namespace

QString etapesOubliees(DonneesDePaie& donnees, int payes)
{
    if (!isPremierMois())
        return {};
    QStringList missing;
    if (parametresSociete().PS_Siret.isBlank())
        missing << programText(u"CAL91");
    if (manqueUnCodePostal())
        missing << programText(u"CALCPO");
    if (const auto taux = tauxATDuPlan(donnees))
        missing << programText(u"CAL92").arg(formatAmount(*taux));
    if (manqueUneConvention(donnees))
        missing << programText(u"CALCCN");
    if (manqueUnCompte())
        missing << programText(u"CALBAN");
    const auto effectif = valeurDeLaSociete(donnees, "EFFECTIF");
    if (effectif == effectifDuPlan && franchitUnSeuil(*effectif, payes))
        missing << programText(u"CAL93").arg(payes).arg(*effectif);
    else if (effectif >= Loi::effectifDeLaMobilite && manqueLeVersementMobilite(donnees))
        missing << programText(u"CALMOB");
    if (manqueLaTaxeSurLesSalaires(donnees))
        missing << programText(u"CALTXS");
    if (compteLaTaxeDApprentissage(donnees))
        missing << programText(u"CALTXA");
    if (const auto repas = repasAuPrixDuPlan(donnees))
        missing << programText(u"CALNOU").arg(formatAmount(*repas));
    if (const auto mutuelle = mutuelleJamaisTapee(donnees))
        missing << programText(u"CALMUT").arg(formatAmount(*mutuelle));
    const QString eachOnItsLine = "\n– ";
    return missing.isEmpty() ? QString()
                             : programText(u"CAL90") + eachOnItsLine + missing.join(eachOnItsLine);
}

QString taxeDesAssociations(DonneesDePaie& donnees)
{
    const F_ETA* principal = donnees.etablissement(parametresSociete().ET_Etablissement);
    const bool missing = principal && principal->ET_AssujTaxeProf == TaxeApprentissage::NonDue &&
                         associationsTaxees() && estUneAssociation(donnees, principal);
    return missing ? programText(u"CALTXM") : QString();
}

bool doitLaTaxeSurLesSalaires()
{
    constexpr Byte exempted = 1;
    for (const F_ETA& site : records(openFile<F_ETA>(), 1)) {
        if (site.ET_TaxeSurSalaire != exempted)
            return true;
    }
    return false;
}

QString valeursDeLAnPasse(DonneesDePaie& donnees)
{
    const DayNumber mois = SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
    if (!isPremierMois() && DateDepuisJour(mois).mois != 1)
        return {};
    QStringList anciennes, codes{"PLAFOND", "SMIC"};
    if (baremeDImpotSuivi())
        codes << "PAS_BAREME";
    if (doitLaTaxeSurLesSalaires())
        codes << "TXS_SEUIL1"
              << "TXS_SEUIL2";
    for (const QString& code : codes) {
        const F_CST* constante = donnees.BSEL_D_LitConstante(code);
        if (!constante || !estDeLAnPasse(donnees, *constante, mois))
            continue;
        const Operand* valeur = valeurDonnee(donnees, *constante, figuresDuMois());
        anciennes << (valeur ? QString("%1 (%2)").arg(constante->CT_Intitule.text(),
                                                      formatAmount(valeur->value()))
                             : constante->CT_Intitule.text());
    }
    return anciennes.isEmpty() ? QString() : programText(u"CAL105").arg(anciennes.join(", "));
}

QString declarationsDepassees(const std::set<DayNumber>& jours)
{
    if (jours.empty())
        return {};
    for (const F_DUCS1& declaration : records(openFile<F_DUCS1>(), 1)) {
        const Periode periode = PeriodeDUCS(declaration);
        // A quarter may have been declared before all its payslips were there.
        const DayNumber jusquAu = bulletinsComptesJusquAu(declaration);
        const auto compte = std::ranges::find_if(jours, [&](DayNumber jour) {
            return !isBefore(jour, periode.debut) && !isBefore(jusquAu, jour);
        });
        if (compte != jours.end())
            return programText(u"CAL97").arg(FormateDate(*compte));
    }
    return {};
}

Cotisations cotisationsDe(const Class_BulletinSalarie& bulletin)
{
    Cotisations cotisations;
    for (const F_COTSAL* ligne : bulletin.lignes<F_COTSAL>()) {
        const TValeursCotisation& valeurs = ligne->CB_Rub_.Valeurs_;
        const std::array<double, 3> given{valeurs.BaseDeCalcul, valeurs.MontantSal,
                                          valeurs.MontantPat};
        if (given != std::array<double, 3>())
            cotisations.emplace_back(ligne->CB_Numero, given);
    }
    return cotisations;
}

QString grillesAValider(DayNumber jusquAu)
{
    const QStringList grilles = grillesCompletes(jusquAu);
    return grilles.isEmpty() ? QString() : programText(u"CAL106").arg(grilles.join(", "));
}

QString embauchesOubliees(DayNumber jusquAu)
{
    constexpr int farMonths = 12;
    QStringList noms;
    FileOwner apart;
    const auto fiche = apart.files().add<F_RENSSAL>();
    for (const F_SAL& salarie : records(openFile<F_SAL>(), 1)) {
        if (salarie.SA_Etat_Paie != EtatPaie::HorsPaie || salarie.SA_Bulletin == 0 ||
            !LIRE_SAL(apart.files(), salarie.SA_No_Salarie, LireSal::Fiche))
            continue;
        const DayNumber embauche = fiche->FP_Societe_.DateDEmbauche;
        if (!fiche->FP_Etab_.MiseEnSommeil &&
            (embauche == 0 || embauche > AjouteMois(jusquAu, farMonths)))
            noms << nomComplet(*fiche);
    }
    return noms.isEmpty() ? QString() : programText(u"CALEMB").arg(noms.join(", "));
}

QString contratsProlonges()
{
    const DayNumber debut = SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
    QStringList noms;
    for (const F_RENSSAL& fiche : records(openFile<F_RENSSAL>(), 1)) {
        if (fiche.FP_Contrat_.DateFint >= debut && departDejaPaye(fiche) &&
            !fiche.FP_Etab_.MiseEnSommeil && estProlongeDepuisSonDepart(fiche))
            noms << nomComplet(fiche);
    }
    return noms.isEmpty() ? QString() : programText(u"CALPRL").arg(noms.join(", "));
}

namespace {

// He came along with days of leave, and had left before the first month here.
double congesDUnPartiAilleurs(const F_RENSSAL& fiche)
{
    const DayNumber depart = fiche.FP_Societe_.DateDepart;
    if (depart == 0 || depart >= premierMoisPaye() || fiche.FP_Salaire_.DateDeCloture != 0 ||
        fiche.FP_EtatPaieComplementaire != EtatComplementaire::Aucun)
        return 0;
    return std::max(0.0, fiche.FP_Conges_.ResteAPrendre + fiche.FP_Conges_.AcquisEnCours);
}

} // namespace

QString departsASolder(DonneesDePaie& donnees)
{
    const DayNumber debut =
        AjouteMois(SocieteCourante->DonnePAI().DonneMoisDePaie().debut, -Loi::moisReclamables);
    // A leave fund pays it, or the new employer of a contract that is transferred.
    const auto isPaidByOthers = [&](const F_RENSSAL& fiche) {
        constexpr int transferred = 2;
        const F_TAB* motif =
            donnees.entreeDeTable(TypeTable::MotifDepart, fiche.FP_Societe_.MotifDepart);
        return fiche.FP_CodeCaisseDeCongesPayes != 0 ||
               (motif && motif->TA_CodeBilanSocial.text().trimmed().toInt() == transferred);
    };
    QStringList noms;
    FileOwner apart;
    for (const F_RENSSAL& fiche : records(openFile<F_RENSSAL>(), 1)) {
        const double repris = congesDUnPartiAilleurs(fiche);
        if (fiche.FP_Societe_.DateDepart < debut || (repris == 0 && !departDejaPaye(fiche)) ||
            isPaidByOthers(fiche) || !LIRE_SAL(apart.files(), fiche.SA_No_Salarie, LireSal::Cumuls))
            continue;
        if (const double jours =
                repris != 0 ? repris : congesNonSoldes(fiche, Get_PCumulSalarie(apart.files()));
            jours != 0)
            noms << programText(u"CALDSJ").arg(nomComplet(fiche), formatAmount(jours));
    }
    return noms.isEmpty() ? QString() : programText(u"CALDSO").arg(noms.join(", "));
}

QString pretsADebloquer(DayNumber jusquAu)
{
    QStringList numeros;
    FileOwner apart;
    const auto salarie = apart.files().add<F_SAL>();
    const auto fiche = apart.files().add<F_RENSSAL>();
    // Nothing is lent to who has left.
    const auto estLa = [&](const F_PRET& pret) {
        return found(ChercheSalarie(salarie, pret.SA_Matricule)) &&
               LIRE_SAL(apart.files(), salarie->SA_No_Salarie, LireSal::Fiche) &&
               !estPartiLe(*fiche);
    };
    for (const F_PRET& pret : records(openFile<F_PRET>(), 1)) {
        if (!pret.PR_Pretdebloque && !pret.PR_Pretarrete && pret.RU_RubriqueRembourse != 0 &&
            pret.PR_DatePremierEcheance <= jusquAu && estLa(pret))
            numeros << QString::number(pret.PR_NoPret);
    }
    return numeros.isEmpty() ? QString() : programText(u"CALDEB").arg(numeros.join(", "));
}

} // namespace ravo
