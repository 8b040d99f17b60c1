// The payroll parameters of a company: the pay period, decimals, code masks, counters, options.
#pragma once

#include "core/datamodel/company/parameter_record.h"
#include "core/datamodel/records/F_PAI.h"
#include "core/runtime/dates.h"
#include "core/runtime/value_ref.h"

#include <algorithm>
#include <optional>

namespace ravo {

class FileOwner;

// A range of days, both ends included.
struct Periode {
    DayNumber debut = 0;
    DayNumber fin = 0;
    bool operator==(const Periode&) const = default;
};

// The days of a range in turn, none when it ends before it begins. DernierJour may be among them,
// which no loop over addDays() would get past. Written out, because nearly every file of payroll
// would compile the standard views.
class JoursDePeriode {
public:
    struct Iterator {
        using value_type = DayNumber;
        using difference_type = int;

        int rank;

        DayNumber operator*() const { return dayOfRank(rank); }
        Iterator& operator++()
        {
            ++rank;
            return *this;
        }
        Iterator operator++(int) { return {rank++}; }
        bool operator==(const Iterator&) const = default;
    };

    explicit JoursDePeriode(const Periode& periode)
        : first_(dayRank(periode.debut)), end_(std::max(first_, dayRank(periode.fin) + 1))
    {
    }
    Iterator begin() const { return {first_}; }
    Iterator end() const { return {end_}; }

private:
    int first_;
    int end_;
};

inline JoursDePeriode joursDe(const Periode& periode)
{
    return JoursDePeriode(periode);
}

// Whole months from the first day of `premierMois`, which may lie outside 1 to 12.
Periode periodOfMonths(int premierMois, int annee, int months);

enum class PositionPeriode { HorsAnnee = 0, Mois = 1, Trimestre = 2, Annee = 3 };

// The ten code masks. Each is also the number of its input-mask slot.
namespace NumeroMasque {
constexpr int Departement = 1;
constexpr int Service = 2;
constexpr int Unite = 3;
constexpr int Categorie = 4;
constexpr int Etablissement = 5;
constexpr int CompteGeneral = 6;
constexpr int CompteAuxiliaire = 7;
constexpr int CompteAnalytique = 8;
constexpr int Matricule = 10;
} // namespace NumeroMasque

// The PP_EtatSociete of a company that must be filled from a template before it is used.
constexpr int etatSocieteARefaire = 3;

// As the month in which leave closes: "see the level above" (establishment, then company).
constexpr int moisClotureNonDefini = 13;

enum class ModeDefauts { Creation = 0, ComptesConserves = 1, ComptesRepris = 2, Complement = 3 };

void FixeStructureMasque(TMasqueCode& masque, int longueur, const QString& forme, int justification,
                         char numerique = ' ', char alphabetique = ' ', char alphanumerique = ' ');

class Class_PAI : public ParameterRecord<F_PAI> {
public:
    // `base` must outlive the object; null is the open company.
    explicit Class_PAI(const TDescripteurBase* base = nullptr);

    // The last pre-hiring declaration (PP_DerDUE_*) is not held: it is written through the file.
    void CopieVersEnregistrement(F_PAI& record) const override;
    // Copies everything but PP_WorkflowConges.
    void Assigne(const Class_PAI& other);

    // A new company: a blank record first, then its defaults. `precedent` lends its account mask.
    [[nodiscard]] bool MarqueInfosGenerales();
    [[nodiscard]] bool ValeursParDefaut(ModeDefauts mode, const F_PAI* precedent = nullptr);

    // These read the file. No two workstations draw the same number; nothing when it could not be
    // saved.
    int DonneDerNoPiece();
    std::optional<int> DonneNumeroPieceSuivant();
    std::optional<int> DonneNumeroLienSuivant();
    // The length of mask 1 to 10.
    int DonneMasque(int numero);

    void DefinitMasqueSaisie(int numero, int slot) const;

    // The first and last days of the current pay month, and of the payroll year `decalage` years
    // from the current one.
    Periode DonneMoisDePaie() const;
    Periode DonneDatesPeriode(int decalage = 0) const;
    // The first day of the quarter that holds `mois`, in a year that starts in `premierMois`.
    DayNumber DonneDateDebutTrimestre(int premierMois, int mois) const;
    PositionPeriode DonnePositionPeriode(DayNumber date, int premierMois) const;

    // The month in which the year of a payroll item or constant starts; 0 when it never starts
    // again. `mode` is RU_Cloture, or the low byte of CT_Operande3.
    int DonneMoisDeReference(int mode, int moisClotureConges) const;
    // The same for the owner's current item, or constant, and its current employee.
    int DonneMoisDeReference(FileOwner& owner, bool rubrique) const;
    // The month in which the leave of the owner's current employee closes: his own, else his
    // establishment's, else the company's.
    int DonneMoisClotureConges(FileOwner& owner) const;

    // The field that screens and reports know by this number. An unknown number has no answer and
    // goes to the caller's fallback; a known one may still bind nothing.
    std::optional<ValueRef> ChampParNumero(int numero);

    // Languages count from 1.
    QString DonneLangue(int index) const { return record_.PP_Tab_Langue.at(index - 1); }
    void FixeLangue(int index, const QString& nom) { record_.PP_Tab_Langue.at(index - 1) = nom; }
    void FixeModeSaisieVarPaie(Byte mode) { record_.PP_VarPaie_.Mode = mode; }
    // True unless the program was started with "/CHGTINACTIF", whatever is stored.
    static bool DonneChangementSituationActif();
    void FixeChangementSituationActif(bool actif) { record_.PP_ChangementSituationActif = actif; }
    int ValeurDerNoPiece() const { return record_.PP_DerNoPiece; }
    void FixeDerNoPiece(int numero) { record_.PP_DerNoPiece = numero; }
    int ValeurDerNoLien() const { return record_.PP_DerNoLien; }
    void FixeDerNoLien(int numero) { record_.PP_DerNoLien = numero; }

    // clang-format off
    RAVO_PARAMETER(Masques, PP_.Masque)
    RAVO_PARAMETER(FlagInfosGenerales, ZR_PP_FlagInfosGenerales)
    RAVO_PARAMETER(NbDecimalesConstante, PP_NbDecimales_Constante)
    RAVO_PARAMETER(NbDecimalesNombre, PP_NbDecimales_Nombre)
    RAVO_PARAMETER(NbDecimalesBase, PP_NbDecimales_Base)
    RAVO_PARAMETER(NbDecimalesTaux, PP_NbDecimales_Taux)
    RAVO_PARAMETER(NbDecimalesMontant, PP_NbDecimales_Montant)
    RAVO_PARAMETER(DebutAnnee, PP_DebutAnnee)
    RAVO_PARAMETER(FinAnnee, PP_FinAnnee)
    RAVO_PARAMETER(MoisEnCours, PP_MoisEnCours)
    RAVO_PARAMETER(MoisClotureConges, PP_MoisClotureConges)
    RAVO_PARAMETER(AnneeEnCours, PP_AnneeEnCours)
    RAVO_PARAMETER(MemoConstante, PP_MemoConstante_)
    RAVO_PARAMETER(MemoRubrique, PP_MemoRubrique_)
    RAVO_PARAMETER(Regularisation, PP_Regularisation)
    RAVO_PARAMETER(PlafondAbat, PP_Plafond_Abat)
    RAVO_PARAMETER(RapportTB, PP_RapportTB)
    RAVO_PARAMETER(RapportTC, PP_RapportTC)
    RAVO_PARAMETER(SupressionSal, PP_SupressionSal)
    RAVO_PARAMETER(ImpEntete, PP_Imp_Entete)
    RAVO_PARAMETER(MoisOuvert, PP_Mois_Ouvert)
    RAVO_PARAMETER(Recalcule, PP_Recalcule)
    RAVO_PARAMETER(ModePaiement, PP_ModePAiement)
    RAVO_PARAMETER(AncDefHeuresSup, PP_AncDefHeuresSup)
    RAVO_PARAMETER(AncDefTotalHTrav, PP_AncDefTotalHTrav_)
    RAVO_PARAMETER(AncDefAbscence, PP_AncDefAbscence_)
    RAVO_PARAMETER(MaxiBNSMod, PP_MaxiBNSMod)
    RAVO_PARAMETER(MaxiCOTMod, PP_MaxiCOTMod)
    RAVO_PARAMETER(MaxiBNSSal, PP_MaxiBNSSal)
    RAVO_PARAMETER(MaxiCOTSal, PP_MaxiCOTSal)
    RAVO_PARAMETER(MaxiCumul, PP_MaxiCumul)
    RAVO_PARAMETER(TabAcomptes, PP_Tab_Acomptes)
    RAVO_PARAMETER(TabLangue, PP_Tab_Langue)
    RAVO_PARAMETER(CollectifSalarie, PP_CollectifSalarie)
    RAVO_PARAMETER(ReportConges, PP_ReportConges)
    RAVO_PARAMETER(GestionDuplicatas, PP_GestionDuplicatas)
    RAVO_PARAMETER(HistoriquesAuto, PP_HistoriquesAuto)
    RAVO_PARAMETER(HistoriquesNon, PP_HistoriquesNon)
    RAVO_PARAMETER(GestionAnciennete, PP_Gestion_Anciennete)
    RAVO_PARAMETER(GestionRapportTBTC, PP_Gestion_RapportTBTC)
    RAVO_PARAMETER(TypeBulletin, PP_TypeBulletin)
    RAVO_PARAMETER(GeneralAttente, PP_GeneralAttente)
    RAVO_PARAMETER(AnalytiqueAttente, PP_AnalytiqueAttente)
    RAVO_PARAMETER(CompteurCloture, PP_CompteurCloture)
    RAVO_PARAMETER(FillerCumulsLibres, ZR_PP_FillerCumulsLibres)
    RAVO_PARAMETER(MaxiCumul2, PP_MaxiCumul2)
    RAVO_PARAMETER(EtatSociete, PP_EtatSociete)
    RAVO_PARAMETER(PNMPour6, PP_PNMPour6)
    RAVO_PARAMETER(Beneficiaire, PP_Beneficiaire)
    RAVO_PARAMETER(OptionsActives, PP_OptionsActives)
    RAVO_PARAMETER(FormatAAAAMMJJ, PP_FormatAAAAMMJJ)
    RAVO_PARAMETER(DerNoOrdreAssedic, PP_DerNoOrdreAssedic)
    RAVO_PARAMETER(DossierBTP, PP_DossierBTP)
    RAVO_PARAMETER(DossierLight, PP_DossierLumane)
    RAVO_PARAMETER(DossierExport, PP_DossierExport)
    RAVO_PARAMETER(PartCstAAjouter, PP_Part_CstAAjouter)
    RAVO_PARAMETER(PartCstASoustraire, PP_Part_CstASoustraire)
    RAVO_PARAMETER(CalculEnvers, PP_CalculEnvers_)
    RAVO_PARAMETER(GHRModeCalculCompteurs, PP_GHR_ModeCalcul_Compteurs)
    RAVO_PARAMETER(BULTitreZonesLibre, PP_BUL_Titre_ZonesLibre)
    RAVO_PARAMETER(BULAncCstZonesLibres, PP_BUL_AncCst_ZonesLibres)
    RAVO_PARAMETER(BULPeriodeZonesLibres, PP_BUL_Periode_ZonesLibres)
    RAVO_PARAMETER(EAASSEDICPrimesIndem, PP_EA_ASSEDIC_PrimesIndem)
    RAVO_PARAMETER(EAASSEDICAncNbHeuresTrav, PP_EA_ASSEDIC_AncNbHeuresTrav)
    RAVO_PARAMETER(EAASSEDICAncNbJours, PP_EA_ASSEDIC_AncNbJours)
    RAVO_PARAMETER(EAMALADIEAncNbHReelles, PP_EA_MALADIE_AncNbHReelles)
    RAVO_PARAMETER(EAMALADIEAncNbHComplet, PP_EA_MALADIE_AncNbHComplet)
    RAVO_PARAMETER(EASOLDESommesPercues, PP_EA_SOLDE_SommesPercues)
    RAVO_PARAMETER(PNMPourAvantage, PP_PNMPourAvantage)
    RAVO_PARAMETER(LgRacineCollectif, PP_LgRacineCollectif)
    RAVO_PARAMETER(VarPaie, PP_VarPaie_)
    RAVO_PARAMETER(DerNoPret, PP_DerNoPret)
    RAVO_PARAMETER(Groupes, PP_Groupes)
    RAVO_PARAMETER(NumAutoSal, PP_NumAutoSal)
    RAVO_PARAMETER(GroupeAbsConges, PP_GroupeAbsConges)
    RAVO_PARAMETER(SaisieAbsDansBulletin, PP_SaisieAbsDansBulletin)
    RAVO_PARAMETER(ModeCalculEditionBulletin, PP_ModeCalculEditionBulletin)
    RAVO_PARAMETER(NatureDeRegularisationIJSS, PP_NatureDeRegularisationIJSS)
    RAVO_PARAMETER(Filler2, ZR_PP2_Filler)
    RAVO_PARAMETER(MonnaieTenuePaie, PP_MonnaieTenuePaie)
    RAVO_PARAMETER(MonnaieEquivalence, PP_MonnaieEquivalence)
    RAVO_PARAMETER(TauxdeConversion, PP_TauxdeConversion)
    RAVO_PARAMETER(MonnaieDeCotation, PP_MonnaieDeCotation)
    RAVO_PARAMETER(DefautBulletinPersonnalise, PP_DefautBulletinPersonnalise)
    RAVO_PARAMETER(CentiemeMonnaie, PP_CentiemeMonnaie)
    RAVO_PARAMETER(CentiemeDEquivalence, PP_CentiemeDEquivalence)
    RAVO_PARAMETER(InfosBasculeEuro, PP_InfosBasculeEuro)
    RAVO_PARAMETER(ComptabilisationBulletin, PP_ComptabilisationBulletin)
    RAVO_PARAMETER(CstBrutEpargne, PP_CstBrutEpargne)
    RAVO_PARAMETER(CstAncienneteEpargne, PP_CstAncienneteEpargne)
    RAVO_PARAMETER(RubriqueCmdTitreResto, PP_RubriqueCmdTitreResto)
    RAVO_PARAMETER(TypeDeCloture, PP_TypeDeCloture)
    RAVO_PARAMETER(DefTotalHTrav, PP_DefTotalHTrav_)
    RAVO_PARAMETER(DefAbsence, PP_DefAbsence_)
    RAVO_PARAMETER(DefHeuresSup, PP_DefHeuresSup)
    RAVO_PARAMETER(EAASSEDICNbHeuresTrav, PP_EA_ASSEDIC_NbHeuresTrav)
    RAVO_PARAMETER(EAASSEDICNbJours, PP_EA_ASSEDIC_NbJours)
    RAVO_PARAMETER(EAMALADIENbHReelles, PP_EA_MALADIE_NbHReelles)
    RAVO_PARAMETER(EAMALADIENbHComplet, PP_EA_MALADIE_NbHComplet)
    RAVO_PARAMETER(BULCstZonesLibres, PP_BUL_Cst_ZonesLibres)
    RAVO_PARAMETER(DefHeuresRemunerees, PP_DefHeuresRemunerees_)
    // clang-format on

private:
    std::optional<int> drawNumber(UInt16 F_PAI::*counter);
    Periode yearFrom(int premierMois, int decalage) const;
    bool createDefaultAccount() const;

    Day today_;
    Int16 workValue_; // field 240: for the screens, never stored
};

} // namespace ravo
