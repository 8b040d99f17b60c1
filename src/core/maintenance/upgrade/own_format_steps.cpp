// Versions 16 to 168, whose companies were files of the program's own format. Their records are in
// a base of today already: what remains is what each version did to the data.
#include "core/database/own-format/own_files.h"
#include "core/datamodel/company/company_labels.h"
#include "core/datamodel/events/event_creation.h"
#include "core/datamodel/records/F_AMORTIS.h"
#include "core/datamodel/records/F_BEN.h"
#include "core/datamodel/records/F_BILLET.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_CUMSAL.h"
#include "core/datamodel/records/F_DAS.h"
#include "core/datamodel/records/F_DAS0.h"
#include "core/datamodel/records/F_DAS2.h"
#include "core/datamodel/records/F_DASHONO.h"
#include "core/datamodel/records/F_DIP.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_ETC.h"
#include "core/datamodel/records/F_EVTPOS.h"
#include "core/datamodel/records/F_FORMATION.h"
#include "core/datamodel/records/F_GHR.h"
#include "core/datamodel/records/F_GHRCAL.h"
#include "core/datamodel/records/F_GHRSAL.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_HCOM.h"
#include "core/datamodel/records/F_HONO.h"
#include "core/datamodel/records/F_KES.h"
#include "core/datamodel/records/F_ORGFOR.h"
#include "core/datamodel/records/F_PAI.h"
#include "core/datamodel/records/F_PARFOR_GHR_CCTRL.h"
#include "core/datamodel/records/F_PARFOR_GHR_PGEN.h"
#include "core/datamodel/records/F_PARFOR_GHR_PHS.h"
#include "core/datamodel/records/F_PARFOR_GHR_PRC.h"
#include "core/datamodel/records/F_PARFOR_GHR_PSEM.h"
#include "core/datamodel/records/F_PARTICIPANT.h"
#include "core/datamodel/records/F_PRET.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/records/F_SALIV_A.h"
#include "core/datamodel/records/F_SALIV_B.h"
#include "core/datamodel/records/F_SALIV_D.h"
#include "core/datamodel/records/F_STAGE.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/records/F_TABGRH.h"
#include "core/datamodel/records/F_VAN.h"
#include "core/datamodel/sheets/default_sheets.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/maintenance/upgrade/operations.h"
#include "core/maintenance/upgrade/steps.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/events/company_calendar.h"
#include "core/platform/switches.h"
#include "core/runtime/calendar.h"
#include "core/runtime/texts.h"

namespace ravo::upgrade {
namespace {

// Files that a version emptied: what they held could not be used any more.
template <DictionaryRecord... R>
bool isEmpty()
{
    return (deleteAllRecords(openFile<R>()) && ...);
}

bool paie(void (*change)(F_PAI&))
{
    return each<F_PAI>(change);
}

bool cumulsLibres(void (*change)(F_CST&, const F_PAI&))
{
    const F_PAI parametres = premier<F_PAI>();
    return each<F_CST>([&](F_CST& constante) {
        if (constante.CT_TypeCst == ConstanteCumul && constante.CT_Operande1 >= 128 &&
            constante.CT_Operande1 <= 159)
            change(constante, parametres);
    });
}

// The cumuls got more room, from the only size that the version before had.
bool VER_X_AgranditCumuls(int ancienSecond, int ancien, int nouveau, int nouveauSecond)
{
    const F_PAI actuels = premier<F_PAI>();
    if ((actuels.PP_MaxiCumul2 != ancienSecond || actuels.PP_MaxiCumul != ancien) &&
        !ParametrePresent(u"/NWBLV"))
        return journalMiseAJour().echoue(QString("Nombre de cumuls inattendu : %1 et %2")
                                             .arg(actuels.PP_MaxiCumul.get())
                                             .arg(actuels.PP_MaxiCumul2.get()));
    return each<F_PAI>([&](F_PAI& parametres) {
        parametres.PP_MaxiCumul = std::max<int>(parametres.PP_MaxiCumul, nouveau);
        parametres.PP_MaxiCumul2 = std::max<int>(parametres.PP_MaxiCumul2, nouveauSecond);
    });
}

template <typename Change>
bool affectationsAvecFiche(Change change)
{
    const auto fiches = openFile<F_RENSSAL>();
    return each<F_HAFF>(
        [&](F_HAFF& affectation) {
            PrepareCleFichePersonnel(fiches, affectation.SA_No_Salarie);
            if (found(SCHERCHER(fiches, 1)))
                change(affectation, *fiches);
        },
        1);
}

bool VER_X_PeriodesDePaiement()
{
    int salarie = 0;
    DayNumber precedente = 0;
    return affectationsAvecFiche([&](F_HAFF& affectation, const F_RENSSAL&) {
        if (std::exchange(salarie, int(affectation.SA_No_Salarie)) != affectation.SA_No_Salarie)
            precedente = 0;
        const DayNumber debut = DonneDebutDeMois(affectation.HA_Date);
        const bool memeMois = precedente != 0 && DonneDebutDeMois(precedente) == debut;
        affectation.HA_DebutPaiement = memeMois ? addDays(precedente, 1) : debut;
        affectation.HA_FinPaiement = precedente = affectation.HA_Date;
    });
}

// Constants that sum a cumul took its number from the constant that they name.
bool VER_X_ConstantesQuiEnNomment()
{
    const auto constantes = openFile<F_CST>();
    return each<F_CST>([&](F_CST& constante) {
        if (constante.CT_TypeCst != ConstanteSommeCumuls)
            return;
        BSEL_D_PoseCleConstante(constantes, constante.CT_Constante1.code(), 0);
        if (found(SCHERCHER(constantes, 1)))
            constante.CT_Operande1 = constantes->CT_Operande1;
        else
            journalMiseAJour().note("Constante " + constante.CT_Code.text() +
                                    " : elle en nomme une"
                                    " qui n'existe pas");
    });
}

// Who was there in each month of the pay year so far.
bool VER_X_EffectifsMensuels()
{
    const F_PAI p = premier<F_PAI>();
    int mois = p.PP_MoisEnCours - p.PP_DebutAnnee;
    mois += (mois < 0 ? 12 : 0) + 1 + (p.PP_Mois_Ouvert == 0);
    if (mois >= 12)
        return true;
    const auto affectations = openFile<F_HAFF>();
    return each<F_RENSSAL>([&](F_RENSSAL& fiche) {
        auto& effectifs = fiche.FP_Salaire_.Effectifs;
        for (int i = mois; i <= 12; ++i)
            effectifs[i - 1] = 0;
        for (int i = 1; i < mois; ++i) {
            const int rang = (p.PP_DebutAnnee + i - 2) % 12 + 1;
            const int annee = p.PP_AnneeEnCours - (rang > p.PP_MoisEnCours);
            const DayNumber debut = JourDepuisDate(1, rang, annee);
            PrepareCleHistoAffectation(affectations, fiche.SA_No_Salarie, debut, 0);
            if (!hasRecord(SCHERCHER(affectations, 1)) ||
                affectations->SA_No_Salarie != fiche.SA_No_Salarie ||
                isBefore(DonneFinDeMois(debut), affectations->HA_Date))
                effectifs[i - 1] = 0;
        }
    });
}

bool VER_X_EffectifsEtablissements()
{
    constexpr int horsPaie = 0, parti = 5;
    const F_PAI p = premier<F_PAI>();
    int mois = p.PP_MoisEnCours - p.PP_DebutAnnee + 1;
    mois += mois <= 0 ? 12 : 0;
    std::map<QString, std::pair<int, int>> effectifs; // men, women
    for (const F_SAL& salarie : records(openFile<F_SAL>(), 1)) {
        if (salarie.SA_Etat_Paie == horsPaie || salarie.SA_Etat_Paie == parti)
            continue;
        auto& [hommes, femmes] = effectifs[salarie.ET_Etablissement];
        ++(salarie.SA_Civilite == 1 || salarie.SA_Civilite == 2 ? femmes : hommes);
    }
    return each<F_ETA>([&](F_ETA& etablissement) {
        auto& mensuels = etablissement.ET_;
        mensuels.EffectifHomme = mensuels.EffectifFemme = mensuels.EntreeMois =
            mensuels.SortieMois = {};
        const auto [hommes, femmes] = effectifs[etablissement.ET_Code];
        etablissement.ET_EffectifHomme = mensuels.EffectifHomme[mois - 1] = hommes;
        etablissement.ET_EffectifFemme = mensuels.EffectifFemme[mois - 1] = femmes;
    });
}

// The codes that a table gives to others moved. Those from before 1.96 did when they were copied.
bool VER_X_CodesDesTables()
{
    return depart().version < 96 || each<F_TAB>([](F_TAB& table) {
               constexpr std::size_t anciens = 74;
               constexpr int caisse = 6, nationalite = 4;
               if (table.NoEnreg > depart().dernierCode)
                   return;
               const std::array champs{&table.TA_CodeBilanSocial, &table.TA_CodeDasCRC,
                                       &table.TA_CodeASS, &table.TA_CodeMouvement};
               if (table.TA_TypeTable == caisse)
                   table.TA_Caisse = lisA<std::int16_t>(table, anciens);
               else
                   for (std::size_t i = 0; i < champs.size(); ++i)
                       *champs[i] = lisA<ShortString<2>>(table, anciens + 3 * i);
               clearAt(table, anciens, 12);
               if (table.TA_TypeTable == nationalite && table.TA_Code.text().startsWith("  0"))
                   table.TA_CodeBilanSocial = "L";
           });
}

bool elementDeTous(int cumul, const Operand& element)
{
    const auto cumuls = openFile<F_CUMSAL>();
    return each<F_SAL>([&](F_SAL& salarie) {
        const auto pose = [&] {
            *cumuls = {};
            cumuls->SA_No_Salarie = salarie.SA_No_Salarie;
            cumuls->VB_Numero = cumul;
        };
        pose();
        const bool existe = found(SCHERCHER(cumuls, 1));
        if (!existe)
            pose();
        cumuls->VB_.ElementCum = element;
        return written(existe ? SMODIFIER(cumuls) : SCREER(cumuls)) ||
               journalMiseAJour().refuse(cumuls);
    });
}

Operand codeDuLibelle(int libelle)
{
    return Operand::ofCode(LibelleCodeC(libelle));
}

template <typename Ducs>
void formatsDUCS(Ducs& ducs)
{
    ducs.Base.NbDecimales = ducs.Montant.NbDecimales = 0;
    ducs.Taux = {.NbDecimales = 4, .Arrondi = 2};
    ducs.Forfait = {.NbDecimales = 2, .Arrondi = 2};
}

bool VER_X_HorodateEvenements()
{
    Horodatage dernier;
    return each<F_GHRSAL>([&](F_GHRSAL& evenement) {
        constexpr std::size_t anciensDrapeaux = 87;
        const Byte drapeaux = lisA<Byte>(evenement, anciensDrapeaux) & 7;
        clearAt(evenement, anciensDrapeaux, 1);
        evenement.EV_FlagsControl = {};
        evenement.EV_FlagsControl.bytes[0] = drapeaux;
        evenement.EV_DateCreation = 0;
        HorodateEvenement(evenement, dernier);
    });
}

bool nameReposCompensateur()
{
    return each<F_CST>([](F_CST& constante) {
        if (constante.CT_TypeCst != ConstanteCumul)
            return;
        if (constante.CT_Operande1 == Cumul::ReposAcquis)
            constante.CT_Constante2 = codeDuLibelle(355);
        if (constante.CT_Operande1 == Cumul::ReposPris)
            constante.CT_Constante2 = codeDuLibelle(356);
    });
}

template <DictionaryRecord R>
bool keepSalariesPresents()
{
    const auto fiches = openFile<F_RENSSAL>();
    return each<R>([&](R& document) {
        PrepareCleFichePersonnel(fiches, document.SA_No_Salarie);
        return found(SCHERCHER(fiches, 1)) ? Sort::Garde : Sort::Supprime;
    });
}

// The values of each kind of code were all in one area.
void moveValeursRH(F_TABGRH& code)
{
    constexpr std::size_t ancienne = 74;
    const F_TABGRH avant = code;
    clearAt(code, ancienne, 24);
    auto& valeurs = code.TG_;
    switch (code.TG_TypeTable) {
    case 0:
        valeurs.ImpactPaie = lisA<Byte>(avant, ancienne);
        valeurs.Paliers = lisA<Byte>(avant, ancienne + 1);
        valeurs.Differentiel = lisA<Byte>(avant, ancienne + 2);
        valeurs.UtilBaremes = lisA<Byte>(avant, ancienne + 3);
        valeurs.TauxTVA = lisA<double>(avant, ancienne + 4);
        break;
    case 2:
        valeurs.MontantInfBar = lisA<double>(avant, ancienne);
        valeurs.MontantSupBar = lisA<double>(avant, ancienne + 8);
        valeurs.DureeMois = lisA<std::int16_t>(avant, ancienne + 16);
        break;
    case 3:
        valeurs.AffectCat = lisA<ShortString<10>>(avant, ancienne);
        valeurs.AffectBar = lisA<ShortString<6>>(avant, ancienne + 11);
        valeurs.AvecAffectation = lisA<Byte>(avant, ancienne + 18);
        break;
    case 7:
        valeurs.MontantGarant = lisA<double>(avant, ancienne);
        break;
    case 10:
        valeurs.Domaine = lisA<ShortString<10>>(avant, ancienne);
        break;
    }
}

bool VER_X_ReporteParametresTemps()
{
    const DayNumber heures = premier<F_PARFOR_GHR_PGEN>().PG_.GHR_ParametresGeneraux.DateBlocage;
    const DayNumber repos = premier<F_PARFOR_GHR_PRC>().GR_.RC_.DateCloture;
    const DayNumber supplementaires = premier<F_PARFOR_GHR_PHS>().GH_.GHR_ParametresHS_.DateCloture;
    return each<F_RENSSAL>([&](F_RENSSAL& fiche) {
        fiche.FP_GHR_DateDerEnreg = heures;
        fiche.FP_GHR_DateDerEnregRC = repos;
        fiche.FP_GHR_DateDerEnregHS = supplementaires;
    });
}

// What the split of the sheets into their own files did to them.
bool VER_X_EclateParametres()
{
    const auto controles = openFile<F_PARFOR_GHR_CCTRL>();
    return each<F_PARFOR_GHR_PSEM>([](F_PARFOR_GHR_PSEM& modele) {
               auto& semaine = modele.GS_.P_;
               for (std::size_t jour = 0; jour < semaine.Jours_.size(); ++jour) {
                   const THorairesJour& horaires = semaine.JoursH_[jour];
                   THeuresJour& heures = semaine.Jours_[jour];
                   heures.Amplitude = DureeEnHeures(horaires.DebutTrav, horaires.FinTrav);
                   heures.Pause = DureeEnHeures(horaires.DebutDej, horaires.FinDej);
                   heures.HTrav = heures.Amplitude - heures.Pause;
               }
               semaine.Jour_Ferie = semaine.Jour_Ferme = 0;
           }) &&
           each<F_PARFOR_GHR_CCTRL>(
               [](F_PARFOR_GHR_CCTRL& fiche) {
                   return fiche.GC_IndiceFiche >= 3 ? Sort::Supprime : Sort::Garde;
               },
               1) &&
           each<F_PARFOR_GHR_CCTRL>([&](F_PARFOR_GHR_CCTRL& fiche) {
               if (fiche.GC_IndiceFiche != 2)
                   return true;
               F_PARFOR_GHR_CCTRL deplacee = fiche;
               deplacee.GC_IndiceFiche = 4;
               F_PARFOR_GHR_CCTRL vierge;
               PARFOR_PrepareCleGHRCCTRL(vierge, 3);
               fiche.GC_ = {};
               return create(controles, deplacee) && create(controles, vierge);
           });
}

bool oublieDAS()
{
    return isEmpty<F_DAS2, F_DAS>();
}

const Etape etapes[] = {
    {16,
     [] {
         return paie([](F_PAI& p) {
             p.PP_MaxiBNSMod = p.PP_MaxiCOTMod = p.PP_MaxiBNSSal = p.PP_MaxiCOTSal = 30;
             p.PP_MaxiCumul = 100;
         });
     }},
    {30,
     [] {
         return paie([](F_PAI& p) {
             p.PP_GestionDuplicatas = p.PP_Gestion_Anciennete = p.PP_TypeBulletin = 1;
         });
     }},
    {33,
     [] {
         int dernier = 0;
         for (const F_RENSSAL& fiche : records(openFile<F_RENSSAL>(), 0))
             dernier = std::max<int>(dernier, fiche.FP_Salaire_.CompteurCloture);
         return each<F_PAI>([&](F_PAI& p) { p.PP_CompteurCloture = dernier; });
     }},
    {35, [] { return paie([](F_PAI& p) { p.PP_MaxiCumul2 = 5; }); }},
    {36,
     [] {
         return each<F_CST>([](F_CST& constante) {
             if (constante.CT_TypeCst == ConstanteCumul &&
                 constante.CT_Operande1 == Cumul::BrutConges)
                 constante.CT_Operande3 = 1;
         });
     }},
    {37, isEmpty<F_ETC>},
    {38,
     [] {
         return affectationsAvecFiche([](F_HAFF& affectation, const F_RENSSAL& fiche) {
             affectation.HA_TauxAT = fiche.FP_DAS_.Taux_AT;
             affectation.HA_ModePaiement = fiche.FP_Salaire_.ModeDePayement;
             affectation.HA_DatePaiement = affectation.HA_Date;
         });
     }},
    {39, [] { return paie([](F_PAI& p) { p.PP_PNMPour6 = 1; }); }},
    {41,
     [] {
         return cumulsLibres([](F_CST& constante, const F_PAI& p) {
             const std::size_t rang = constante.CT_Operande1 - 128;
             const auto& options = p.ZR_PP_FillerCumulsLibres.bytes;
             constante.CT_Operande3 = rang < std::size(options) ? options[rang] : 0;
         });
     }},
    {42,
     [] {
         return oublieDAS() && cumulsLibres([](F_CST& constante, const F_PAI&) {
                    constante.CT_Operande2 &= ~0x60;
                    if (constante.CT_Operande3 == 1)
                        constante.CT_Operande2 |= OptionCumul::AvantRubriques;
                    else if (constante.CT_Operande3 == 2)
                        constante.CT_Operande2 |= OptionCumul::ApresRubriques;
                    constante.CT_Operande3 = 0;
                });
     }},
    {43,
     [] {
         return oublieDAS() && each<F_RENSSAL>([](F_RENSSAL& fiche) {
                    fiche.FP_Fiscales_.EtabAgglomerant.clear();
                });
     }},
    {44, oublieDAS},
    {48, oublieDAS},
    {49, oublieDAS},
    {50,
     [] {
         return oublieDAS() && each<F_RUB>([](F_RUB& rubrique) {
                    rubrique.RU_DasEnMoins2 = rubrique.RU_DasEnPlus2 = 0;
                });
     }},
    {51,
     [] {
         return isEmpty<F_DAS0>() &&
                each<F_VAN>([](F_VAN& ventilation) { ventilation.VA_Valeur = 0; });
     }},
    {52,
     [] {
         return each<F_RENSSAL>([](F_RENSSAL& fiche) {
             fiche.FP_Societe_.DateAnciennete = fiche.FP_Societe_.DateDEmbauche;
         });
     }},
    {54, isEmpty<F_DAS2, F_DAS, F_DAS0>},
    {55,
     [] {
         return each<F_RENSSAL>([](F_RENSSAL& fiche) {
             fiche.FP_NbFichesENF = fiche.FP_Famille_.NbEnfants;
             fiche.FP_NbFichesMUL = fiche.FP_Salaire_.NbMultiEmployeur;
         });
     }},
    {56, VER_X_PeriodesDePaiement},
    {58, oublieDAS},
    {59,
     [] {
         return each<F_RUB>([](F_RUB& rubrique) {
             std::swap(rubrique.RU_PartSalariale, rubrique.RU_PartPatronal);
         });
     }},
    {62, VER_X_ConstantesQuiEnNomment},
    {64,
     [] {
         const auto fiches = openFile<F_RENSSAL>();
         return each<F_DAS>([&](F_DAS& das) {
             PrepareCleFichePersonnel(fiches, das.SA_NumeroSal);
             if (!found(SCHERCHER(fiches, 1)))
                 return;
             das.FP_NumeroSecu = fiches->FP_Secu_.Numero;
             das.DS_CleSecu = fiches->FP_Secu_.Cle;
         });
     }},
    {67, [] { return paie([](F_PAI& p) { p.PP_.Masque[6] = p.PP_Beneficiaire; }); }},
    {69,
     [] {
         return isEmpty<F_DASHONO>() &&
                each<F_HONO>([](F_HONO& honoraire) { honoraire.HO_TVANette = 0; });
     }},
    {72, isEmpty<F_BEN>},
    {73, VER_X_EffectifsMensuels},
    {74, [] { return each<F_VAN>([](F_VAN& ventilation) { ventilation.VA_NoOrdre = 0; }); }},
    {78,
     [] {
         return each<F_RUB>([](F_RUB& rubrique) {
             rubrique.RU_DasEnMoins2 &= 0xFE;
             rubrique.RU_DasEnPlus2 &= 0xFE;
         });
     }},
    {81,
     [] {
         const auto cadre = [](ShortString<4>& code) {
             const QString texte = code.text();
             const QString utile = texte.trimmed();
             if (!utile.isEmpty() && texte.endsWith(' '))
                 code = utile.rightJustified(texte.size(), u'0');
         };
         return each<F_GHR>([&](F_GHR& nature) {
                    cadre(nature.NE_Code);
                    ++nature.NE_TypeNombre;
                    ++nature.NE_SousType;
                }) &&
                each<F_GHRSAL>([&](F_GHRSAL& evenement) { cadre(evenement.NE_CodeNature); });
     }},
    {83, [] { return VER_X_AgranditCumuls(5, 100, 120, 20); }},
    {85, [] { return VER_X_AgranditCumuls(20, 120, 160, 20); }},
    {89, [] { return each<F_GHR>([](F_GHR& nature) { nature.NE_NombreDefaut.flags &= 0xF7; }); }},
    {90, VER_X_EffectifsEtablissements},
    {98,
     [] {
         const Operand horaire = codeDuLibelle(353);
         return each<F_ETA>(
                    [&](F_ETA& etablissement) { etablissement.ET_HeureCollectif = horaire; }) &&
                elementDeTous(138, codeDuLibelle(354));
     }},
    {101, VER_X_CodesDesTables},
    {105,
     [] {
         return each<F_RUB>([](F_RUB& rubrique) {
             auto& e = rubrique.RU_Elements_;
             for (Operand* operande :
                  {&e.Nombre, &e.BaseDeCalcul, &e.TauxSalarial, &e.MontantSal, &e.TauxPat,
                   &e.MontantPat, &rubrique.RU_plafond, &rubrique.RU_plancher,
                   &rubrique.RU_BaseCotisation, &rubrique.RU_PlafondTB, &rubrique.RU_PlafondTC})
                 operande->flags &= Byte(~0x17);
         });
     }},
    {107,
     [] {
         return each<F_KES>([](F_KES& caisse) {
                    caisse.KE_DUCS_.Code = {.Longueur = 3, .Forme = "EEE"};
                    caisse.KE_DUCS_.Code._Numerique = caisse.KE_DUCS_.Code._Alphanum =
                        caisse.KE_DUCS_.Code._Alphabetique = ' ';
                    formatsDUCS(caisse.KE_DUCS_.P_);
                }) &&
                each<F_ETC>([](F_ETC& caisse) {
                    caisse.EC_PDUCS_.CaisseRegroupement = 0;
                    formatsDUCS(caisse.EC_PDUCS_);
                });
     }},
    {108,
     [] {
         return each<F_ETA>([](F_ETA& etablissement) { etablissement.ZR_ET_Filler4 = 0; }) &&
                each<F_RUB>([](F_RUB& rubrique) {
                    const int kelm = std::exchange(rubrique.RU_CodeKELM, Int16());
                    rubrique.RU_CodeDUCS =
                        kelm ? QString::number(kelm).leftJustified(3) : QString();
                });
     }},
    {109,
     [] {
         static const std::map<int, Byte> categories{{0, 3}, {1, 3}, {2, 0}, {3, 2}};
         return each<F_RENSSAL>([](F_RENSSAL& fiche) {
             const auto categorie = categories.find(fiche.FP_DAS_.CategProfessionnelle);
             if (categorie != categories.end())
                 fiche.FP_DUCS_CategorieEffectifs = categorie->second;
         });
     }},
    {111,
     [] {
         return each<F_DIP>(
             [](F_DIP& diplome) { diplome.DI_DateObtention = diplome.ZR_DI_Filler.get(); });
     }},
    {114, isEmpty<F_HCOM>},
    {116,
     [] {
         return each<F_KES>([](F_KES& caisse) {
             auto& code = caisse.KE_DUCS_.Code;
             for (char* remplissage : {&code._Numerique, &code._Alphanum, &code._Alphabetique})
                 *remplissage = *remplissage ? *remplissage : ' ';
         });
     }},
    {118, [] { return each<F_BEN>([](F_BEN& tiers) { tiers.BN_CodeInseeCommune.clear(); }); }},
    {119,
     [] {
         return paie([](F_PAI& p) { p.PP_DerNoPret = 0; }) &&
                isEmpty<F_TABGRH, F_PRET, F_AMORTIS, F_BILLET, F_STAGE, F_ORGFOR>();
     }},
    {120, isEmpty<F_PARTICIPANT, F_FORMATION>},
    {123, isEmpty<F_PARTICIPANT, F_FORMATION, F_STAGE, F_ORGFOR>},
    {128, isEmpty<F_FORMATION>},
    {128, [] { return VER_X_ParametresGHRParDefaut(false); }},
    {131, isEmpty<F_PARTICIPANT>},
    {132, isEmpty<F_PARTICIPANT, F_STAGE>},
    {135,
     [] {
         return each<F_RUB>([](F_RUB& rubrique) {
             constexpr Byte baseCSG = 0x40;
             rubrique.RU_DateModification = 0;
             if (rubrique.RU_DasEnPlus2 & 1) {
                 rubrique.RU_DASEnPlus |= baseCSG;
                 rubrique.RU_DASEnMoins &= Byte(~baseCSG);
                 rubrique.RU_BaseCSG = 1;
                 rubrique.RU_DasEnPlus2 &= 0xFE;
             }
             if (rubrique.RU_DasEnMoins2 & 1) {
                 rubrique.RU_DASEnMoins |= baseCSG;
                 if (rubrique.RU_DASEnPlus & baseCSG)
                     rubrique.RU_DASEnMoins &= Byte(~baseCSG);
                 rubrique.RU_BaseCSG = 1;
                 rubrique.RU_DasEnMoins2 &= 0xFE;
             }
         });
     }},
    {136,
     [] {
         return each<F_PARFOR_GHR_PHS>([](F_PARFOR_GHR_PHS& fiche) { putAt(fiche, 6, Byte(1)); }) &&
                each<F_PARFOR_GHR_PRC>([](F_PARFOR_GHR_PRC& fiche) { putAt(fiche, 101, Byte(1)); });
     }},
    {137, isEmpty<F_GHRSAL, F_GHR>},
    {138,
     [] {
         static const std::map<int, Byte> categories{{0, 3}, {1, 3}, {2, 0}, {3, 2}};
         return isEmpty<F_FORMATION>() && each<F_RENSSAL>([](F_RENSSAL& fiche) {
                    const auto categorie = categories.find(fiche.FP_DAS_.CategProfessionnelle);
                    if (categorie != categories.end())
                        fiche.FP_FORM_CategorieDeclaration = categorie->second;
                    fiche.FP_FORM_NiveauEtudes = 5;
                });
     }},
    {138,
     [] {
         const auto cumuls = openFile<F_CUMSAL>();
         return each<F_CUMSAL>([&](F_CUMSAL& cumul) {
             if (cumul.VB_Numero != Cumul::HoraireContrat)
                 return true;
             *cumuls = {};
             cumuls->SA_No_Salarie = cumul.SA_No_Salarie;
             cumuls->VB_Numero = Cumul::HoraireDeReference;
             const bool existe = found(SCHERCHER(cumuls, 1));
             if (!existe) {
                 *cumuls = {};
                 cumuls->SA_No_Salarie = cumul.SA_No_Salarie;
                 cumuls->VB_Numero = Cumul::HoraireDeReference;
             }
             cumuls->VB_.ElementCum = cumul.VB_.ElementCum;
             return written(existe ? SMODIFIER(cumuls) : SCREER(cumuls)) ||
                    journalMiseAJour().refuse(cumuls);
         });
     }},
    {139, [] { return VER_X_ParametresGHRParDefaut(false); }},
    {139,
     [] {
         return each<F_PARFOR_GHR_PGEN>([](F_PARFOR_GHR_PGEN& fiche) {
                    putAt(fiche, 173, Byte(5));
                    putAt(fiche, 174, Byte(2));
                }) &&
                each<F_PARFOR_GHR_PRC>([](F_PARFOR_GHR_PRC& fiche) {
                    fiche.GR_.RC_.Contingent_AnnuelHS.setValue(130);
                    fiche.GR_.RC_.SeuilHS_DansContingent.setValue(3);
                });
     }},
    {140,
     [] {
         return each<F_FORMATION>([](F_FORMATION& session) { clearAt(session, 919, 56); }) &&
                each<F_PARFOR_GHR_PHS>([](F_PARFOR_GHR_PHS& fiche) { putAt(fiche, 3, Byte(1)); }) &&
                each<F_PARFOR_GHR_PRC>(
                    [](F_PARFOR_GHR_PRC& fiche) { putAt(fiche, 39, Byte(1)); }) &&
                each<F_PARFOR_GHR_PGEN>([](F_PARFOR_GHR_PGEN& fiche) {
                    auto& general = fiche.PG_.GHR_ParametresGeneraux;
                    general.Affectations.fill(plainCodeMask(10));
                    general.Ferie_ = {0xFFC080, ' '};
                    general.Ferme_ = {0xC0FF80, ' '};
                });
     }},
    {141,
     [] {
         return each<F_PARTICIPANT>(
             [](F_PARTICIPANT& participant) { clearAt(participant, 509, 16); });
     }},
    {142,
     [] {
         return VER_X_ParametresGHRParDefaut(false) &&
                each<F_PARFOR_GHR_PRC>([](F_PARFOR_GHR_PRC& fiche) {
                    fiche.GR_.RC_.Journee.setValue(8);
                    fiche.GR_.RC_.DelaiPriseJours.setValue(2);
                    fiche.GR_.RC_.DelaiAvertissementSal.setValue(20);
                });
     }},
    {145,
     [] {
         return each<F_GHR>([](F_GHR& nature) {
             clearAt(nature, 203, 2);
             clearAt(nature, 214, 33);
         });
     }},
    {146,
     [] {
         return isEmpty<F_GHRCAL>() && GHRCAL_VerifieCalendrier(true) &&
                each<F_PARFOR_GHR_PGEN>([](F_PARFOR_GHR_PGEN& fiche) {
                    putAt(fiche, 191, std::array<Byte, 2>{2, 0});
                }) &&
                each<F_PARFOR_GHR_PHS>([](F_PARFOR_GHR_PHS& fiche) {
                    putAt(fiche, 5, std::array<Byte, 2>{2, 0});
                }) &&
                each<F_PARFOR_GHR_PRC>([](F_PARFOR_GHR_PRC& fiche) {
                    putAt(fiche, 100, std::array<Byte, 2>{2, 0});
                });
     }},
    {148, [] { return VER_X_HorodateEvenements() && nameReposCompensateur(); }},
    {149,
     [] {
         return each<F_GHRSAL>([](F_GHRSAL& evenement) {
             evenement.EV_Utilisateur = "   ";
             evenement.EV_NoGrille = 0;
             evenement.EV_NoLot = 0;
         });
     }},
    {151, [] { return paie([](F_PAI& p) { p.PP_OptionsActives = 0; }); }},
    {152,
     [] { return each<F_GHRCAL>([](F_GHRCAL& calendrier) { calendrier.CL_TypeParametre = 2; }); }},
    {153,
     [] {
         return each<F_PARFOR_GHR_PRC>([](F_PARFOR_GHR_PRC& fiche) {
             auto& repos = fiche.GR_.RC_;
             repos.SeuilHS_DansContingent.setValue(42);
             repos.SeuilHS_HorsContingent.setValue(39);
             repos.Seuil_HeuresHS.setValue(39);
             repos.RAZ_CumulAnnuelHS = 1;
         });
     }},
    {157,
     [] {
         return keepSalariesPresents<F_SALIV_A>() && keepSalariesPresents<F_SALIV_B>() &&
                keepSalariesPresents<F_SALIV_D>();
     }},
    {159,
     [] {
         return paie([](F_PAI& p) {
             p.PP_MonnaieTenuePaie = {.Code = LibelleCodeC(LibelleMonnaie::CodeFranc),
                                      .Intitule = LibelleCodeC(LibelleMonnaie::NomDuFranc)};
             p.PP_MonnaieEquivalence = {.Code = LibelleCodeC(LibelleMonnaie::CodeEuro),
                                        .Intitule = LibelleCodeC(LibelleMonnaie::NomDeLEuro)};
             p.PP_TauxdeConversion = 6.55957F;
             p.PP_MonnaieDeCotation = p.PP_MonnaieEquivalence.Code;
         });
     }},
    {163,
     [] {
         return paie([](F_PAI& p) {
             const auto centieme = [](const ShortString<3>& monnaie, ShortString<15>& nom) {
                 if (monnaie == LibelleCodeC(LibelleMonnaie::CodeFranc))
                     nom = LibelleCodeC(LibelleMonnaie::CentimeDuFranc);
                 else if (monnaie == LibelleCodeC(LibelleMonnaie::CodeEuro))
                     nom = LibelleCodeC(LibelleMonnaie::CentimeDeLEuro);
             };
             centieme(p.PP_MonnaieTenuePaie.Code, p.PP_CentiemeMonnaie);
             centieme(p.PP_MonnaieEquivalence.Code, p.PP_CentiemeDEquivalence);
         });
     }},
    {166, [] { return each<F_TABGRH>(moveValeursRH); }},
    {166, VER_X_EclateParametres},
    {166,
     [] {
         return each<F_GHRSAL>(
             [](F_GHRSAL& evenement) { evenement.EV_DateValidite = evenement.EV_PeriodeFin; });
     }},
    {166, VER_X_ReporteParametresTemps},
    {166,
     [] {
         constexpr int controle = 11;
         return paie([](F_PAI& p) { p.PP_FormatAAAAMMJJ = 0; }) &&
                each<F_CST>([](F_CST& constante) {
                    if (constante.CT_TypeCst == controle && constante.CT_Operande1 > 3)
                        constante.CT_Operande1 += 1;
                });
     }},
    {168, isEmpty<F_EVTPOS>},
};

} // namespace

std::span<const Etape> etapesDesFichiersPropres()
{
    return etapes;
}

} // namespace ravo::upgrade
