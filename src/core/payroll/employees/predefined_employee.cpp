// The predefined values that describe the employee: his file, his family, his other employers.
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/records/F_ENF.h"
#include "core/datamodel/records/F_MUL.h"
#include "core/datamodel/records/F_PER.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/constants/predefined_codes.h"
#include "core/payroll/constants/predefined_value.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/trade_category.h"
#include "core/runtime/dates.h"

namespace ravo {

namespace {

using namespace Predefinie;

constexpr int ComplementaryPayslip = 16; // added to the pay state
constexpr int OtherEmployers = 5;
constexpr int Licences = 5;

// Entry `index` of a list; 0 outside it.
template <typename T>
T nth(int index, std::initializer_list<T> values)
{
    return std::size_t(index) < values.size() ? values.begin()[index] : T();
}

template <typename R>
R annexe(const DemandePredefinie& demande, int numero)
{
    const auto file = demande.contexte.donnees->file<R>();
    PoseCleSalarieOrdre(*file, demande.fiche.SA_Matricule, numero);
    return found(SCHERCHER(file, 1)) ? *file : R();
}

F_MUL otherEmployer(const DemandePredefinie& demande, int rank)
{
    return rank < demande.fiche.FP_NbFichesMUL ? annexe<F_MUL>(demande, rank + 1) : F_MUL();
}

int dependentChildren(const DemandePredefinie& demande)
{
    const auto enfants = demande.contexte.donnees->file<F_ENF>();
    PoseCleSalarieOrdre(*enfants, demande.fiche.SA_Matricule, 0);
    int count = 0;
    for (const F_ENF& enfant : recordsOf(enfants, 1, &F_ENF::SA_Matricule))
        count += enfant.EF_ACharge != 0;
    return count;
}

// The month of hiring may count.
double seniority(double months)
{
    return months + (parametresPaie().PP_Gestion_Anciennete ? 1 : 0);
}

// A year counts from the first day of the month of birth.
int age(const DemandePredefinie& demande)
{
    if (demande.fiche.FP_Naissance_.Date == 0)
        return 0;
    const DayNumber end = demande.contexte.finPeriode;
    const CalendarDate now =
        DateDepuisJour(end != 0 ? end : SocieteCourante->DonnePAI().DonneMoisDePaie().debut);
    const CalendarDate birth = DateDepuisJour(demande.fiche.FP_Naissance_.Date);
    return now.annee - birth.annee - (now.mois < birth.mois ? 1 : 0);
}

DayNumber latestStoppage(const F_RENSSAL& fiche)
{
    DayNumber latest = 0;
    for (const auto& arret : fiche.FP_Arret) {
        if (arret.Debut != 0 && (latest == 0 || isBefore(latest, arret.Debut)))
            latest = arret.Debut;
    }
    return latest;
}

double socialReportCode(const DemandePredefinie& demande, int table, const QString& code)
{
    const F_TAB* entree = demande.contexte.donnees->entreeDeTable(table, code);
    return entree ? demande.text(entree->TA_CodeBilanSocial) : 0;
}

bool isLocalNationality(const DemandePredefinie& demande)
{
    const F_TAB* entree = demande.contexte.donnees->entreeDeTable(
        TypeTable::Nationalite, QString::number(demande.fiche.FP_.Nation).rightJustified(3));
    return entree && entree->TA_CodeBilanSocial.bytes().starts_with('L');
}

double freeZone(const DemandePredefinie& demande)
{
    constexpr int FirstDate = 50, FirstNumber = 58, FirstText = 65;
    const auto& z = demande.fiche.FP_Libres;
    if (demande.sub >= FirstText)
        return demande.text(nth<QString>(demande.sub - FirstText,
                                         {z.Texte20_1, z.Texte20_2, z.Texte20_3, z.Texte10_1,
                                          z.Texte10_2, z.Texte10_3, z.Texte10_4, z.Texte10_5}));
    if (demande.sub >= FirstNumber)
        return nth<double>(demande.sub - FirstNumber,
                           {z.Montant1, z.Montant2, 0, 0, z.Taux1, z.Taux2, z.Taux3});
    return demande.date(
        nth<DayNumber>(demande.sub - FirstDate, {z.Date1, z.Date2, z.Date3, z.Date4, z.FDate1Debut,
                                                 z.Fdate1Fin, z.FDate2Debut, z.Fdate2Fin}));
}

double miscellaneous(const DemandePredefinie& demande)
{
    constexpr int QualificationDate = 5;
    const F_RENSSAL& f = demande.fiche;
    if (demande.sub == QualificationDate)
        return demande.date(f.FP_PGNDateObtention);
    // The formulas of a company know a worker by 0, chosen or not.
    const int trade = f.FP_InfosBTP_.CategorieProf;
    return nth<int>(demande.sub,
                    {f.FP_RemunereALaTache, f.FP_InfosBTP_.TauxActiviteTP,
                     f.FP_InfosDADSU_.CodeBenefAssedic, trade == CategorieBTP::Ouvrier ? 0 : trade,
                     f.FP_PGNValidationQualigaz, 0, f.FP_Salaire_.ModeDePayement,
                     f.FP_PortabiliteCouverture});
}

DayNumber endOfContract(const DemandePredefinie& demande)
{
    if (demande.sub == 0)
        return demande.fiche.FP_Contrat_.DateFint;
    return typeDeContrat(demande) == DureeDeterminee ? premierTerme(demande.fiche) : DayNumber(0);
}

// clang-format off
std::optional<DayNumber> dateOf(const DemandePredefinie& demande)
{
    const F_RENSSAL& f = demande.fiche;
    const auto& conges = f.FP_Conges_;
    const int sub = demande.sub;

    if (const auto rank = demande.rankIn(FirstNaissanceEnfant, 8))
        return annexe<F_ENF>(demande, *rank + 1).EF_DateNaissance;
    if (const auto rank = demande.rankIn(FirstDateConges, 6))
        return nth<DayNumber>(*rank, {conges.DateDebutConges1, conges.DateFinConges1,
                                      conges.DateDebutConges2, conges.DateFinConges2,
                                      conges.DateDebutConges3, conges.DateFinConges3});
    if (const auto rank = demande.rankIn(FirstDateArret, 6))
        return *rank % 2 == 0 ? f.FP_Arret[*rank / 2].Debut : f.FP_Arret[*rank / 2].Fin;
    if (const auto rank = demande.rankIn(FirstDateDAS, 4))
        return nth<DayNumber>(*rank, {f.FP_DAS_.DateEntree_1, f.FP_DAS_.DateSortie_1,
                                      f.FP_DAS_.DateEntree_2, f.FP_DAS_.DateSortie_2});
    if (const auto rank = demande.rankIn(FirstDebutEmployeur, OtherEmployers))
        return otherEmployer(demande, *rank).MU_DebutPeriodeEmploi;
    if (const auto rank = demande.rankIn(FirstFinEmployeur, OtherEmployers))
        return otherEmployer(demande, *rank).MU_FinPeriodeEmploi;

    switch (demande.code) {
    case DateEntree:
        return nth<DayNumber>(sub, {f.FP_Societe_.DateDEmbauche, f.FP_InfosDADSU_.DateEntreeProf});
    case DatePermis:
        return sub >= 1 && sub <= Licences ? annexe<F_PER>(demande, sub).PE_DateDObtention : Day();
    case DateDepart:          return f.FP_Societe_.DateDepart;
    case DernierArret:        return latestStoppage(f);
    case DateNaissance:       return f.FP_Naissance_.Date;
    case DateDePaie:          return f.FP_Salaire_.DateDePaie;
    case DateDeCloture:       return f.FP_Salaire_.DateDeCloture;
    case NaissanceEnfant9:    return annexe<F_ENF>(demande, 9).EF_DateNaissance;
    case NaissanceEnfant10:   return annexe<F_ENF>(demande, 10).EF_DateNaissance;
    case VisiteMedicale:      return sub == 1 ? f.FP_Medecine_.DateVisite : Day();
    case EntreeEtablissement: return f.FP_Etab_.DateDEntree;
    case SortieEtablissement: return f.FP_Etab_.DateDeSortie;
    case EntreePoste:         return f.FP_Affectation_.DateEntree;
    case SortiePoste:         return f.FP_Affectation_.DateSortie;
    case DebutContrat:        return f.FP_Contrat_.DateDebutt;
    case FinContrat:          return endOfContract(demande);
    case FinEssai:            return f.FP_Contrat_.FinPeriodeEssai;
    case DateAnciennete:      return f.FP_Societe_.DateAnciennete;
    default:                  return std::nullopt;
    }
}

std::optional<QString> textOf(const DemandePredefinie& demande)
{
    const F_RENSSAL& f = demande.fiche;
    if (const auto rank = demande.rankIn(FirstTypeArret, 3))
        return f.FP_Arret[*rank].Type.text();

    switch (demande.code) {
    case Niveau:        return f.FP_Affectation_.Niveau.text();
    case Indice:        return f.FP_Affectation_.Indice.text();
    case Coefficient:   return f.FP_Affectation_.Coefficient.text();
    case Categorie:     return f.FP_Affectation_.Categorie.text();
    case Departement:   return f.FP_Affectation_.Departement.text();
    case Service:       return f.FP_Affectation_.Service.text();
    case Unite:         return f.FP_Affectation_.Unite.text();
    case Etablissement: return f.FP_Etab_.Code.text();
    case Convention:    return f.FP_Affectation2_Convention.Convention.text();
    case NatureContrat: return f.FP_Contrat_.Nature.text();
    case TypeEntree:    return f.FP_Etab_.TypeDEntree.text();
    case MotifDepart:   return f.FP_Societe_.MotifDepart.text();
    default:            return std::nullopt;
    }
}

std::optional<double> numberOf(const DemandePredefinie& demande)
{
    const F_RENSSAL& f = demande.fiche;
    const auto& conges = f.FP_Conges_;
    if (const auto rank = demande.rankIn(FirstBrutEmployeur, OtherEmployers))
        return otherEmployer(demande, *rank).MU_MontantBrut;
    if (const auto rank = demande.rankIn(FirstBilanArret, 3))
        return socialReportCode(demande, TypeTable::MotifAbsence, f.FP_Arret[*rank].Type);

    switch (demande.code) {
    case Anciennete:
        return seniority(nth<float>(demande.sub,
                                    {conges.AncienneteSociete, f.FP_InfosDADSU_.AncienneteProf}));
    case EtatDePaie:
        return f.FP_Salaire_.EtaPaie +
               (f.FP_EtatPaieComplementaire == EtatComplementaire::EnCours ? ComplementaryPayslip
                                                                           : 0);
    case BilanMotifDepart:
        return socialReportCode(demande, TypeTable::MotifDepart, f.FP_Societe_.MotifDepart);
    case BilanNatureContrat:
        return socialReportCode(demande, TypeTable::NatureContrat, f.FP_Contrat_.Nature);
    case BilanTypeEntree:
        return socialReportCode(demande, TypeTable::TypeEntree, f.FP_Etab_.TypeDEntree);
    case BilanNationalite:         return isLocalNationality(demande);
    case AncienneteEtablissement:  return seniority(conges.AncienneteEtab);
    case AnciennetePoste:          return seniority(conges.AnciennetePoste);
    case BrutCongesPrecedent:      return conges.CumulsBrutPrecedent;
    case CongesRestants:           return conges.ResteAPrendre;
    case CongesAcquis:             return conges.AcquisEnCours;
    case CongesAcquisPrecedents:   return conges.AcquisPrecedent;
    case CongesSupplementaires:    return conges.DroitSupp;
    case Samedis:                  return conges.NbSamedis;
    case MoisClotureConges:        return demande.contexte.donnees->moisClotureConges(f);
    case Age:                      return demande.shown(age(demande));
    case Civilite:                 return f.FP_Identite_.Civilite + 1;
    case Sexe:                     return f.FP_Identite_.Civilite != 0;
    case Nationalite:              return demande.sub == 0 ? f.FP_.Nation.get() : 0;
    case SituationFamiliale:       return f.FP_Famille_.Situation + 1;
    case NombreEnfants:            return f.FP_Famille_.NbEnfants;
    case EnfantsACharge:           return dependentChildren(demande);
    case EnfantACharge:            return annexe<F_ENF>(demande, demande.sub).EF_ACharge;
    case TypeDeSalaire:            return f.FP_Salaire_.Type + 1;
    case BulletinModele:           return f.FP_Salaire_.BulletinModele;
    case SalaireAnnuel:            return f.FP_Salaire_.BaseAnnuel;
    case NombreDeMois:             return f.FP_Salaire_.NbMois;
    case SalaireMinimum:           return f.FP_Affectation_.SalaireMinima;
    case TauxAbattement:           return f.FP_Fiscales_.DeductionSupp_.Taux;
    case CategorieProfessionnelle: return f.FP_DAS_.CategProfessionnelle;
    case ModaliteActivite:         return f.FP_DAS_.Cipdz + 1;
    case LieuDifferent:            return f.FP_Etab_.LieuDifferent != 0;
    case TravailleurHandicape:     return f.FP_Handicape_.Travailleur != 0;
    case TauxInvalidite:           return f.FP_Handicape_.TauxInvalidite;
    case ZoneLibre:                return freeZone(demande);
    case Divers:                   return miscellaneous(demande);
    default:                       return std::nullopt;
    }
}
// clang-format on

} // namespace

int typeDeContrat(const DemandePredefinie& demande)
{
    const F_TAB* entree = demande.contexte.donnees->entreeDeTable(TypeTable::NatureContrat,
                                                                  demande.fiche.FP_Contrat_.Nature);
    return entree ? entree->TA_NatureDeContrat : 0;
}

std::optional<double> valeurDuSalarie(const DemandePredefinie& demande)
{
    if (const std::optional<DayNumber> day = dateOf(demande))
        return demande.date(*day);
    if (const std::optional<QString> text = textOf(demande))
        return demande.text(*text);
    return numberOf(demande);
}

} // namespace ravo
