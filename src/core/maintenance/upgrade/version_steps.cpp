#include "core/maintenance/upgrade/version_steps.h"

#include "core/datamodel/events/event_creation.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/records/F_ACUMULERGHR.h"
#include "core/datamodel/records/F_ALRTDETAIL.h"
#include "core/datamodel/records/F_BEN.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_CEMET.h"
#include "core/datamodel/records/F_CPA.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_DAS.h"
#include "core/datamodel/records/F_DUCS1.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_ETC.h"
#include "core/datamodel/records/F_GHR.h"
#include "core/datamodel/records/F_GHRCAL.h"
#include "core/datamodel/records/F_GHRTAB.h"
#include "core/datamodel/records/F_GROUPE.h"
#include "core/datamodel/records/F_HST_DADSU.h"
#include "core/datamodel/records/F_HST_PREVOYANCE.h"
#include "core/datamodel/records/F_KES.h"
#include "core/datamodel/records/F_ORG.h"
#include "core/datamodel/records/F_PAI.h"
#include "core/datamodel/records/F_PARFOR_GHR_PGEN.h"
#include "core/datamodel/records/F_PARFOR_GHR_PHS.h"
#include "core/datamodel/records/F_PARFOR_GHR_PRC.h"
#include "core/datamodel/records/F_PARFOR_PG.h"
#include "core/datamodel/records/F_PARTICIPANT.h"
#include "core/datamodel/records/F_PREVOYANCE.h"
#include "core/datamodel/records/F_PSC.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/records/F_SALIV_A.h"
#include "core/datamodel/records/F_SALIV_E.h"
#include "core/datamodel/records/F_SEL.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/records/F_VALEURSGHRSAL.h"
#include "core/datamodel/records/F_VAN.h"
#include "core/datamodel/sheets/default_sheets.h"
#include "core/datamodel/tables/pay_items.h"
#include "core/maintenance/upgrade/operations.h"
#include "core/maintenance/upgrade/steps.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/parameters/declared_amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/texts.h"

namespace ravo::upgrade {
namespace {

constexpr int cumulsParDefaut = 650;
constexpr int optionTemps = 0x400;
constexpr int libelleHeuresSupplementaires = 640;

// Not BitSet::set(), of which GCC 12 folds two sizes together: it warns of the bounds of the
// smaller.
template <std::size_t N>
BitSet<N> with(BitSet<N> set, int member)
{
    Byte& byte = set.bytes[member / 8];
    byte = Byte(byte | 1 << member % 8);
    return set;
}

bool maxiCumul()
{
    return each<F_PAI>([](F_PAI& paie) {
        paie.PP_MaxiCumul = std::max<std::int16_t>(paie.PP_MaxiCumul, cumulsParDefaut);
    });
}

void constantesEpargne(F_PAI& paie)
{
    paie.PP_CstBrutEpargne = Operand::ofCode(u"BRUT_EPARG");
    paie.PP_CstAncienneteEpargne = Operand::ofCode(u"ANCIEN_EPA");
}

bool estVide(const Operand& valeur)
{
    return valeur.isCode() ? valeur.code().isBlank() : valeur.value() == 0;
}

bool debutsCalendriers()
{
    constexpr DayNumber ancienDebut = -32767;
    return each<F_GHRCAL>([](F_GHRCAL& calendrier) {
        if (calendrier.CL_TypeCalendrier <= 1 && calendrier.CL_PeriodeDebut == ancienDebut)
            calendrier.CL_PeriodeDebut = 0;
    });
}

bool constante83()
{
    return each<F_CST>([](F_CST& constante) {
        if (constante.CT_TypeCst == ConstanteCumul && constante.CT_Operande1 == 83)
            constante.CT_Operande2 &= ~16;
    });
}

bool creationVariables()
{
    const QString erreur = TCreationDesVariables([](const QStringList& codes) {
        journalMiseAJour().note("Montants dont la définition est gardée : " + codes.join(", ") +
                                ". « Définir les montants » leur donne celle du programme.");
        return false;
    });
    return erreur.isEmpty() || journalMiseAJour().echoue(erreur);
}

// In order; a version may have several.
const Etape etapes[] = {
    {171, constantesDeCumulEtDeRubrique},
    {172,
     [] {
         return each<F_KES>([](F_KES& caisse) { caisse.KE_DUCS_.P_.DecalagePaiement = 0; }) &&
                each<F_ETC>([](F_ETC& caisse) { caisse.EC_PDUCS_.DecalagePaiement = 0; }) &&
                each<F_DUCS1>([](F_DUCS1& ducs) {
                    ducs.D1_DecalagePaiement = 0;
                    ducs.D1_AnneeEditee = ducs.D1_Annee;
                    ducs.D1_TrimestreEdite = ducs.D1_Trimestre;
                    ducs.D1_MoisEdite = ducs.D1_Mois;
                });
     }},
    {174, maxiCumul},
    {174,
     [] {
         return (premier<F_PAI>().PP_OptionsActives & optionTemps) ||
                each<F_RENSSAL>([](F_RENSSAL& fiche) {
                    fiche.FP_GHR_DateDerEnregRC = fiche.FP_GHR_DateDerEnregHS = 0;
                    fiche.FP_GHR_DernierContingentHS = 0;
                });
     }},
    {174, [] { return VER_X_ParametresGHRParDefaut(true); }},
    {175, VER_X_DeplaceCumulControle31},
    {178,
     [] {
         return each<F_VAN>([](F_VAN& ventilation) {
             if (ventilation.VA_CptAnalytique.isEmpty())
                 moveValue(ventilation.VA_CptAnalytique, ventilation.zone_reservee);
         });
     }},
    {178,
     [] {
         // Most took it while they were copied.
         return each<F_CPA>([](F_CPA& compte) {
             if (compte.CA_Compte.isEmpty() || compte.CA_Compte == compte.ZR_CA_Zonereservee)
                 moveValue(compte.CA_Compte, compte.ZR_CA_Zonereservee);
         });
     }},
    {178, [] { return CreePlanAnalytiqueParDefaut(false) && CreeAxesParDefaut(); }},
    {178, VER_X_DrapeauxAffectations},
    {178, [] { return VER_X_ParametresGHRParDefaut(false); }},
    {178,
     [] {
         return each<F_PARFOR_GHR_PHS>([](F_PARFOR_GHR_PHS& fiche) {
                    fiche.GH_.GHR_ParametresHS_.IntituleHS =
                        LibelleCodeC(libelleHeuresSupplementaires);
                }) &&
                each<F_GHRTAB>([](F_GHRTAB& code) {
                    if (code.GT_TypeAffectation == TableTemps::Plannings)
                        code.GT_ParametreHS = 0;
                });
     }},
    {178, VER_X_ArrondisEtBasesNatures},
    {178,
     [] {
         return each<F_SEL>([](F_SEL& selection) {
             selection.SE_Axes = {};
             selection.SE_Axes.set(0, selection.SE_TypeSelect == 0);
         });
     }},
    {178, VER_X_DevisesSaliv},
    {179, groupesDesParametres},
    {180, VER_X_CopieCumul81Vers121},
    {181,
     [] {
         return each<F_PSC>([](F_PSC& societe) {
                    moveValue(societe.PS_NomResponsable, societe.PS_Responsable);
                }) &&
                each<F_TAB>([](F_TAB& code) {
                    if (code.NoEnreg <= depart().dernierCode)
                        code.TA_CodeEmploiInsee.clear();
                });
     }},
    {181, VER_X_OptionsConstantesNatures},
    {181,
     [] {
         constexpr int selonLaSociete = 24;
         return each<F_BMOD>([](F_BMOD& modele) {
             modele.BM_ChoixTypeBulletin = selonLaSociete;
             modele.BM_CodeBulletinPerso.clear();
         });
     }},
    {182, VER_X_ParametresGCCParDefaut},
    {182, VER_X_PostesEtInfosDADSU},
    {182, VER_X_DatesDebutHistoriques},
    {182,
     [] {
         return each<F_ETA>([](F_ETA& etablissement) {
             etablissement.ET_TaxeSurSalaire = !etablissement.ET_TaxeSurSalaire;
         });
     }},
    {182, [] { return each<F_DAS>([](F_DAS& das) { das.DS_RevenusDActivite = 0; }); }},
    {182, VER_X_DernierNumeroOrdreAssedic},
    {182,
     [] {
         return (premier<F_PAI>().PP_OptionsActives & optionTemps) ||
                each<F_PARFOR_GHR_PRC>(
                    [](F_PARFOR_GHR_PRC& fiche) { fiche.GR_.RC_.Seuil_HeuresHS = {}; });
     }},
    {183, VER_X_CumulsNetsP_NET},
    {184,
     [] {
         return each<F_GHRCAL>([](F_GHRCAL& calendrier) {
             if (calendrier.CL_TypeCalendrier == 2 || calendrier.CL_TypeCalendrier == 3)
                 calendrier.CL_TypeJour = Byte(DonneNumeroSemaine(calendrier.CL_PeriodeDebut));
         });
     }},
    {185, natures185},
    {185, VER_X_TypeBulletinParametres},
    {185,
     [] {
         return each<F_PARFOR_GHR_PGEN>([](F_PARFOR_GHR_PGEN& fiche) {
             fiche.PG_.GHR_ParametresGeneraux.ImpactDirectSurBulletin = 1;
         });
     }},
    {186, VER_X_MaxiRubriquesBulletins},
    {186, VER_X_ValeursEvenements},
    {187, debutsCalendriers},
    {188, VER_X_CumulsNetsP_NET},
    {188,
     [] {
         constexpr int effectif = 2;
         return each<F_PARTICIPANT>([](F_PARTICIPANT& participant) {
             participant.PA_EffectifCategorie =
                 participant.PA_TypeFiche == effectif ? participant.PA_DateObtention.get() : 0;
         });
     }},
    {188,
     [] {
         return each<F_GHRCAL>([](F_GHRCAL& calendrier) {
             // Where kept weeks tell their planning now, each had these two.
             using Critere = decltype(calendrier.CL_Critere_);
             constexpr std::size_t start = offsetof(Critere, FinDuPlanning);
             constexpr std::size_t heures = sizeof calendrier.CL_NbHeures;
             static_assert(sizeof(Critere) == start + 1 + heures);
             Byte* ancien = reinterpret_cast<Byte*>(&calendrier.CL_Critere_) + start;
             calendrier.CL_SaisieUtilisateur = *ancien;
             std::memcpy(&calendrier.CL_NbHeures, ancien + 1, heures);
             std::fill_n(ancien, 1 + heures, Byte(0));
         });
     }},
    {190,
     [] {
         return each<F_PAI>([](F_PAI& paie) { paie.PP_DossierBTP = paie.PP_DossierLumane = 0; }) &&
                each<F_RENSSAL>([](F_RENSSAL& fiche) {
                    fiche.PCC_Poste.clear();
                    fiche.FP_InfosBTP_.Etablissement = fiche.FP_Etab_.Code;
                    fiche.FP_InfosBTP_.DateEmbauche = fiche.FP_Societe_.DateDEmbauche;
                });
     }},
    {191, [] { return maxiCumul() && each<F_PAI>(constantesEpargne); }},
    {191, VER_X_HeuresEffectivesDAS},
    {191, VER_X_IdentifiantsEpargne},
    {192,
     [] {
         return each<F_RENSSAL>([](F_RENSSAL& fiche) {
             fiche.FP_InfosDADSU_.Filler6 = 0;
             fiche.FP_InfosDADSUBTP_.StatutCot = 3;
             fiche.FP_InfosDADSUBTP_.CodeUniteTrav = 2;
             fiche.FP_InfosBTP_.Etablissement = fiche.FP_Etab_.Code;
         });
     }},
    {193, VER_X_EtablissementDeposant},
    {193, VER_X_EtablissementDeclarantDUCS},
    {193, VER_X_MontantsEDITables},
    {193,
     [] {
         return maxiCumul() && each<F_PAI>([](F_PAI& paie) {
                    paie.PP_TypeDeCloture = 0;
                    if (estVide(paie.PP_CstBrutEpargne) && estVide(paie.PP_CstAncienneteEpargne))
                        constantesEpargne(paie);
                });
     }},
    {194,
     [] {
         return each<F_PARFOR_GHR_PHS>([](F_PARFOR_GHR_PHS& fiche) {
                    auto& heures = fiche.GH_.GHR_ParametresHS_;
                    heures.NbSemaines = heures.PeriodiciteDeCalcul == 1;
                }) &&
                each<F_PARFOR_GHR_PRC>([](F_PARFOR_GHR_PRC& fiche) {
                    auto& repos = fiche.GR_.RC_;
                    repos.NbSemaines = repos.PeriodiciteCalcul == 1;
                }) &&
                each<F_PARFOR_PG>([](F_PARFOR_PG& fiche) { fiche.PF_.FORM_.StatutAbsence = 1; });
     }},
    {194, VER_X_DIFSalaries},
    {194, VER_X_CompetencesSalaries},
    {194, VER_X_PaysEtablissements},
    {195, VER_X_IdentifiantsValeursEvenements},
    {195, VER_X_InfosSalivA},
    {195, VER_X_SouhaitsEtEffectifs},
    {195, VER_X_EmetteursDAS},
    {195,
     [] {
         return each<F_RUB>([](F_RUB& rubrique) {
             if (rubrique.RU_das_avnat == 3)
                 rubrique.RU_das_avnat = 4;
             if (rubrique.RU_das_cas == 7) {
                 rubrique.RU_DASEnPlus &= 0x3F;
                 rubrique.RU_DASEnMoins &= 0x3F;
                 rubrique.RU_das_cas = 1;
             }
             rubrique.RU_AjouterDADSU.set(0, false);
             rubrique.RU_SoustraireDADSU.set(0, false);
         });
     }},
    {195, VER_X_ContratsPrevoyance},
    {195, VER_X_AutresInfosDADSU},
    {195, VER_X_MotifsChangement},
    {195, VER_X_CodesPrevoyance},
    {196, debutsCalendriers},
    {196,
     [] {
         return each<F_SALIV_E>([](F_SALIV_E& embauche) {
             if (embauche.EM_.DUE_Date != 0)
                 embauche.EM_DateAttestation = embauche.EM_.DUE_Date;
         });
     }},
    {197,
     [] {
         constexpr int categorie = 3;
         return each<F_ORG>([](F_ORG& organisation) {
             if (organisation.OR_Type != categorie)
                 return;
             organisation.OR_StatutCategoriel = 3;
             organisation.OR_StatutProf.clear();
             organisation.OR_Nature = 3;
             organisation.OR_DUCS = 2;
             organisation.OR_FormationProfessionnelle = organisation.OR_BTP = 0;
             organisation.OR_BTP_RCP = 0;
         });
     }},
    {197, VER_X_NaturesAbsenceFormation},
    {197, VER_X_NaturesCoutsStages},
    {197, VER_X_NaturesCoutsFormations},
    {197, VER_XKQ_CoutsParticipants},
    {197, VER_XKQ_HistoriqueSouhaits},
    {197,
     [] {
         return each<F_CEMET>([](F_CEMET& contact) {
                    contact.CEM_Civilite = 0;
                    moveValue(contact.CEM_Emetteur, contact.ZR_CEM_Filler2);
                }) &&
                each<F_ETA>([](F_ETA& etablissement) {
                    etablissement.ET_DADSUEtaADeclarer = 1;
                    if (etablissement.ET_CodeSection == "00")
                        etablissement.ET_CodeSection = "01";
                });
     }},
    {197, VER_XKQ_CodesRubriques197},
    {197,
     [] {
         return each<F_PREVOYANCE>(
                    [](F_PREVOYANCE& contrat) { contrat.CP_AdherentALaDADSU = 1; }) &&
                each<F_HST_PREVOYANCE>(
                    [](F_HST_PREVOYANCE& historique) { historique.ACP_AdherentALaDADSU = 1; });
     }},
    {197, VER_XKQ_PrevoyanceSalarieDADSU},
    {197, VER_XKQ_NomsEtSituationDADSU},
    {197,
     [] { return each<F_BEN>([](F_BEN& tiers) { moveValue(tiers.BN_Nom, tiers.BN_FillerNom); }); }},
    {198, VER_XKQ_NettoieChangements},
    {198, VER_XKQ_NaturesCoutsFormation},
    {199,
     [] {
         return each<F_RUB>([](F_RUB& rubrique) {
                    rubrique.RU_Divers_EnPlus.set(7, false);
                    rubrique.RU_Divers_EnMoins.set(7, false);
                }) &&
                each<F_SALIV_A>(
                    [](F_SALIV_A& attestation) { attestation.FA_.Indem_RuptureCNE = 0; });
     }},
    {199, VER_XKQ_ConstantesRubrique},
    {199, VER_XKQ_ConditionsTravail},
    {200,
     [] {
         return each<F_RUB>(
             [](F_RUB& rubrique) { rubrique.RU_NoDOrdre = CalculeNumeroOrdreRubrique(rubrique); });
     }},
    {200, VER_XKQ_CodesDUCS},
    {200, VER_XKQ_CodesCSC},
    {200, VER_XKQ_EnsemblesDAS},
    {200, VER_XKQ_EnsemblesParametresPaie},
    {200,
     [] {
         return each<F_GHR>([](F_GHR& nature) {
                    nature.NE_CstesAnalytiquesBis = nature.NE_CstesAnalytiquesUtilis = {};
                    NormaliseTypeNombreNature(nature);
                }) &&
                each<F_ACUMULERGHR>([](F_ACUMULERGHR& cible) {
                    if (cible.ACG_AncConstante != 0)
                        cible.ACG_Constante = cible.ACG_AncConstante;
                }) &&
                each<F_VALEURSGHRSAL>([](F_VALEURSGHRSAL& valeur) {
                    if (valeur.VG_AncConstante != 0)
                        valeur.VG_Constante = valeur.VG_AncConstante;
                });
     }},
    {200, VER_XKQ_GroupesConstantes},
    {200, VER_XKQ_GroupesQuestions},
    {200, VER_XKQ_ConstantesCumul},
    {200,
     [] {
         return each<F_SALIV_E>([](F_SALIV_E& embauche) {
             embauche.EM_.DUE_CatNationalite = embauche.EM_.ZR_FillerDUE_NatEtrange ? 2 : 0;
             embauche.EM_.DUE_Devise = 1;
         });
     }},
    {200, VER_XKQ_CodeClientEtablissements},
    {200, VER_XKQ_SituationPersonnel},
    {200, VER_XKQ_MotifsChangement},
    {201,
     [] {
         return constante83() && maxiCumul() &&
                each<F_SALIV_E>([](F_SALIV_E& embauche) { embauche.EM_.DUE_Version = 0; });
     }},
    {202,
     [] {
         return each<F_ETA>([](F_ETA& etablissement) { etablissement.ET_AssujTaxeProf = 1; }) &&
                each<F_GROUPE>([](F_GROUPE& groupe) {
                    if (groupe.GRP_Code == "Z0003")
                        groupe.GRP_Intitule = "Assistant de sortie";
                }) &&
                each<F_RENSSAL>([](F_RENSSAL& fiche) {
                    fiche.FP_ModaliteDeRemuneration = 3;
                    fiche.FP_PeriodiciteDHoraire = 2;
                });
     }},
    {203, VER_XKQ_Alertes},
    {204, VER_XKQ_CategoriesPrevoyance},
    {204, VER_XKQ_PaysBanques},
    {205,
     [] {
         constexpr int heuresDeLaPeriode = 82;
         return each<F_PAI>([](F_PAI& paie) {
                    paie.PP_DefHeuresRemunerees_[0].Plus = with<32>({}, heuresDeLaPeriode);
                }) &&
                each<F_ALRTDETAIL>([](F_ALRTDETAIL& alerte) {
                    if (alerte.ALD_Etat == 0 || alerte.ALD_Etat == 2)
                        alerte.ALD_Etat = 1;
                });
     }},
    {205, VER_XKQ_ConstantesCongesPlafond},
    {206, VER_XKQ_IdentitesBancaires},
    {206,
     [] {
         return each<F_RUB>([](F_RUB& rubrique) {
             if (!rubrique.RU_AjouterDADSU.test(28) && !rubrique.RU_SoustraireDADSU.test(28))
                 return;
             rubrique.RU_AjouterDADSU = with(rubrique.RU_AjouterDADSU, 27);
             rubrique.RU_SoustraireDADSU = with(rubrique.RU_SoustraireDADSU, 27);
             rubrique.RU_TypeFinanceAvantagesPart = 1;
         });
     }},
    {206, VER_XKQ_MotifsChangement206},
    {206, VER_XKQ_LibellesPopulation},
    {207, VER_XKQ_Cumul68},
    {207,
     [] {
         // What the names of before 1.97 left there.
         constexpr std::size_t debut = 12, taille = 31;
         return each<F_SAL>([](F_SAL& salarie) { clearAt(salarie, debut, taille); });
     }},
    {207, VER_XKQ_HierarchieEmploiType},
    {207, VER_XKQ_CreeGroupesQuestions},
    {208, VER_XKQ_CodesAffectations},
    {208,
     [] {
         return each<F_PSC>([](F_PSC& societe) {
             societe.PS_IdentifiantUniqueDuDossier = "{00000000-0000-0000-0000-000000000000}";
         });
     }},
    {209, VER_X_ParametresGCCParDefaut},
    {209, VER_XKQ_DefinitionsMontants},
    {209, creationVariables},
    {209, VER_XKQ_NaturePrevoyance},
    {209, VER_XKQ_NaturesOrganismes},
    {209, VER_XKQ_Personnel209},
    {209,
     [] {
         return each<F_HST_DADSU>([](F_HST_DADSU& historique) {
             Byte& convention = historique.ADU_CategorielConvention;
             if (convention <= 2)
                 convention = convention == 0 ? 3 : 6;
             if (historique.ADU_CodeRisqueVPat.text().trimmed() != "157")
                 historique.ADU_CodeExtension = 4;
         });
     }},
    {209, VER_XKQ_HistoSalaire209},
    {209, VER_XKQ_CodesDADSUTables},
};

} // namespace

void chaqueVersion(const std::function<void(int, std::function<bool()>)>& enregistre)
{
    for (std::span<const Etape> reste :
         {etapesDesFichiersPropres(), std::span<const Etape>(etapes)}) {
        while (!reste.empty()) {
            const int version = reste.front().version;
            const auto fin = std::ranges::find_if(
                reste, [version](const Etape& etape) { return etape.version != version; });
            const auto siennes = reste.first(fin - reste.begin());
            enregistre(version, [siennes] {
                return std::ranges::all_of(siennes, [](const Etape& etape) { return etape.run(); });
            });
            reste = reste.subspan(siennes.size());
        }
    }
}

} // namespace ravo::upgrade
