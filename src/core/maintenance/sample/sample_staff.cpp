#include "core/maintenance/sample/sample_staff.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/records/F_DIP.h"
#include "core/datamodel/records/F_ENF.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_PER.h"
#include "core/datamodel/tables/categories.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/lookups.h"
#include "core/datamodel/tables/table_types.h"
#include "core/forms/input_masks.h"
#include "core/maintenance/sample/sample_readers.h"
#include "core/payroll/employees/new_employee.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/plan/plan_writer.h"
#include "core/payroll/plan/standard_hire.h"
#include "core/payroll/staff/provident.h"
#include "core/payroll/staff/sub_files.h"

namespace ravo::sample {
namespace {

constexpr int nationaliteFrancaise = 100;
constexpr Byte categorieCadre = 1;
constexpr Byte tempsPartiel = 1;

Reader tableCodeInto(int type, ValueRef field)
{
    return
        [=](const PlanClause& clause) { field.setText(codeDeTableComplet(type, clause.word(0))); };
}

// What the declarations say of those who are not office staff, which is the default.
void describeStatus(F_RENSSAL& fiche)
{
    enum Conventionnel : Byte { AutreCadre = 3, Intermediaire = 4, Ouvrier = 6 };
    enum Effectif : Byte { Ouvriers = 1, Cadres = 3 };
    const QString qualification = fiche.FP_Affectation_.Qualification;
    fiche.FP_DadsCRC_.Situation = "01";
    fiche.FP_DadsCRC_.CPNorm = qualification == "Cadre" ? "001" : "002";
    if (qualification == "Cadre") {
        fiche.FP_InfosDADSU_.StatutProf = "13";
        fiche.FP_InfosDADSU_.StatutCategoriel = 0;
        fiche.FP_DAS_.CategProfessionnelle = categorieCadre;
        fiche.FP_DUCS_CategorieEffectifs = Cadres;
        fiche.FP_CategorielConvention = AutreCadre;
    } else if (qualification == "Ouvrier") {
        fiche.FP_InfosDADSU_.StatutProf = "01";
        fiche.FP_DUCS_CategorieEffectifs = Ouvriers;
        fiche.FP_CategorielConvention = Ouvrier;
    } else if (qualification == u"Maîtrise") {
        fiche.FP_CategorielConvention = Intermediaire;
    }
}

// The keywords of a hire, which also tell what was different in the past.
Readers personnelReaders(F_RENSSAL& fiche, Embauche& embauche)
{
    using namespace NumeroMasque;
    auto& poste = fiche.FP_Affectation_;
    return withAddress(
        fiche.FP_Adr_,
        {{"prenom", into(fiche.FP_Identite_.Prenom)},
         {"civilite", into(fiche.FP_Identite_.Civilite)},
         {"famille", into(fiche.FP_Famille_.Situation)},
         {"naissance", into(fiche.FP_Naissance_.Date)},
         {"nee", into(fiche.FP_Identite_.NomJeuneFille)},
         {"ne-a", into(fiche.FP_Naissance_.Commune)},
         {"ne-dans", into(fiche.FP_Naissance_.Departement)},
         {"secu", into(fiche.FP_Secu_.Numero)},
         {"cle-secu", into(fiche.FP_Secu_.Cle)},
         {"courriel", into(fiche.FP_AdresseMelProfessionnelle)},
         {"embauche", into(fiche.FP_Societe_.DateDEmbauche)},
         {"depart", into(fiche.FP_Societe_.DateDepart)},
         {"motif", into(fiche.FP_Societe_.MotifDepart)},
         {"dernier-jour", into(fiche.FP_Societe_.DernierJTravEtPaye)},
         {"preavis", into(fiche.FP_TypeReaEtPaiementPreavis)},
         {"preavis-du", into(fiche.FP_DateDebutTypeDePreavis)},
         {"preavis-au", into(fiche.FP_DateFinTypeDePreavis)},
         {"contrat", tableCodeInto(TypeTable::NatureContrat, fiche.FP_Contrat_.Nature)},
         {"etablissement", codeInto(Etablissement, fiche.FP_Etab_.Code)},
         {"departement", codeInto(Departement, poste.Departement)},
         {"service", codeInto(Service, poste.Service)},
         {"categorie", codeInto(Categorie, poste.Categorie)},
         {"emploi", into(poste.EmploiOccupe)},
         {"pcs", into(fiche.FP_DAS_.CodeINSEE)},
         {"qualification", into(poste.Qualification)},
         {"coefficient", into(poste.Coefficient)},
         {"superieur", codeInto(Matricule, fiche.FP_MatriculeSuperieurHie)},
         {"encadrement", into(fiche.FP_NiveauHierarchique)},
         {"visite", into(fiche.FP_Medecine_.DateVisite)},
         {"conges-restants", into(fiche.FP_Conges_.ResteAPrendre)},
         {"conges-acquis", into(fiche.FP_Conges_.AcquisEnCours)},
         {"modele", into(embauche.modele)},
         {"salaire", into(embauche.salaire)},
         {"horaire", into(embauche.horaire)},
         {"impot",
          [&embauche](const PlanClause& clause) { embauche.impot = clause.value(0).value(); }},
         {"temps-partiel",
          [&fiche](const PlanClause& clause) {
              changeExerciceDuTravail(fiche, tempsPartiel);
              fiche.FP_DadsCRC_.DureeNombre = clause.value(0);
          }},
         {"rib", accountInto(fiche.FP_Banque._CFONB_[0])}});
}

// What follows from the establishment and the hiring date that the entry gives.
void completeHire(PlanWriter& writer, const PlanEntry& entry, F_RENSSAL& fiche)
{
    const auto etablissement = writer.file<F_ETA>();
    require(ChercheEtablissement(etablissement, fiche.FP_Etab_.Code), entry);
    fiche.FP_Affectation2_Convention.Convention = etablissement->CO_Convention;
    fiche.FP_InfosDADSU_.SiretLieuDeTrav = siretDe(*etablissement);
    fiche.FP_Etab_.DateDeSortie = fiche.FP_Societe_.DateDepart;
    fiche.FP_.Nation = nationaliteFrancaise;
    fiche.FP_Adr_.Pays = fiche.FP_CodePays = "FRA";
    fiche.FP_DAS_.Taux_AT = 1;
    describeStatus(fiche);
}

// The record takes his next order, and his personnel record counts it.
template <class R>
void addToSubFile(PlanWriter& writer, const PlanEntry& entry, int genre, R annexe, Byte R::*ordre)
{
    F_RENSSAL& fiche = writer.file<F_RENSSAL>();
    annexe.SA_Matricule = fiche.SA_Matricule;
    annexe.*ordre = ++*compteurAnnexes(fiche, genre);
    writer.create(entry, annexe);
    require(bool(saveSalarie(writer.files(), LireSal::Fiche)), entry);
}

} // namespace

void hire(PlanWriter& writer, const PlanEntry& entry, const Periode& arrivals)
{
    Embauche embauche{inMask(NumeroMasque::Matricule, entry.code), entry.title};
    embauche.impot = 0; // unless he has a rate
    F_RENSSAL fiche;
    read(entry, personnelReaders(fiche, embauche));
    const DayNumber arrival = fiche.FP_Societe_.DateDEmbauche;
    if (arrival < arrivals.debut || arrival > arrivals.fin)
        return;
    embauche.date = arrival;
    embauche.complete = [&](F_RENSSAL& hired) {
        hired.FP_Contrat_.Nature = codeDeTableComplet(TypeTable::NatureContrat, "CDI");
        read(entry, personnelReaders(hired, embauche));
        completeHire(writer, entry, hired);
    };
    require(embaucheSalarie(writer.files(), embauche), entry);
}

void readEmployee(PlanWriter& writer, const PlanEntry& entry, int what)
{
    const auto salarie = writer.file<F_SAL>();
    if (!found(ChercheSalarie(salarie, inMask(NumeroMasque::Matricule, entry.code))) ||
        !LIRE_SAL(writer.files(), salarie->SA_No_Salarie, what))
        entry.refuse("ce salarié n'existe pas");
}

void addChild(PlanWriter& writer, const PlanEntry& entry)
{
    readEmployee(writer, entry, LireSal::Fiche);
    F_RENSSAL& fiche = writer.file<F_RENSSAL>();
    F_ENF enfant;
    enfant.EF_Prenom = entry.titleWithin(enfant.EF_Prenom.capacity);
    enfant.EF_Nom = fiche.FP_Identite_.Nom;
    enfant.EF_ACharge = 1;
    read(entry, {{"naissance", into(enfant.EF_DateNaissance)},
                 {"sexe", into(enfant.EF_Sexe)},
                 {"a-charge", into(enfant.EF_ACharge)}});
    ++fiche.FP_Famille_.NbEnfants;
    addToSubFile(writer, entry, Annexe::Enfants, enfant, &F_ENF::EF_Numero);
}

void addDiploma(PlanWriter& writer, const PlanEntry& entry)
{
    readEmployee(writer, entry, LireSal::Fiche);
    F_DIP diplome;
    diplome.DI_Intitule = entry.titleWithin(diplome.DI_Intitule.capacity);
    read(entry, {{"obtenu", into(diplome.DI_DateObtention)},
                 {"ecole", into(diplome.DI_Ecole)},
                 {"etudes", into(writer.file<F_RENSSAL>()->FP_FORM_NiveauEtudes)}});
    addToSubFile(writer, entry, Annexe::Diplomes, diplome, &F_DIP::DI_Numero);
}

void addLicence(PlanWriter& writer, const PlanEntry& entry)
{
    readEmployee(writer, entry, LireSal::Fiche);
    F_PER permis;
    permis.PE_Categorie = entry.titleWithin(permis.PE_Categorie.capacity);
    read(entry, {{"numero", into(permis.PE_No_Permis)},
                 {"obtenu", into(permis.PE_DateDObtention)},
                 {"expire", into(permis.PE_DateDExpiration)},
                 {"points", into(permis.PE_NbPoint)}});
    permis.PE_Permanent = permis.PE_DateDExpiration == 0;
    addToSubFile(writer, entry, Annexe::Permis, permis, &F_PER::PE_Numero);
}

void addHistory(PlanWriter& writer, const PlanEntry& entry)
{
    readEmployee(writer, entry, LireSal::Fiche | LireSal::Cumuls);
    const F_RENSSAL actuelle = writer.file<F_RENSSAL>();
    F_RENSSAL ancienne = actuelle;
    Embauche paie;
    Day fin;
    Readers readers = personnelReaders(ancienne, paie);
    readers.insert({"jusqu-au", into(fin)});
    read(entry, readers);

    DescriptionChangement changement{
        .types = HST_DetecteChangements(ancienne, actuelle),
        .date = fin,
        .salaire =
            readValeursDuContrat(Get_PCumulSalarie(writer.files()), actuelle.FP_Salaire_.Type)
                .salaire};
    if (paie.salaire != 0) {
        changement.types.set(TypeHistorique::Salaire);
        changement.salaire.SalaireBase = Operand::ofValue(paie.salaire);
    }
    FileOwner histories;
    require(HST_EcritHistoriques(histories, ancienne, changement), entry);
}

void writeProvidentContract(PlanWriter& writer, const PlanEntry& entry)
{
    F_PREVOYANCE contrat;
    contrat.CP_Code = entry.codeWithin(contrat.CP_Code.capacity);
    contrat.CP_Intitule = entry.titleWithin(contrat.CP_Intitule.capacity);
    contrat.CP_AdherentALaDADSU = 1;
    read(entry, {{"debut", into(contrat.CP_DebutContrat)},
                 {"reference", into(contrat.CP_Reference)},
                 {"caisse", into(contrat.CP_Caisse)},
                 {"base", tableCodeInto(TypeTable::BaseContratSocial, contrat.CP_Base)},
                 {"population", into(contrat.CP_Population)}});
    writer.create(entry, contrat);

    const bool cadresSeuls = contrat.CP_Population != 0;
    for (const F_RENSSAL& fiche : records(writer.file<F_RENSSAL>(), 1)) {
        if (cadresSeuls && fiche.FP_DAS_.CategProfessionnelle != categorieCadre)
            continue;
        F_PREVOYANCESALARIE copie;
        takeOverContrat(contrat, copie);
        copie.SA_Matricule = fiche.SA_Matricule;
        copie.PS_Population = contrat.CP_Population;
        copie.PS_NbEnfantCouvert = fiche.FP_Famille_.NbEnfants;
        copie.PS_DateAffiliation =
            std::max(contrat.CP_DebutContrat.get(), fiche.FP_Societe_.DateDEmbauche.get());
        writer.create(entry, copie);
    }
}

} // namespace ravo::sample
