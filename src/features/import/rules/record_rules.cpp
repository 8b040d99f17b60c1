// The company's records, its accounts, and those of working time and skills.
#include "features/import/rules/record_rules.h"

#include "core/database/company/bases.h"
#include "core/database/file_set.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/histories/histories.h"
#include "core/datamodel/records/F_BEN.h"
#include "core/datamodel/records/F_CEMET.h"
#include "core/datamodel/records/F_CPA.h"
#include "core/datamodel/records/F_CPG.h"
#include "core/datamodel/records/F_CPX.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_DESCOMP.h"
#include "core/datamodel/records/F_DIP.h"
#include "core/datamodel/records/F_ENF.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_ETC.h"
#include "core/datamodel/records/F_GHR.h"
#include "core/datamodel/records/F_GHRTAB.h"
#include "core/datamodel/records/F_HONO.h"
#include "core/datamodel/records/F_JNL.h"
#include "core/datamodel/records/F_LANGUE_SALARIE.h"
#include "core/datamodel/records/F_ORG.h"
#include "core/datamodel/records/F_PARFOR_GHR_PHS.h"
#include "core/datamodel/records/F_PARFOR_GHR_PRC.h"
#include "core/datamodel/records/F_PARFOR_GHR_PSEM.h"
#include "core/datamodel/records/F_PER.h"
#include "core/datamodel/records/F_PLAN.h"
#include "core/datamodel/records/F_PREVOYANCE.h"
#include "core/datamodel/records/F_PREVOYANCESALARIE.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_RIB.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/records/F_TABGCC.h"
#include "core/datamodel/records/F_VAN.h"
#include "core/datamodel/sheets/default_sheets.h"
#include "core/datamodel/tables/accounting_entries.h"
#include "core/datamodel/tables/bank_accounts.h"
#include "core/datamodel/tables/categories.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/datamodel/tables/fund_copies.h"
#include "core/datamodel/tables/funds.h"
#include "core/datamodel/tables/lookups.h"
#include "core/payroll/constants/constant_definition.h"
#include "core/payroll/constants/constant_files.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/employees/bank_details.h"
#include "core/payroll/employees/provident.h"
#include "core/payroll/employees/sub_files.h"
#include "core/payroll/events/event_records.h"
#include "core/payroll/events/period_rules.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"
#include "core/runtime/text.h"
#include "features/import/rules/breakdown_import.h"
#include "features/import/rules/import_journal.h"

namespace ravo {

using namespace ErreurImportation;

namespace {

F_TAB& codeDeLaFiche(RecordBytes fiche)
{
    return *reinterpret_cast<F_TAB*>(fiche.data());
}

// A new fund or bank has the account that its IBAN spells.
int poseIBAN(const FicheLue& ligne, TRib& rib, TRibCFONB& cfonb)
{
    TIBANClass compte(rib, cfonb);
    if (!ligne.iban.isEmpty()) {
        compte.FixeFormatIBAN(true);
        compte.FixeIBANTexte(ligne.iban.toUpper());
    }
    compte.DecomposeIBAN();
    return compte.CleIBANCorrecte() ? 0 : int(CleIBAN);
}

} // namespace

// --- Codes

void cleAutreTable(RecordBytes fiche)
{
    F_TAB& code = codeDeLaFiche(fiche);
    code.TA_Code = codeDeTableComplet(code.TA_TypeTable, code.TA_Code.text());
}

int verifieAutreTable(FicheLue& ligne)
{
    const int type = ligne.lue<F_TAB>().TA_TypeTable;
    return type > TypeTable::Commentaire && type <= TypeTable::BaseContratSocial ? 0 : int(Valeur);
}

// Each fund gives its codes a form.
void cleDeCaisse(RecordBytes fiche)
{
    F_TAB& code = codeDeLaFiche(fiche);
    const QString complete =
        codeDeCaisse(code.TA_TypeTable, code.TA_Caisse, code.TA_Code.text().trimmed());
    if (!complete.isEmpty())
        code.TA_Code = complete;
}

int verifieCodeDeCaisse(FicheLue& ligne)
{
    const F_TAB& code = ligne.lue<F_TAB>();
    if (!litCaisse(code.TA_Caisse))
        return CaisseDeLaLigne;
    return codeDeCaisse(code.TA_TypeTable, code.TA_Caisse, code.TA_Code.text()).isEmpty()
               ? int(CleInvalide)
               : 0;
}

int verifieClassification(FicheLue& ligne)
{
    constexpr int derniere = 5;
    const int rang = ligne.lue<F_TAB>().TA_Caisse;
    return rang >= 1 && rang <= derniere ? 0 : int(RangClassification);
}

// --- The company

// What a category leaves out follows from its conventional type.
int verifieUnite(FicheLue& ligne)
{
    constexpr int categorie = 3;
    const F_ORG& unite = ligne.lue<F_ORG>();
    if (unite.OR_Type != categorie || !ligne.nouvelle())
        return 0;
    const Byte& type = unite.OR_CategorielConvention;
    const bool given = ligne.donnes[&type - reinterpret_cast<const Byte*>(&unite)] != 0;
    F_ORG defauts{};
    fixeTypeDeCategorie(defauts, given ? int(type) : TypeCategorie::Employe);
    ligne.complete(defauts);
    return 0;
}

int verifieEtablissement(FicheLue& ligne)
{
    F_ETA& etablissement = ligne.lue<F_ETA>();
    const int caisse = etablissement.KE_Caisse;
    if (caisse == 0 || (!ligne.nouvelle() && ligne.avant<F_ETA>().KE_Caisse == caisse))
        return 0;
    if (const std::optional<F_KES> fund = litCaisse(caisse)) {
        F_ETA sienne = etablissement;
        fixeCaissePrincipale(sienne, *fund);
        ligne.reprend(sienne);
        return 0;
    }
    etablissement.KE_Caisse = ligne.nouvelle() ? 0 : int(ligne.avant<F_ETA>().KE_Caisse);
    ligne.avertit(CaisseInconnue);
    return 0;
}

bool completeEtablissement(FicheLue& ligne)
{
    return donneAdresseAuContact(ligne.lue<F_ETA>());
}

int verifieBanque(FicheLue& ligne)
{
    constexpr int derniere = 5;
    F_RIB& banque = ligne.lue<F_RIB>();
    if (banque.RI_Numero < 1 || banque.RI_Numero > derniere)
        return NumeroDeBanque;
    if (ligne.nouvelle()) {
        if (banque.RI_TitulaireCompte.isBlank())
            banque.RI_TitulaireCompte = parametresSociete().PS_Raison.text();
        if (banque.RI_CodeDevise.isBlank())
            banque.RI_CodeDevise = parametresPaie().PP_MonnaieTenuePaie.Code;
    }
    TRibCFONB& rib = banque.RI_CFONB_;
    if (!rib.CodeBanque.isBlank() && !rib.NumeroCompte.isBlank() && !CleRibValide(rib)) {
        CalculeCleRib(rib);
        ligne.avertit(CleRibCorrigee);
    }
    const int refus = poseIBAN(ligne, banque.RI_, rib);
    NormaliseInformationsBancaires(banque.RI_);
    return refus;
}

int verifieCaisseEtablissement(FicheLue& ligne)
{
    F_ETC& copie = ligne.lue<F_ETC>();
    const std::optional<F_KES> caisse = litCaisse(copie.EC_NoCaisse);
    if (!caisse)
        return CaisseInconnue;
    // What the line leaves out is the fund's.
    if (ligne.nouvelle()) {
        F_ETC defauts{};
        CopieCaisseVersAdresseOrganisme(*caisse, defauts);
        ligne.complete(defauts);
    }
    copie.EC_Modifiee = !AdresseOrganismeIdentiqueCaisse(copie, *caisse);
    return 0;
}

// One of the three that have no number among the funds.
int verifieOrganisme(FicheLue& ligne)
{
    constexpr int dernier = 3;
    const int rang = ligne.lue<F_ETC>().KE_CodeCaisse;
    return rang >= 1 && rang <= dernier ? 0 : int(RangDOrganisme);
}

int verifieBeneficiaire(FicheLue& ligne)
{
    F_BEN& beneficiaire = ligne.lue<F_BEN>();
    if (beneficiaire.BN_TypePersonne == 0) {
        beneficiaire.BN_Nom.clear();
        beneficiaire.BN_Prenom.clear();
    } else {
        beneficiaire.BN_RaisonSocial.clear();
    }
    return 0;
}

int verifieHonoraire(FicheLue& ligne)
{
    const auto beneficiaires = ligne.owner.files().add<F_BEN>();
    PrepareCleBeneficiaire(beneficiaires, ligne.lue<F_HONO>().BN_Beneficiaire);
    return found(SCHERCHER(beneficiaires, 1)) ? 0 : int(BeneficiaireInconnu);
}

// An employee, or somebody outside.
int verifieContact(FicheLue& ligne)
{
    F_CONTACT& contact = ligne.lue<F_CONTACT>();
    contact.CNT_TypeContact = contact.SA_Matricule.isBlank() ? ContactExterieur : ContactInterne;
    const bool taken =
        contact.CNT_TypeContact == ContactInterne &&
        (ligne.nouvelle() || ligne.avant<F_CONTACT>().SA_Matricule != contact.SA_Matricule);
    if (taken) {
        F_CONTACT salarie{};
        remplitSelonLeSalarie(salarie, contact.SA_Matricule);
        ligne.complete(salarie);
    }
    return 0;
}

bool completeContact(FicheLue& ligne)
{
    return ligne.nouvelle() ||
           CONTACT_G_PropageContact(ligne.avant<F_CONTACT>(), ligne.lue<F_CONTACT>());
}

int verifieEmetteur(FicheLue& ligne)
{
    const F_CEMET& emetteur = ligne.lue<F_CEMET>();
    if (emetteur.CEM_Numero <= 0)
        return CleInvalide;
    prendContact(ligne, &F_CEMET::CEM_CodeContact);
    return 0;
}

// --- Accounts

namespace {

template <std::size_t N, std::size_t M>
void abrege(ShortString<N>& abrege, const ShortString<M>& intitule)
{
    if (abrege.isBlank())
        abrege = intitule.text().left(N);
}

} // namespace

int verifieCompteGeneral(FicheLue& ligne)
{
    F_CPG& compte = ligne.lue<F_CPG>();
    abrege(compte.CG_IntituleAbrege, compte.CG_Intitule);
    constexpr Byte both = CompteCollectif | CompteAAnalytique;
    return (compte.ZR_CG_Caracteristique & both) == both ? int(DeuxCaracteristiques) : 0;
}

int verifieCompteAuxiliaire(FicheLue& ligne)
{
    F_CPX& compte = ligne.lue<F_CPX>();
    abrege(compte.CX_IntituleAbrege, compte.CX_Intitule);
    const auto generaux = ligne.owner.files().add<F_CPG>();
    PrepareCleCompte(generaux, compte.CX_Collectif);
    const bool collective =
        compte.CX_Collectif.isBlank() ||
        (found(SCHERCHER(generaux, 1)) && generaux->ZR_CG_Caracteristique & CompteCollectif);
    return collective ? 0 : int(PasUnCollectif);
}

void prepareJournal(RecordBytes fiche)
{
    constexpr Byte pieceLibre = 127;
    reinterpret_cast<F_JNL*>(fiche.data())->ZR_JL_Piece = pieceLibre;
}

// Its plan gives it a form.
void cleSection(RecordBytes fiche)
{
    F_CPA& section = *reinterpret_cast<F_CPA*>(fiche.data());
    const QString code = codeDeSection(section.CA_Plan)(section.CA_Compte.text().trimmed());
    if (!code.isEmpty())
        section.CA_Compte = code;
}

int verifieCompteAnalytique(FicheLue& ligne)
{
    F_CPA& section = ligne.lue<F_CPA>();
    abrege(section.CA_IntituleAbrege, section.CA_Intitule);
    if (section.CA_Plan != 0 && !CherchePlan(ligne.owner.files().add<F_PLAN>(), section.CA_Plan))
        return PlanInconnu;
    return codeDeSection(section.CA_Plan)(section.CA_Compte.text()).isEmpty() ? int(CleInvalide)
                                                                              : 0;
}

int verifieVentilation(FicheLue& ligne)
{
    return ligne.ventilations.part(ligne);
}

// --- Working time

// A code that stands for several, with "_" for any character, is in a series of its own.
void cleAffectation(RecordBytes fiche)
{
    F_GHRTAB& affectation = *reinterpret_cast<F_GHRTAB*>(fiche.data());
    if (codeDeTemps(affectation.GT_TypeAffectation)(affectation.GT_Code.text()).isEmpty())
        affectation.GT_TypeAffectation += TableTemps::SecondeSerie;
}

int verifieNature(FicheLue& ligne)
{
    F_GHR& nature = ligne.lue<F_GHR>();
    if (nature.NE_TypeArrondiHeureArrivee == 0)
        nature.NE_ValeurArrondiHeureArrivee = {};
    if (nature.NE_TypeArrondiHeureDepart == 0)
        nature.NE_ValeurArrondiHeureDepart = {};
    if (!nature.TA_MotifArret.isBlank()) {
        nature.TA_MotifArret = codeDeTable(TypeTable::MotifAbsence)(nature.TA_MotifArret);
        if (!TABLE_ChercheCode(openFile<F_TAB>(), TypeTable::MotifAbsence, nature.TA_MotifArret))
            return MotifAbsence;
        if (nature.NE_SaisieMotifArret == MotifAbsent)
            nature.NE_SaisieMotifArret = MotifImpose;
    }
    if (const QString code = ligne.texte(3); !code.isEmpty()) {
        const std::optional<F_CST> constante = litConstante(code);
        if (!constante || constante->CT_TypeCst != ConstanteCumul)
            return constante ? int(PasUnCumul) : int(Constante);
        EnsembleCumuls ensemble{};
        BSEL_D_AjouteCumulEnsemble(ensemble, constante->CT_Operande1);
        nature.NE_CstesAnalytiques = ensemble[0];
        nature.NE_CstesAnalytiquesBis = ensemble[1];
        nature.NE_CstesAnalytiquesUtilis = ensemble[2];
    }
    if (const QString saisissable = ligne.texte(4); !saisissable.isEmpty()) {
        Byte& flags = nature.NE_NombreDefaut.flags;
        flags = saisissable.startsWith('O', Qt::CaseInsensitive) ? flags & ~NombreNonSaisissable
                                                                 : flags | NombreNonSaisissable;
    }
    // Generated by itself, it is typed by nobody.
    if (nature.NE_BaseDeCalcul.test(OptionNature::GenerationAutomatique) &&
        (ligne.nouvelle() ||
         !ligne.avant<F_GHR>().NE_BaseDeCalcul.test(OptionNature::GenerationAutomatique)))
        nature.NE_NombreDefaut.flags |= NombreNonSaisissable;
    return nature.NE_CodeSuivante == nature.NE_Code ? int(NatureEvenement) : 0;
}

int totaliseSemaine(FicheLue& ligne)
{
    constexpr int minutesParJour = 24 * 60;
    constexpr double minutesParHeure = 60;
    auto& semaine = ligne.lue<F_PARFOR_GHR_PSEM>().GS_.P_;
    // A model may have hours a day and no times.
    const auto sansHoraire = [](const THorairesJour& times) { return times == THorairesJour(); };
    const auto hours = [](int from, int to) {
        return (to - from + (to < from ? minutesParJour : 0)) / minutesParHeure;
    };
    for (std::size_t i = 0; i < semaine.JoursH_.size(); ++i) {
        const THorairesJour& times = semaine.JoursH_[i];
        if (sansHoraire(times))
            continue;
        semaine.Jours_[i].Pause = hours(times.DebutDej, times.FinDej);
        semaine.Jours_[i].Amplitude = hours(times.DebutTrav, times.FinTrav);
        semaine.Jours_[i].HTrav = semaine.Jours_[i].Amplitude - semaine.Jours_[i].Pause;
    }
    return 0;
}

void prepareHeuresSup(RecordBytes fiche)
{
    F_PARFOR_GHR_PHS groupe = heuresSupParDefaut();
    groupe.GH_.GHR_ParametresHS_.Seuils_ = {};
    *reinterpret_cast<F_PARFOR_GHR_PHS*>(fiche.data()) = groupe;
}

// A group of overtime has rules of rest too: its file is left on them, with what the line gives.
// Whether they are there already.
static bool litRepos(FicheLue& ligne)
{
    const int indice = ligne.lue<F_PARFOR_GHR_PHS>().GH_IndiceFiche;
    const auto repos = ligne.owner.files().add<F_PARFOR_GHR_PRC>();
    PARFOR_PrepareCleGHRPRC(repos, indice);
    const bool exists = found(SCHERCHER(repos, 1));
    if (!exists) {
        *repos = reposParDefaut();
        repos->GR_IndiceFiche = Byte(indice);
    }
    ligne.autre(F_PARFOR_GHR_PRC::table()).poseDans(repos.buffer());
    return exists;
}

int verifieHeuresSup(FicheLue& ligne)
{
    litRepos(ligne);
    const auto possible = [](const DescripteurPeriodicite& periode) {
        const int dernier = EVT_DernierRang(periode.regle);
        return dernier == 0 || (periode.rang >= 1 && periode.rang <= dernier);
    };
    return possible(periodiciteDe(ligne.lue<F_PARFOR_GHR_PHS>())) &&
                   possible(periodiciteDe(*ligne.owner.files().add<F_PARFOR_GHR_PRC>()))
               ? 0
               : int(HorsDesBornes);
}

bool completeHeuresSup(FicheLue& ligne)
{
    const bool exists = litRepos(ligne);
    const auto repos = ligne.owner.files().add<F_PARFOR_GHR_PRC>();
    return written(exists ? SMODIFIER(repos) : SCREER(repos));
}

// The weeks of a planning that have another model than its own.
int rattachePlanning(const CleLue& cle)
{
    const auto plannings = cle.owner.files().add<F_GHRTAB>();
    const auto& nomme = *reinterpret_cast<F_GHRTAB*>(cle.lue(F_GHRTAB::table()).data());
    PrepareCleTableEvenement(plannings, TableTemps::Plannings,
                             codeDeTemps(TableTemps::Plannings)(nomme.GT_Code.text().trimmed()));
    return found(SCHERCHER(plannings, 1)) ? 0 : int(PlanningInconnu);
}

bool completeSemaineDePlanning(FicheLue& ligne)
{
    const F_GHRCAL& lue = ligne.lue<F_GHRCAL>();
    const auto plannings = ligne.owner.files().add<F_GHRTAB>();
    const auto calendriers = ligne.owner.files().add<F_GHRCAL>();
    const int modele = lue.CL_Critere_.ModJournalier;
    std::vector<SemaineCalendrier> semaines;
    DayNumber lundi = DonneLundiDeLaSemaine(lue.CL_PeriodeDebut);
    do {
        semaines.push_back({.numero = DonneNumeroSemaine(lundi),
                            .debut = lundi,
                            .fin = DonneDimancheDeLaSemaine(lundi),
                            .modele = modele,
                            .saisie = modele != plannings->GT_ModeleHebdoDefaut,
                            .heures = heuresDuModele(modele)});
        lundi = addDays(semaines.back().fin, 1);
    } while (lundi <= lue.CL_PeriodeFin);
    return GHR_EnregistreCalendrier(calendriers, {.code = plannings->GT_Code}, semaines);
}

int verifieSemaineDePlanning(FicheLue& ligne)
{
    constexpr int auPlus = 366;
    const F_GHRCAL& lue = ligne.lue<F_GHRCAL>();
    const int jours =
        lue.CL_PeriodeFin == 0 ? 0 : daysBetween(lue.CL_PeriodeDebut, lue.CL_PeriodeFin);
    return lue.CL_PeriodeDebut != 0 && jours >= 0 && jours <= auPlus ? 0 : int(OrdreDesDates);
}

// --- HR records

namespace {

// The records that hang on an employee all start as F_ENF does.
struct DebutAnnexe {
    RecordPosition NoEnreg;
    ShortString<10> SA_Matricule;
    Byte numero;
};

} // namespace

int verifieAnnexe(int genre, FicheLue& ligne)
{
    // TCC_TypeCompetence of the skill that each kind proves
    static const std::map<int, int> competences = {
        {Annexe::Langues, 1}, {Annexe::Permis, 2}, {Annexe::Diplomes, 3}};
    const auto& annexe = *reinterpret_cast<const DebutAnnexe*>(ligne.fiche.data());
    const auto type = competences.find(genre);
    if (type != competences.end()) {
        const QString code = genre == Annexe::Langues
                                 ? ligne.lue<F_LANGUE_SALARIE>().TCC_CodeCompetence
                             : genre == Annexe::Permis ? ligne.lue<F_PER>().TCC_CodeCompetence
                                                       : ligne.lue<F_DIP>().TCC_CodeCompetence;
        const auto codes = openFile<F_TABGCC>();
        PrepareCleTableCompetences(codes, 0, code);
        if (!isBlank(code) && found(SCHERCHER(codes, 1)) &&
            codes->TCC_TypeCompetence != type->second)
            return AutreCompetence;
    }
    if (genre == Annexe::Enfants && ligne.nouvelle()) {
        const auto salaries = ligne.owner.files().add<F_SAL>();
        F_ENF enfant = ligne.lue<F_ENF>();
        if (found(ChercheSalarie(salaries, annexe.SA_Matricule.text())))
            enfant.EF_Nom = salaries->SA_Nom;
        enfant.EF_ACharge = 1;
        ligne.complete(enfant);
    }
    return annexe.numero >= 1 && annexe.numero <= maximumAnnexes(genre) ? 0 : int(NumeroAnnexe);
}

bool completeAnnexe(int genre, FicheLue& ligne)
{
    const auto& annexe = *reinterpret_cast<const DebutAnnexe*>(ligne.fiche.data());
    const auto salaries = ligne.owner.files().add<F_SAL>();
    const auto fiches = ligne.owner.files().add<F_RENSSAL>();
    if (!found(ChercheSalarie(salaries, annexe.SA_Matricule.text())))
        return false;
    PrepareCleFichePersonnel(fiches, salaries->SA_No_Salarie);
    if (!found(SCHERCHER(fiches, 1)))
        return false;
    Byte* compteur = compteurAnnexes(fiches, genre);
    if (!compteur || *compteur >= annexe.numero)
        return true;
    *compteur = annexe.numero;
    return written(SMODIFIER(fiches));
}

int verifieCompetence(FicheLue& ligne)
{
    constexpr int profils = 2;
    const F_DESCOMP& description = ligne.lue<F_DESCOMP>();
    const auto codes = ligne.owner.files().add<F_TABGCC>();
    PrepareCleTableCompetences(codes, Byte(description.CCC_TypeFiche == profils),
                               description.CCC_Code);
    return found(SCHERCHER(codes, 1)) ? 0 : int(CompetenceInconnue);
}

// The base is one of those of the contract's nature.
int verifiePrevoyance(FicheLue& ligne)
{
    F_PREVOYANCE& contrat = ligne.lue<F_PREVOYANCE>();
    if (contrat.CP_Base.isBlank()) {
        if (ligne.nouvelle() && contrat.CP_NatureDuContrat != NatureRetraiteSupplementaire)
            contrat.CP_Base = basePrevoyanceParDefaut;
        return 0;
    }
    contrat.CP_Base = codeDeTable(TypeTable::BaseContratSocial)(contrat.CP_Base);
    return litBasePrevoyance(contrat.CP_NatureDuContrat, contrat.CP_Base) ? 0 : int(BaseInconnue);
}

int verifieContratSalarie(FicheLue& ligne)
{
    F_PREVOYANCESALARIE& contrat = ligne.lue<F_PREVOYANCESALARIE>();
    const std::optional<F_PREVOYANCE> modele = litContratPrevoyance(contrat.CP_Code);
    if (!modele)
        return ContratInconnu;
    if (!contrat.PS_Base.isBlank()) {
        contrat.PS_Base = codeDeTable(TypeTable::BaseContratSocial)(contrat.PS_Base);
        if (!litBasePrevoyance(modele->CP_NatureDuContrat, contrat.PS_Base)) {
            contrat.PS_Base = modele->CP_Base;
            ligne.avertit(BaseInconnue);
        }
    }
    // What the line leaves out is the company's contract.
    if (ligne.nouvelle()) {
        F_PREVOYANCESALARIE defauts{};
        reprendContrat(*modele, defauts);
        ligne.complete(defauts);
    }
    contrat.PS_ContratIndiv = contrat.PS_DebutContrat != modele->CP_DebutContrat ||
                              contrat.PS_FinContrat != modele->CP_FinContrat ||
                              contrat.PS_Reference != modele->CP_Reference ||
                              contrat.PS_Caisse != modele->CP_Caisse ||
                              contrat.PS_Base != modele->CP_Base ||
                              contrat.PS_CodePopulation != modele->CP_CodePopulation;
    return 0;
}

// The former terms stay in his history.
bool completeContratSalarie(FicheLue& ligne)
{
    constexpr int prevoyance = 1;
    const F_PAI& paie = parametresPaie();
    const bool kept = ligne.options.historiques && (paie.PP_HistoriquesAuto.test(prevoyance) ||
                                                    !paie.PP_HistoriquesNon.test(prevoyance));
    const F_PREVOYANCESALARIE& contrat = ligne.lue<F_PREVOYANCESALARIE>();
    if (ligne.nouvelle() || !kept || ligne.avant<F_PREVOYANCESALARIE>() == contrat)
        return true;
    const auto salaries = ligne.owner.files().add<F_SAL>();
    if (!found(ChercheSalarie(salaries, contrat.SA_Matricule.text())) ||
        !LIRE_SAL(ligne.owner.files(), salaries->SA_No_Salarie, LireSal::Fiche))
        return false;
    const F_RENSSAL fiche = *ligne.owner.files().add<F_RENSSAL>();
    ContratsDuSalarie contrats(fiche);
    return contrats.modifie(ligne.avant<F_PREVOYANCESALARIE>(), contrat,
                            EffetPrevoyance{HST_DonneDateEffet(fiche)}) &&
           contrats.PREVOYANCE_ValideContrats(false);
}

} // namespace ravo
