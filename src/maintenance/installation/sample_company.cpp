#include "maintenance/installation/sample_company.h"

#include "database/transaction.h"
#include "datamodel/company/company.h"
#include "datamodel/company/company_opening.h"
#include "datamodel/employee/employee_access.h"
#include "datamodel/events/event_creation.h"
#include "datamodel/lines/payslip_lines.h"
#include "datamodel/records/F_CHOIX.h"
#include "datamodel/records/F_COL.h"
#include "datamodel/records/F_ETA.h"
#include "datamodel/records/F_GROUPE.h"
#include "datamodel/records/F_ORG.h"
#include "datamodel/records/F_QUESTION.h"
#include "datamodel/records/F_RIB.h"
#include "datamodel/records/F_RUB.h"
#include "datamodel/tables/funds.h"
#include "forms/field_input.h"
#include "forms/input_masks.h"
#include "payroll/calculation/batch_calculation.h"
#include "payroll/calculation/payslip_line.h"
#include "payroll/employees/new_employee.h"
#include "payroll/employees/pay_state.h"
#include "payroll/payslips/payslip_run.h"
#include "payroll/periods/period_closing.h"
#include "payroll/periods/period_opening.h"
#include "payroll/plan/plan_writer.h"
#include "payroll/plan/standard_hire.h"
#include "platform/paths.h"
#include "runtime/exceptions.h"

#include <QScopeGuard>

#include <map>

namespace ravo {
namespace {

constexpr int sampleYear = 2026;

// What each keyword of an entry does.
using Reader = std::function<void(const PlanClause&)>;
using Readers = std::map<QString, Reader>;

void read(const PlanEntry& entry, const Readers& readers)
{
    for (const PlanClause& clause : entry.clauses) {
        if (!readers.contains(clause.keyword))
            clause.refuseKeyword();
        readers.at(clause.keyword)(clause);
    }
}

DayNumber dateAt(const PlanClause& clause, int index)
{
    const std::optional<DayNumber> day = parseDate(clause.word(index));
    if (!day)
        clause.refuse("une date est attendue");
    return *day;
}

Reader into(ValueRef field)
{
    return [field](const PlanClause& clause) {
        const QString text = clause.words.join(' ');
        if (field.isText() && text.size() > field.capacity())
            clause.refuse("le texte est trop long");
        else if (field.isText())
            field.setText(text);
        else if (field.type() == ValueRef::Type::Day)
            field.setNumber(dateAt(clause, 0));
        else
            field.setNumber(clause.value(0).value());
    };
}

QString inMask(int mask, const QString& code)
{
    return MASQUE_Applique(mask, false, code, 255);
}

Reader codeInto(int mask, ValueRef field)
{
    return [=](const PlanClause& clause) { field.setText(inMask(mask, clause.word(0))); };
}

Reader accountInto(TRibCFONB& rib)
{
    return [&rib](const PlanClause& clause) {
        rib.CodeBanque = clause.word(0);
        rib.CodeGuichet = clause.word(1);
        rib.NumeroCompte = clause.word(2);
        rib.Cle = clause.word(3);
    };
}

template <typename Address>
Readers withAddress(Address& adresse, Readers readers)
{
    readers.insert({{"rue", into(adresse.Rue1)},
                    {"code-postal", into(adresse.CodePostal)},
                    {"commune", into(adresse.Commune)},
                    {"telephone", into(adresse.Telephone1)}});
    return readers;
}

void require(bool done, const PlanEntry& entry)
{
    if (!done)
        entry.refuse("ne peut être écrit");
}

void writeIdentity(PlanWriter& writer, const PlanEntry& entry)
{
    const auto societe = writer.file<F_PSC>();
    require(hasRecord(SPREMIERE(societe, 1)), entry);
    read(entry, withAddress(societe->PS_Adr, {{"forme", into(societe->PS_FormeJuridique)},
                                              {"capital", into(societe->PS_Capital)},
                                              {"siret", into(societe->PS_Siret)},
                                              {"ape", into(societe->PS_Ape)},
                                              {"prenom", into(societe->PS_Responsable)},
                                              {"nom", into(societe->PS_NomResponsable)},
                                              {"qualite", into(societe->PS_QualiteResponsable)}}));
    require(written(SMODIFIER(societe)), entry);
    SocieteCourante->ChargeParametres();
}

void writeAgreement(PlanWriter& writer, const PlanEntry& entry)
{
    F_COL convention;
    convention.CO_Code = entry.code;
    convention.CO_Intitule = entry.title;
    writer.create(entry, convention);
}

// Each starts from the main one, which the new company has with its defaults.
void writeEstablishment(PlanWriter& writer, const PlanEntry& entry)
{
    const auto eta = writer.file<F_ETA>();
    require(hasRecord(SPREMIERE(eta, 1)), entry);
    const QString code = inMask(NumeroMasque::Etablissement, entry.code);
    const bool isMain = code == QString(eta->ET_Code);
    eta->ET_Code = code;
    eta->ET_Intitule = entry.title;
    read(entry, withAddress(eta->ET_Adr, {{"siren", into(eta->ET_SIREN)},
                                          {"nic", into(eta->ET_NIC)},
                                          {"ape", into(eta->ET_APE)},
                                          {"activite", into(eta->ET_Activite)},
                                          {"convention", into(eta->CO_Convention)}}));
    require(written(isMain ? SMODIFIER(eta) : SCREER(eta)), entry);
}

void writeBank(PlanWriter& writer, const PlanEntry& entry)
{
    F_RIB banque;
    banque.RI_Numero = Byte(entry.number(255));
    banque.RI_.CodePays = "FRA";
    banque.RI_NomBanque = entry.title;
    banque.RI_TitulaireCompte = QString(parametresSociete().PS_Raison);
    read(entry, {{"etablissement", codeInto(NumeroMasque::Etablissement, banque.ET_Code)},
                 {"guichet", into(banque.RI_NomGuichet)},
                 {"libelle", into(banque.RI_LibelleCompte)},
                 {"rib", accountInto(banque.RI_CFONB_)}});
    writer.create(entry, banque);
}

void completeFund(PlanWriter& writer, const PlanEntry& entry)
{
    const auto caisse = writer.file<F_KES>();
    PoseCleNumero(*caisse, entry.number(LargestCode));
    require(found(SCHERCHER(caisse, 1)), entry);
    bool isMain = false;
    read(entry,
         withAddress(caisse->KE_Adr, {{"affiliation", into(caisse->KE_No_Affiliation)},
                                      {"principale", [&](const PlanClause&) { isMain = true; }}}));
    require(written(SMODIFIER(caisse)), entry);
    if (!isMain)
        return;
    const auto eta = writer.file<F_ETA>();
    for (F_ETA& etablissement : records(eta, 1)) {
        fixeCaissePrincipale(etablissement, *caisse);
        require(written(SMODIFIER(eta)), entry);
    }
}

void writeUnit(PlanWriter& writer, const PlanEntry& entry)
{
    F_ORG unite;
    const auto ofKind = [&](int mask) {
        return [&, mask](const PlanClause&) {
            unite.OR_Type = Byte(mask - NumeroMasque::Departement);
            unite.OR_Code = inMask(mask, entry.code);
        };
    };
    read(entry, {{"departement", ofKind(NumeroMasque::Departement)},
                 {"service", ofKind(NumeroMasque::Service)},
                 {"categorie", ofKind(NumeroMasque::Categorie)}});
    unite.OR_Intitule = entry.title;
    writer.create(entry, unite);
}

void describeExecutive(F_RENSSAL& fiche)
{
    fiche.FP_InfosDADSU_.StatutProf = "13";
    fiche.FP_InfosDADSU_.StatutCategoriel = 0;
    fiche.FP_DAS_.CategProfessionnelle = 1;
    fiche.FP_DUCS_CategorieEffectifs = 3;
    fiche.FP_CategorielConvention = 2;
}

void writeQuestion(PlanWriter& writer, const PlanEntry& entry)
{
    if (entry.clauses.empty()) {
        F_GROUPE groupe;
        groupe.GRP_Code = entry.code;
        groupe.GRP_Intitule = entry.title;
        writer.create(entry, groupe);
        return;
    }
    F_QUESTION question;
    question.QUEST_Code = entry.code;
    question.QUEST_Intitule = entry.title;
    question.QUEST_EnActivite = 1;
    const auto addChoice = [&, numero = 0](const PlanClause& clause) mutable {
        F_CHOIX choix;
        PrepareCleChoix(choix, entry.code, ++numero);
        choix.CHOIX_IntituleReponse = clause.words.join(' ');
        writer.create(entry, choix);
    };
    read(entry, {{"niveau", into(question.QUEST_NatureDeLaQuestion)},
                 {"groupe", into(question.QUEST_Groupe)},
                 {"type", into(question.QUEST_TypeDeLaQuestion)},
                 {"lien", into(question.QUEST_Entite)},
                 {"element", into(question.QUEST_ELEM)},
                 {"choix", addChoice}});
    writer.create(entry, question);
}

void describeEmployee(const PlanEntry& entry, F_RENSSAL& fiche, Embauche& embauche)
{
    constexpr int nationaliteFrancaise = 100;
    auto& poste = fiche.FP_Affectation_;
    read(entry,
         withAddress(fiche.FP_Adr_,
                     {{"prenom", into(fiche.FP_Identite_.Prenom)},
                      {"civilite", into(fiche.FP_Identite_.Civilite)},
                      {"naissance", into(fiche.FP_Naissance_.Date)},
                      {"ne-a", into(fiche.FP_Naissance_.Commune)},
                      {"ne-dans", into(fiche.FP_Naissance_.Departement)},
                      {"secu", into(fiche.FP_Secu_.Numero)},
                      {"cle-secu", into(fiche.FP_Secu_.Cle)},
                      {"embauche", into(fiche.FP_Societe_.DateDEmbauche)},
                      {"depart", into(fiche.FP_Societe_.DateDepart)},
                      {"motif", into(fiche.FP_Societe_.MotifDepart)},
                      {"etablissement", codeInto(NumeroMasque::Etablissement, fiche.FP_Etab_.Code)},
                      {"departement", codeInto(NumeroMasque::Departement, poste.Departement)},
                      {"service", codeInto(NumeroMasque::Service, poste.Service)},
                      {"categorie", codeInto(NumeroMasque::Categorie, poste.Categorie)},
                      {"emploi", into(poste.EmploiOccupe)},
                      {"qualification", into(poste.Qualification)},
                      {"coefficient", into(poste.Coefficient)},
                      {"conges-restants", into(fiche.FP_Conges_.ResteAPrendre)},
                      {"conges-acquis", into(fiche.FP_Conges_.AcquisEnCours)},
                      {"modele", into(embauche.modele)},
                      {"salaire", into(embauche.salaire)},
                      {"horaire", into(embauche.horaire)},
                      {"rib", accountInto(fiche.FP_Banque._CFONB_[0])}}));

    const auto& presence = fiche.FP_Societe_;
    fiche.FP_Societe_.DateAnciennete = fiche.FP_Etab_.DateDEntree = poste.DateEntree =
        fiche.FP_Contrat_.DateDebutt = presence.DateDEmbauche;
    fiche.FP_Etab_.DateDeSortie = presence.DateDepart;
    fiche.FP_Etab_.TypeDEntree = "EM";
    fiche.FP_Contrat_.Nature = "CDI";
    fiche.FP_Affectation2_Convention.Convention = "MENUISERIE";
    fiche.FP_.Nation = nationaliteFrancaise;
    fiche.FP_Adr_.Pays = fiche.FP_CodePays = "FRA";
    poseValeursUsuelles(fiche);

    auto& anciennetes = fiche.FP_Conges_;
    anciennetes.AncienneteSociete = anciennetes.AncienneteEtab = anciennetes.AnciennetePoste =
        float(ancienneteEnMois(presence.DateDEmbauche));
    if (embauche.modele == ModeleCadre)
        describeExecutive(fiche);
}

// Those who have arrived by the end of the month in progress, and are not there yet.
void hire(PlanWriter& writer, const PlanEntry& entry, const Periode& arrivals)
{
    Embauche embauche{inMask(NumeroMasque::Matricule, entry.code), entry.title};
    F_RENSSAL fiche;
    describeEmployee(entry, fiche, embauche);
    const DayNumber arrival = fiche.FP_Societe_.DateDEmbauche;
    if (arrival < arrivals.debut || arrival > arrivals.fin)
        return;
    embauche.complete = [&](F_RENSSAL& hired) { describeEmployee(entry, hired, embauche); };
    require(embaucheSalarie(writer.files(), embauche), entry);
}

void typeAmount(PlanWriter& writer, const PlanClause& clause)
{
    const int code = clause.integer(0, 1, LargestCode);
    const auto rubrique = writer.file<F_RUB>();
    PrepareCleRubrique(*rubrique, code);
    if (!found(SCHERCHER(rubrique, 2)))
        clause.refuse("la rubrique n'existe pas");
    const LigneBulletin ligne(Get_PBulletinSalarie(writer.files()), *rubrique);
    if (!ligne)
        clause.refuse("la rubrique n'est pas sur le bulletin");
    ligne.operande(Element::MontantSalarial) =
        Operand::ofValue(clause.value(1).value(), Operand::Entered);
    ligne.store();
}

void addEvent(PlanWriter& writer, const PlanClause& clause)
{
    const auto evenement = writer.file<F_GHRSAL>();
    PrepareCleEvenement(*evenement, writer.file<F_SAL>()->SA_No_Salarie, clause.word(0),
                        dateAt(clause, 1), 0);
    evenement->EV_PeriodeFin = evenement->EV_DateValidite = dateAt(clause, 2);
    evenement->CT_Nombre = Operand::ofValue(clause.value(3).value(), Operand::Entered);
    Horodatage stamp;
    if (!GHR_CreeEvenement(evenement, stamp))
        clause.refuse("ne peut être écrit");
}

void enterPay(PlanWriter& writer, const PlanEntry& entry)
{
    const auto salarie = writer.file<F_SAL>();
    salarie->SA_Matricule = inMask(NumeroMasque::Matricule, entry.code);
    if (!found(SCHERCHER(salarie, 1)) ||
        !LIRE_SAL(writer.files(), salarie->SA_No_Salarie, LireSal::Tout))
        entry.refuse("ce salarié n'existe pas");
    read(entry, {{"montant", std::bind_front(typeAmount, std::ref(writer))},
                 {"evenement", std::bind_front(addEvent, std::ref(writer))}});
    require(bool(enregistreSalarie(writer.files())), entry);
}

template <typename Write>
void writeAll(PlanWriter& writer, const QString& fileName, Write write)
{
    Transaction transaction;
    for (const PlanEntry& entry : writer.entries(fileName))
        write(writer, entry);
    if (!transaction.commit())
        throw Error(fileName + " ne peut être écrit.");
}

void enterMonth(PlanWriter& writer, const QString& fileName, bool isFirst)
{
    Class_PAI& parametres = SocieteCourante->DonnePAI();
    parametres.FixeNumAutoSal(1);
    if (!parametres.Sauve())
        throw Error("Les paramètres de la société d'exemple ne peuvent être écrits.");
    Periode arrivals = parametres.DonneMoisDePaie();
    if (isFirst)
        arrivals.debut = 0;
    writeAll(writer, "salaries.txt",
             [&](PlanWriter&, const PlanEntry& entry) { hire(writer, entry, arrivals); });
    writeAll(writer, fileName, enterPay);
}

bool calculateMonth()
{
    FileOwner owner;
    ContexteLot lot;
    CalculParLot calcul(owner, lot);
    for ([[maybe_unused]] const F_SAL& salarie : records(owner.files().add<F_SAL>(), 1))
        calcul.BCAL_G_CalculeSalarie();
    return calcul.termine().echecs.isEmpty();
}

void payMonth()
{
    if (!calculateMonth() || !emetTousLesBulletins().refus.isEmpty() ||
        !clotureLeMois().moisCloture || !ouvreLeMoisSuivant())
        throw Error("La paie de la société d'exemple ne peut être faite.");
}

void require(const ResultatPlan& loaded)
{
    if (!loaded)
        throw Error(loaded.erreur);
}

QString sampleFolder()
{
    return dataFolder() + "sample/";
}

PlanEntry companyEntry()
{
    return readPlanFile(sampleFolder() + "societe.txt").at(0);
}

} // namespace

QString sampleCompanyPath()
{
    return productPath(companyEntry().code + ".RVB");
}

void createSampleCompany()
{
    const PlanEntry societe = companyEntry();
    require(createCompany(sampleCompanyPath(), {.raison = societe.title, .annee = sampleYear}),
            societe);
    const auto closing = qScopeGuard(closeCompany);
    require(ChargePlanStandard());
    require(ChargeModelesStandard());

    PlanWriter writer(sampleFolder());
    writeAll(writer, "societe.txt", writeIdentity);
    writeAll(writer, "conventions.txt", writeAgreement);
    writeAll(writer, "etablissements.txt", writeEstablishment);
    writeAll(writer, "banques.txt", writeBank);
    writeAll(writer, "caisses.txt", completeFund);
    writeAll(writer, "organisation.txt", writeUnit);
    writeAll(writer, "questions.txt", writeQuestion);
    enterMonth(writer, "janvier.txt", true);
    payMonth();
    enterMonth(writer, "fevrier.txt", false);
}

} // namespace ravo
