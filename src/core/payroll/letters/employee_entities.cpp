#include "core/payroll/letters/employee_entities.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/civility.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/helpers/letter_head.h"
#include "core/datamodel/records/F_COL.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_DIP.h"
#include "core/datamodel/records/F_LANGUE_SALARIE.h"
#include "core/datamodel/records/F_PER.h"
#include "core/datamodel/records/F_RIB.h"
#include "core/datamodel/records/F_TABGCC.h"
#include "core/datamodel/tables/code_lookups.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/payroll/constants/constant_definition.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/documents/record_lines.h"
#include "core/payroll/employees/bank_details.h"
#include "core/payroll/employees/fund_slots.h"
#include "core/payroll/employees/new_employee.h"
#include "core/payroll/employees/period_value.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/staff/sub_files.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/dates.h"
#include "core/runtime/texts.h"

#include <QRegularExpression>

namespace ravo {
namespace {

using Value = std::function<QString(DossierSalarie&)>;
using Values = std::vector<std::pair<QString, Value>>;

// --- How the values are written

QString text(const auto& value)
{
    using T = std::remove_cvref_t<decltype(value)>;
    if constexpr (std::is_same_v<T, Day>)
        return FormateDate(value);
    else if constexpr (std::is_same_v<T, Real> || std::is_same_v<T, Real4>)
        return value == 0 ? QString("0")
                          : QString::number(double(value.get()), 'g', 12).replace('.', ',');
    else if constexpr (requires { value.text(); })
        return value.text().trimmed();
    else if constexpr (requires { value.get(); })
        return QString::number(value.get());
    else
        return QString::number(int(value));
}

QString inTable(int type, const QString& code)
{
    const auto tables = openFile<F_TAB>();
    return !code.trimmed().isEmpty() && TABLE_ChercheCode(tables, type, code)
               ? tables->TA_Intitule.text()
               : QString();
}

QString decimals(double value, int count)
{
    return QString::number(value, 'f', count).replace('.', ',');
}

// The macros keep each row of the tables below on one line.
#define FICHE(field) [](DossierSalarie& d) { return text(d.fiche().field); }
#define SALARIE(field) [](DossierSalarie& d) { return text(d.salarie().field); }
#define CHOIX(table, field)                                                                        \
    [](DossierSalarie& d) { return LibelleCodeTable(table, d.fiche().field + 1); }
#define TABLE(type, field) [](DossierSalarie& d) { return inTable(type, d.fiche().field); }
#define MOIS(field) [](DossierSalarie& d) { return decimals(d.fiche().field, 3); }
#define ANNEES(field) [](DossierSalarie& d) { return decimals(d.fiche().field / 12, 3); }
#define SITE(field) [](DossierSalarie& d) { return text(d.etablissement().field); }

// clang-format off
const Values fiche{
    {"Matricule", SALARIE(SA_Matricule)},
    {"Badge", FICHE(FP_NumeroDeBadge)},
    {"Civilite", CHOIX(2, FP_Identite_.Civilite)},
    {"Nom", FICHE(FP_Identite_.Nom)},
    {"NomJeuneFille", FICHE(FP_Identite_.NomJeuneFille)},
    {"Prenom", FICHE(FP_Identite_.Prenom)},
    {"AutresPrenoms", FICHE(FP_Identite_.Prenom2)},
    {"PrenomUsage", FICHE(FP_InfosDADSU_.PrenomUsage)},
    {"Surnom", FICHE(FP_InfosDADSU_.Surnom)},
    {"SituationFamiliale", CHOIX(7, FP_Famille_.Situation)},
    {"NombreEnfants", FICHE(FP_Famille_.NbEnfants)},
    {"DateNaissance", FICHE(FP_Naissance_.Date)},
    {"Departement", FICHE(FP_Naissance_.Departement)},
    {"PaysNaissance", FICHE(FP_CodePays)},
    {"CommuneNaissance", FICHE(FP_Naissance_.Commune)},
    {"CodeCommunePays", FICHE(FP_Naissance_.CodeCommune)},
    {"Nationalite", [](DossierSalarie& d) {
         return inTable(TypeTable::Nationalite, text(d.fiche().FP_.Nation).rightJustified(3));
     }},
    {"NoSecuriteSociale", [](DossierSalarie& d) { return numeroSecuComplet(d.fiche()); }},
    {"CleNoSecuriteSociale", FICHE(FP_Secu_.Cle)},
    {"NoCarteSejourTravail", FICHE(FP_.Etranger_.NoCarte)},
    {"DateExpiration", FICHE(FP_.Etranger_.DateExpiration)},
    {"OrganismeDelivrance", FICHE(FP_.Etranger_.CarteDelivre)},
    {"EMail", FICHE(FP_EMail)},
    {"Adresse", FICHE(FP_Adr_.Rue1)},
    {"ComplementAdresse", FICHE(FP_Adr_.Rue2)},
    {"CodePostal", FICHE(FP_Adr_.CodePostal)},
    {"Commune", FICHE(FP_Adr_.Commune)},
    {"BureauDistributeur", FICHE(FP_Adr_.BureauDistributeur)},
    {"CodeINSEECommune", FICHE(FP_CodeInseeCommune)},
    {"Pays", FICHE(FP_Adr_.Pays)},
    {"Telephone", FICHE(FP_Adr_.Telephone1)},
    {"Adresse2", FICHE(FP_Adr2_.Rue1)},
    {"ComplementAdresse2", FICHE(FP_Adr2_.Rue2)},
    {"CodePostal2", FICHE(FP_Adr2_.CodePostal)},
    {"Commune2", FICHE(FP_Adr2_.Commune)},
    {"BureauDistributeur2", FICHE(FP_Adr2_.BureauDistributeur)},
    {"Telephone2", FICHE(FP_Adr2_.Telephone1)},
    {"NumeroDePortable", FICHE(FP_NumeroDePortable)},
    {"Memo", SALARIE(SA_Memo)},
};

const Values centre{
    {"CentreRattachement", FICHE(FP_Secu_.Centre)},
    {"NoAffiliation", FICHE(FP_Secu_NoOrganisme)},
    {"BureauPayeur", FICHE(FP_Secu_.BureauPayeur)},
    {"Adresse", FICHE(FP_Secu_.Adr_.Rue1)},
    {"ComplementAdresse", FICHE(FP_Secu_.Adr_.Rue2)},
    {"Commune", FICHE(FP_Secu_.Adr_.Commune)},
    {"CodePostal", FICHE(FP_Secu_.Adr_.CodePostal)},
    {"BureauDistributeur", FICHE(FP_Secu_.Adr_.BureauDistributeur)},
    {"Telephone", FICHE(FP_Secu_.Adr_.Telephone1)},
};

const Values entree{
    {"Presence", [](DossierSalarie& d) { return presenceEnMots(d.fiche()); }},
    {"DateEmbauche", FICHE(FP_Societe_.DateDEmbauche)},
    {"DateAnciennete", FICHE(FP_Societe_.DateAnciennete)},
    {"DateEntreeProfession", FICHE(FP_InfosDADSU_.DateEntreeProf)},
    {"TypeEntree", TABLE(TypeTable::TypeEntree, FP_Etab_.TypeDEntree)},
    {"DateEntreeEtablissement", FICHE(FP_Etab_.DateDEntree)},
    {"AncienneteSocieteMois", MOIS(FP_Conges_.AncienneteSociete)},
    {"AncienneteSocieteAnnees", ANNEES(FP_Conges_.AncienneteSociete)},
    {"AncienneteEtablissementMois", MOIS(FP_Conges_.AncienneteEtab)},
    {"AncienneteEtablissementAnnees", ANNEES(FP_Conges_.AncienneteEtab)},
    {"AnciennetePosteMois", MOIS(FP_Conges_.AnciennetePoste)},
    {"AnciennetePosteAnnees", ANNEES(FP_Conges_.AnciennetePoste)},
    {"AncienneteProfessionMois", MOIS(FP_InfosDADSU_.AncienneteProf)},
};

const Values site{
    {"NoEtablissement", SITE(ET_Code)},
    {"Societe", [](DossierSalarie&) { return text(parametresSociete().PS_Raison); }},
    {"RaisonSociale", SITE(ET_Intitule)},
    {"Activite", SITE(ET_Activite)},
    {"CodeNAF", SITE(ET_CodeNAF2008)},
    {"SIRET", [](DossierSalarie& d) {
         return text(d.etablissement().ET_SIREN) + text(d.etablissement().ET_NIC);
     }},
    {"Contact", SITE(ET_CodeContact)},
    {"Adresse", SITE(ET_Adr.Rue1)},
    {"Complement", SITE(ET_Adr.Rue2)},
    {"CodePostal", SITE(ET_Adr.CodePostal)},
    {"Commune", SITE(ET_Adr.Commune)},
    {"FaitA", [](DossierSalarie& d) { return faitA(text(d.etablissement().ET_Adr.Commune)); }},
    {"BureauDistributeur", SITE(ET_Adr.BureauDistributeur)},
    {"CodeINSEECommune", SITE(ET_CodeInseeCommune)},
    {"Telephone1", SITE(ET_Adr.Telephone1)},
    {"Telephone2", SITE(ET_Adr.Telephone2)},
    {"Fax", SITE(ET_Adr.Fax)},
    {"Pays", SITE(ET_Adr.Pays)},
    {"OrganismeCotisation", SITE(ET_Caisse)},
    {"NoAffiliation", SITE(No_Cotisant)},
    {"AdresseOrganisme", SITE(ET_AdrCaisse.Rue1)},
    {"ComplementAdresseOrganisme", SITE(ET_AdrCaisse.Rue2)},
    {"CodePostalOrganisme", SITE(ET_AdrCaisse.CodePostal)},
    {"CommuneOrganisme", SITE(ET_AdrCaisse.Commune)},
    {"CodeServiceSanteTravail", SITE(ET_MedecineTrav_.code)},
    {"NomServiceSanteTravail", SITE(ET_MedecineTrav_.nom)},
    {"AdresseServiceSanteTravail", SITE(ET_MedecineTrav_.adresse)},
    {"CodePostalServiceSanteTravail", SITE(ET_MedecineTrav_.CodePostal)},
    {"CommuneServiceSanteTravail", SITE(ET_MedecineTrav_.commune)},
};

const Values sortie{
    {"DateDepart", FICHE(FP_Societe_.DateDepart)},
    {"DateSortieEtablissement", FICHE(FP_Etab_.DateDeSortie)},
    {"MotifDepart", TABLE(TypeTable::MotifDepart, FP_Societe_.MotifDepart)},
    {"DernierJourTravaillePaye", FICHE(FP_Societe_.DernierJTravEtPaye)},
    {"DateNotificationLicenciement", FICHE(FP_DateNotificationRupture)},
    {"DateProcedureLicenciement", FICHE(FP_DateEngageLicenciement)},
    {"ContexteRealisationPreavis", CHOIX(448, FP_TypeReaEtPaiementPreavis)},
    {"DateDebutPreavis", FICHE(FP_DateDebutTypeDePreavis)},
    {"DateFinPreavis", FICHE(FP_DateFinTypeDePreavis)},
    {"PortabiliteCouverture", CHOIX(321, FP_PortabiliteCouverture)},
};

QString agreement(DossierSalarie& dossier)
{
    const ShortString<10>& code = dossier.fiche().FP_Affectation2_Convention.Convention;
    const auto agreements = openFile<F_COL>();
    return UTILGA_ChercheCode(agreements, code)
               ? text(code) + ' ' + text(agreements->CO_Intitule)
               : QString();
}

// For a contract, which no code of ours belongs in.
QString agreementTitle(DossierSalarie& dossier)
{
    const auto agreements = openFile<F_COL>();
    return UTILGA_ChercheCode(agreements,
                              dossier.fiche().FP_Affectation2_Convention.Convention) &&
                   !agreements->CO_Intitule.isBlank()
               ? text(agreements->CO_Intitule)
               : programText(u"LETCCN");
}

void setPeriode(ContexteEvaluation& contexte)
{
    const auto& salaire = contexte.fiche->FP_Salaire_;
    contexte.dateDePaie = SocieteCourante->DonnePAI().DonneMoisDePaie().fin;
    contexte.debutPeriode = salaire.DebutPeriodePaie;
    contexte.finPeriode = salaire.FinPeriodePaie;
}

// Such as his salary, which needs no calculated payslip. Nothing for any other cumul, and where no
// amount is agreed.
std::optional<double> agreed(ContexteEvaluation& contexte, int cumul)
{
    ValeursDuContrat contract =
        readValeursDuContrat(*contexte.cumuls, contexte.fiche->FP_Salaire_.Type);
    const Operand* operand = contract.operande(cumul);
    const double value = operand ? CALCCST_CalculUneConstante(contexte, *operand) : 0;
    return value == 0 ? std::nullopt : std::optional(value);
}

// "1 850,00 euros par mois", "12,53 euros de l'heure"
QString pay(DossierSalarie& dossier)
{
    ContexteEvaluation contexte(dossier);
    setPeriode(contexte);
    const int cumul = cumulDuSalaire(dossier.fiche().FP_Salaire_.Type);
    const std::optional<double> amount = agreed(contexte, cumul);
    if (!amount)
        return programText(u"LETSAL");
    return programText(cumul == Cumul::SalaireHoraire ? u"LETHOR" : u"LETMEN")
        .arg(formatAmount(*amount));
}

const Values emploi{
    {"ConventionCollective", agreement},
    {"IntituleConvention", agreementTitle},
    {"NatureContrat", [](DossierSalarie& d) { return inTable(TypeTable::NatureContrat, natureDuContrat(d.fiche())); }},
    {"DateDebutContrat", FICHE(FP_Contrat_.DateDebutt)},
    {"DateFinContrat", FICHE(FP_Contrat_.DateFint)},
    {"DateFinPeriodeEssai", FICHE(FP_Contrat_.FinPeriodeEssai)},
    {"ReferenceContratTravail", FICHE(FP_RefContratOuNoContratMi)},
    {"Emploi", FICHE(FP_Affectation_.EmploiOccupe)},
    {"Qualification", FICHE(FP_Affectation_.Qualification)},
    {"CodeINSEEEmplois", TABLE(TypeTable::EmploiInsee, FP_CodeEmploi)},
    {"Salaire", pay},
    {"SalaireMinima", FICHE(FP_Affectation_.SalaireMinima)},
    {"Niveau", FICHE(FP_Affectation_.Niveau)},
    {"Indice", FICHE(FP_Affectation_.Indice)},
    {"Coefficient", FICHE(FP_Affectation_.Coefficient)},
    {"CategorieConvention", CHOIX(467, FP_CategorielConvention)},
    {"CategorielAGIRCARRCO", CHOIX(353, FP_InfosDADSU_.StatutCategoriel)},
    {"StatutProfessionnel", TABLE(TypeTable::StatutProfessionnel, FP_InfosDADSU_.StatutProf)},
    {"CategorieDUCS", CHOIX(185, FP_DUCS_CategorieEffectifs)},
    {"MatriculeSuperieurHie", FICHE(FP_MatriculeSuperieurHie)},
    {"NiveauHierarchique", FICHE(FP_NiveauHierarchique)},
    {"MatriculeSuppleant", FICHE(FP_MatriculeSuppleant)},
    {"MatriculeSuppleant2", FICHE(FP_MatriculeSuppleant_2)},
    {"MatriculeAssistant", FICHE(FP_MatriculeAssistant)},
    {"EmploiType", FICHE(FP_EmploiType)},
};

// A record says that he is fit before anybody has examined him.
QString fitness(DossierSalarie& dossier)
{
    const auto& medecine = dossier.fiche().FP_Medecine_;
    const bool isExamined = medecine.DateVisite != 0 || medecine.NbExamens != 0;
    return medecine.Aptitude == apteAuTravail && !isExamined
               ? QString()
               : LibelleCodeTable(9, medecine.Aptitude + 1);
}

const Values sante{
    {"DateDerniereVisiteMedicale", FICHE(FP_Medecine_.DateVisite)},
    {"Aptitude", fitness},
    {"DateInaptitude", FICHE(FP_Medecine_.Date)},
    {"NombreExamensCliniques", FICHE(FP_Medecine_.NbExamens)},
    {"Reclassement", CHOIX(10, FP_Medecine_.Reclassement)},
    {"MaladieProfessionnelle", FICHE(FP_Medecine_.MaladieProf)},
    {"TauxInvalidite", [](DossierSalarie& d) { return decimals(d.fiche().FP_Handicape_.TauxInvalidite, 2); }},
    {"DateDebutCOTOREP", FICHE(FP_Handicape_.DateCOTOREP)},
    {"DateFinCOTOREP", FICHE(FP_COTOREP_DateFin)},
    {"CategorieCOTOREP", FICHE(FP_COTOREP_Categorie)},
    {"DateAccidentTravail", FICHE(FP_AccidentT_.Date)},
    {"TypeAccidentTravail", CHOIX(11, FP_AccidentT_.TypeMortel)},
    {"IncapaciteAT", CHOIX(12, FP_AccidentT_.Incapacite)},
    {"TauxGraviteAT", [](DossierSalarie& d) { return decimals(d.fiche().FP_AccidentT_.TauxGravite, 2); }},
};

const Values divers{
    {"RattachementsCaisses", [](DossierSalarie& d) { return designationsDesRattachements(d.fiche()); }},
    {"NombreEmployeurs", FICHE(FP_Salaire_.NbMultiEmployeur)},
    {"CompteAuxiliaire", FICHE(FP_Salaire_.CompteAuxiliaire)},
    {"SituationMilitaire", CHOIX(23, FP_Armee_.Situation)},
    {"DateDebutServiceMilitaire", FICHE(FP_Armee_.DateDebut)},
    {"DateFinServiceMilitaire", FICHE(FP_Armee_.DateFin)},
    {"DateDuJour", [](DossierSalarie&) { return FormateDate(DonneDateDuJour()); }},
};
// clang-format on

// --- The bank accounts

enum Compte { TypeDeCompte, Pays, Bic, Rib, Iban, Banque, Guichet };

Value ofAccount(int rank, Compte what)
{
    return [=](DossierSalarie& dossier) -> QString {
        constexpr int tableFormats = 508;
        auto& fiche = dossier.fiche();
        TRib rib = fiche.FP_Banque_.Sal_[rank];
        TRibCFONB cfonb = fiche.FP_Banque._CFONB_[rank];
        TIBANClass account(rib, cfonb);
        switch (what) {
        case TypeDeCompte:
            return LibelleCodeTable(tableFormats, rib.Format + 1);
        case Pays:
            return text(rib.CodePays);
        case Bic:
            return text(rib.Bic);
        case Rib:
            return QStringList{cfonb.CodeBanque, cfonb.CodeGuichet, cfonb.NumeroCompte, cfonb.Cle}
                .join(' ')
                .simplified();
        case Iban:
            account.ChargeCodePays(dossier);
            account.DecomposeIBAN();
            return account.DonneZone(ZoneBancaire::IbanFormate).text().simplified();
        case Banque:
            return text(rank == 0 ? fiche.FP_Banque._Nom_1 : fiche.FP_Banque._Nom_2);
        default:
            return text(rank == 0 ? fiche.FP_Banque._NomGuichet_1 : fiche.FP_Banque._NomGuichet_2);
        }
    };
}

Values accounts()
{
    Values values;
    for (const int rank : {0, 1}) {
        for (const auto& [name, what] : {std::pair("TypeBanque", TypeDeCompte),
                                         {"CodePaysBanque", Pays},
                                         {"BICBanque", Bic},
                                         {"RIBBanque", Rib},
                                         {"IBANBanque", Iban},
                                         {"NomBanque", Banque},
                                         {"NomGuichetBanque", Guichet}})
            values.emplace_back(name + QString::number(rank + 1), ofAccount(rank, what));
    }
    values.emplace_back("NoBanquePaiement", CHOIX(364, FP_Banque._SalChoixPaiement));
    values.emplace_back("NoBanqueEtablissementPayeur", FICHE(FP_Banque._Etablissement_1));
    values.emplace_back("RIBEtablissementPayeur", [](DossierSalarie& dossier) {
        const std::optional<F_RIB> bank = dossier.banqueEmployeur();
        return bank ? QStringList{bank->RI_CFONB_.CodeBanque, bank->RI_CFONB_.CodeGuichet,
                                  bank->RI_CFONB_.NumeroCompte, bank->RI_CFONB_.Cle}
                          .join(' ')
                    : QString();
    });
    values.emplace_back("ModePaiement", CHOIX(65, FP_Salaire_.ModeDePayement));
    values.emplace_back("RompuReglementPrecedent", FICHE(FP_RompuBilletage_.Precedent));
    values.emplace_back("NouveauRompu", FICHE(FP_RompuBilletage_.Courant));
    return values;
}

// --- The repeated ones

template <typename R>
using OfRecord = std::vector<std::pair<QString, std::function<QString(const R&)>>>;

// A missing record gives empty values.
template <typename R>
QString inRecord(DossierSalarie& dossier, const OfRecord<R>& values, const QString& champ)
{
    const QString name = champ.section('_', 0, 0);
    const auto value = std::ranges::find_if(values, [&](const auto& each) {
        return each.first.compare(name, Qt::CaseInsensitive) == 0;
    });
    if (value == values.end())
        return {};
    const int number = std::max(1, champ.section('_', 1).toInt());
    const auto file = dossier.files().add<R>();
    PoseCleSalarieOrdre(*file, dossier.salarie().SA_Matricule, number);
    return found(SCHERCHER(file, 1)) ? value->second(*file) : QString();
}

QString languageName(const QString& code)
{
    constexpr int languages = 0;
    const auto skills = openFile<F_TABGCC>();
    PrepareCleTableCompetences(*skills, languages, code);
    return found(SCHERCHER(skills, 1)) ? skills->TCC_Intitule.text() : QString();
}

const OfRecord<F_LANGUE_SALARIE> langue{
    {"Langue", [](const auto& each) { return languageName(each.TCC_CodeCompetence); }},
    {"PratiqueLangue", [](const auto& each) { return TextePratiqueLangue(each.LA_Pratique); }}};
const OfRecord<F_DIP> diplome{
    {"Diplome", [](const auto& each) { return text(each.DI_Intitule); }},
    {"DateObtentionDiplome", [](const auto& each) { return text(each.DI_DateObtention); }},
    {"Ecole", [](const auto& each) { return text(each.DI_Ecole); }}};
const OfRecord<F_PER> permis{
    {"CategoriePermis", [](const auto& each) { return text(each.PE_Categorie); }},
    {"NoPermis", [](const auto& each) { return text(each.PE_No_Permis); }},
    {"DateObtentionPermis", [](const auto& each) { return text(each.PE_DateDObtention); }},
    {"DateExpirationPermis", [](const auto& each) { return text(each.PE_DateDExpiration); }},
    {"PointsPermis", [](const auto& each) { return text(each.PE_NbPoint); }}};

// --- The constants

// On the open payslip or, once that is closed, on those of the month. Nothing while there is none.
std::optional<double> valueOfPayslip(ContexteEvaluation& contexte, const QString& code)
{
    const F_SAL& salarie = *contexte.salarie;
    if (DonneEtatPaieAffiche(salarie) == EtatPaie::ACalculer)
        return std::nullopt;
    if (!isCalculated(salarie)) {
        const Periode mois = SocieteCourante->DonnePAI().DonneMoisDePaie();
        if (const auto value =
                valeurSurPeriode(contexte, salarie, Operand::ofCode(code), {.periode = mois}))
            return value;
    }
    return CALCCST_CalculConstanteParCode(contexte, nullptr, code, 0);
}

QString constantText(DossierSalarie& dossier, const QString& code)
{
    const auto constants = dossier.files().add<F_CST>();
    BSEL_D_PoseCleConstante(constants, code, 0);
    if (!found(SCHERCHER(constants, 1)))
        return {};
    const F_CST constant = *constants;
    ContexteEvaluation contexte(dossier);
    setPeriode(contexte);
    std::optional<double> value;
    if (constant.CT_TypeCst == ConstanteCumul)
        value = agreed(contexte, constant.CT_Operande1);
    if (!value)
        value = readsPayslip(constant) ? valueOfPayslip(contexte, code)
                                       : CALCCST_CalculConstanteParCode(contexte, nullptr, code, 0);
    if (!value)
        return programText(u"LETCAL");
    if (contexte.valeurEstUneDate)
        return FormateDate(ConvertitNombreEnDate(*value).value_or(0));
    const double shown = ArrondiDecimales(parametresPaie().PP_NbDecimales_Constante + 1, *value);
    return QString::number(shown, 'f', 6).remove(QRegularExpression("\\.?0+$")).replace('.', ',');
}

bool namesConstants(const QString& entity)
{
    return entity == "SALINDIV" || entity == "SALBULL";
}

// ---

const std::vector<std::pair<QString, Values>>& simpleEntities()
{
    static const std::vector<std::pair<QString, Values>> all{
        {"SALFICHE", fiche},   {"SALCENTRE", centre}, {"SALBQUE", accounts()},
        {"SALENTREE", entree}, {"SALETABL", site},    {"SALSORTIE", sortie},
        {"SALEMPLOI", emploi}, {"SALSANTE", sante},   {"SALDIVERS", divers}};
    return all;
}

class EntiteDuSalarie : public TDataEntity {
public:
    EntiteDuSalarie(DossierSalarie& dossier, QString name)
        : dossier_(dossier), name_(std::move(name))
    {
    }
    QString ValeurChamp(const QString& nom) override
    {
        return valeurSalarie(dossier_, name_ + '_' + nom);
    }
    bool ConnaitChamp(const QString& nom) override
    {
        return !namesConstants(name_) || readConstante(nom);
    }

private:
    DossierSalarie& dossier_;
    QString name_;
};

} // namespace

bool litLeBulletin(const QString& champ)
{
    const auto constante = namesConstants(champ.section('_', 0, 0).toUpper())
                               ? readConstante(champ.section('_', 1))
                               : std::nullopt;
    return constante && readsPayslip(*constante);
}

const std::vector<EntiteSalarie>& entitesSalarie()
{
    static const std::vector<EntiteSalarie> all = [] {
        std::vector<EntiteSalarie> list;
        const auto add = [&](const QString& name, const auto& values) {
            QStringList champs;
            for (const auto& [champ, value] : values)
                champs << champ;
            list.push_back({name, champs});
        };
        for (const auto& [name, values] : simpleEntities())
            add(name, values);
        add("SALLANGUE", langue);
        add("SALDIPLOME", diplome);
        add("SALPERMIS", permis);
        return list;
    }();
    return all;
}

QString valeurSalarie(DossierSalarie& dossier, const QString& champ)
{
    const QString entity = champ.section('_', 0, 0).toUpper();
    const QString name = champ.section('_', 1);
    if (namesConstants(entity))
        return constantText(dossier, name);
    if (entity == "SALLANGUE")
        return inRecord(dossier, langue, name);
    if (entity == "SALDIPLOME")
        return inRecord(dossier, diplome, name);
    if (entity == "SALPERMIS")
        return inRecord(dossier, permis, name);
    for (const auto& [known, values] : simpleEntities()) {
        if (known != entity)
            continue;
        for (const auto& [each, value] : values) {
            if (each.compare(name, Qt::CaseInsensitive) == 0)
                return value(dossier);
        }
    }
    return valeurInconnue;
}

void addEntitesSalarie(TDataCollection& collection, DossierSalarie& dossier)
{
    for (const EntiteSalarie& each : entitesSalarie())
        collection.AjouteEntite(each.nom, std::make_unique<EntiteDuSalarie>(dossier, each.nom));
    for (const char* constants : {"SALINDIV", "SALBULL"})
        collection.AjouteEntite(constants, std::make_unique<EntiteDuSalarie>(dossier, constants));
}

} // namespace ravo
