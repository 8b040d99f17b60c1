// Establishments, funds, declarations, banks, code tables, payroll items' declared codes and
// alerts.
#include "core/database/file_set.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/helpers/record_creation.h"
#include "core/datamodel/records/F_ALRT.h"
#include "core/datamodel/records/F_ALRTDETAIL.h"
#include "core/datamodel/records/F_CEMET.h"
#include "core/datamodel/records/F_DAS0.h"
#include "core/datamodel/records/F_DUCS1.h"
#include "core/datamodel/records/F_DUCS2.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_ETC.h"
#include "core/datamodel/records/F_EVTPOS.h"
#include "core/datamodel/records/F_GHRSAL.h"
#include "core/datamodel/records/F_GHRTAB.h"
#include "core/datamodel/records/F_IRCA.h"
#include "core/datamodel/records/F_KES.h"
#include "core/datamodel/records/F_PAI.h"
#include "core/datamodel/records/F_PSC.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_RIB.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/datamodel/tables/ducs_organisms.h"
#include "core/forms/input_masks.h"
#include "core/maintenance/upgrade/operations.h"
#include "core/maintenance/upgrade/steps.h"
#include "core/payroll/alerts/alerts.h"
#include "core/payroll/constants/evaluator.h"
#include "core/runtime/calendar.h"

namespace ravo::upgrade {
namespace {

// The old code tables only: what the standard plan brought needs no conversion.
template <typename Change>
bool chaqueCode(int type, Change change)
{
    return each<F_TAB>([&](F_TAB& code) {
        using Result = decltype(change(code));
        const bool concerne = code.TA_TypeTable == type && code.NoEnreg <= depart().dernierCode;
        if constexpr (std::is_same_v<Result, Sort>)
            return concerne ? change(code) : Sort::Garde;
        else if constexpr (std::is_same_v<Result, bool>)
            return !concerne || change(code);
        else if (concerne)
            change(code);
    });
}

// The establishment that declares for the others: the main one if it is marked, else the first.
QString etablissementDeclarant()
{
    const F_PSC societe = premier<F_PSC>();
    QString premier;
    for (const F_ETA& etablissement : records(openFile<F_ETA>(), 1)) {
        if (!etablissement.ZR_ET_Filler4)
            continue;
        if (etablissement.ET_Code == societe.ET_Etablissement)
            return etablissement.ET_Code;
        if (premier.isEmpty())
            premier = etablissement.ET_Code;
    }
    return premier;
}

void emptyInstitutionInconnue(const File<F_TAB>& tables, int caisse, ShortString<20>& code)
{
    if (code.isEmpty() || TABLE_ChercheCode(tables, TypeTable::OrganismeDestinataire, code))
        return;
    journalMiseAJour().note(QString("Caisse %1 : institution de prévoyance %2 non reprise")
                                .arg(caisse)
                                .arg(code.text()));
    code.clear();
}

// An item's code that the declaration dropped, and the amount that replaces it.
template <typename Code>
void replaceBase(F_RUB& rubrique, Code& code, const char* ancien, int montant, int remplacant)
{
    if (code.text().trimmed() != ancien)
        return;
    code.clear();
    rubrique.RU_AjouterDADSU.set(montant, false);
    rubrique.RU_SoustraireDADSU.set(montant, false);
    rubrique.RU_AjouterDADSU.set(remplacant);
    rubrique.RU_SoustraireDADSU.set(remplacant, false);
}

template <typename Condition, typename Ancienne>
void takeOverCondition(Condition& condition, Ancienne& ancienne)
{
    if (!ancienne.isEmpty())
        condition = codeDeTableComplet(TypeTable::ConditionTravailIrcantec, ancienne);
}

bool createCodeCSC(const ShortString<10>& csc)
{
    F_TAB code;
    code.TA_TypeTable = TypeTable::CodeCSC;
    code.TA_Code = csc;
    code.TA_Intitule = "Reprise du code CSC";
    const auto tables = openFile<F_TAB>();
    return TABLE_ChercheCode(tables, TypeTable::CodeCSC, csc) || create(tables, code);
}

void putFrance(TRib& rib)
{
    rib.Format = 0;
    rib.CodePays = "FRA";
}

// Version 2.04 had a single form for the accounts of all countries.
void takeOverIdentite(TRib& rib, TRibCFONB& francais)
{
    if (francais == TRibCFONB())
        return;
    rib.Code_Banque = francais.CodeBanque;
    rib.Code_Guichet = francais.CodeGuichet;
    rib.NoCompte = francais.NumeroCompte;
    rib.Cle = francais.Cle;
    francais = {};
}

// Since 2.06 a French account leaves the form that it shared with those of other countries.
void splitIdentite(TRib& rib, TRibCFONB& francais)
{
    if (rib.Format != 0 || (rib.Code_Banque.isEmpty() && rib.Code_Guichet.isEmpty() &&
                            rib.NoCompte.isEmpty() && rib.Cle.isEmpty()))
        return;
    francais.CodeBanque = rib.Code_Banque;
    francais.CodeGuichet = rib.Code_Guichet;
    francais.NumeroCompte = rib.NoCompte;
    francais.Cle = rib.Cle;
    rib.Code_Banque.clear();
    rib.Code_Guichet.clear();
    rib.NoCompte.clear();
    rib.Cle.clear();
}

// The definitions of alerts had dates or constants, for one employee or for all.
class DatesDAlerte {
public:
    DayNumber date(const F_ALRT& alerte, const Operand& constante, DayNumber fixe)
    {
        if (!constante.isEntered())
            return fixe;
        PrepareCleSalarie(salaries_, alerte.SA_Matricule);
        const bool connu = !alerte.SA_Matricule.isEmpty() && found(SCHERCHER(salaries_, 1));
        if (!connu)
            SVIDER(salaries_);
        LIRE_SAL(owner_.files(), connu ? int(salaries_->SA_No_Salarie) : 0, LireSal::Tout);
        ContexteEvaluation contexte(owner_);
        return ConvertitNombreEnDate(CALCCST_CalculUneConstante(contexte, constante)).value_or(0);
    }

private:
    FileOwner owner_;
    File<F_SAL> salaries_ = owner_.files().add<F_SAL>();
};

Operand valeurDate(DayNumber jour)
{
    return Operand::ofValue(dateNumber(jour, true));
}

void recomputeDefinition(F_ALRT& alerte, DatesDAlerte& dates)
{
    const DayNumber debut = dates.date(alerte, alerte.AL_DateDebutCst, alerte.AL_DateDebut);
    const DayNumber fin = dates.date(alerte, alerte.AL_DateFinCst, alerte.AL_DateFin);
    alerte.AL_Importance = 1;
    alerte.AL_NbreJoursAff = 30;
    if (alerte.AL_ReferenceFin) {
        alerte.AL_TypeDAlerte = AlerteCalculee;
        alerte.AL_Decalage += std::int16_t(daysBetween(debut, fin));
        alerte.AL_Periode = 0;
        alerte.AL_DateDebutCst =
            alerte.AL_DateFinCst.isEntered() ? alerte.AL_DateFinCst : valeurDate(fin);
    } else if (alerte.AL_ReferenceDebut) {
        alerte.AL_TypeDAlerte = AlerteCalculee;
        alerte.AL_Periode = 0;
        if (!alerte.AL_DateDebutCst.isEntered())
            alerte.AL_DateDebutCst = valeurDate(debut);
    }
    // Their dates are worked out from now on; an alert on a day keeps that day.
    alerte.AL_DateDebut = alerte.AL_TypeDAlerte == AlerteCalculee ? DayNumber(0) : debut;
    alerte.AL_DateFin = 0;
    alerte.AL_DateFinCst = Operand::ofCode(u"");
    alerte.AL_ReferenceFin = 0;
}

F_ALRT anciennesAlertes(const QString& texte, const QString& destinataire)
{
    F_ALRT alerte;
    alerte.AL_Etat = DefinitionAlerte;
    alerte.AL_Importance = 1;
    alerte.AL_NbreJoursAff = 30;
    alerte.AL_UserDestinataire = destinataire;
    alerte.AL_Commentaire = texte.isEmpty() ? QString("Anciennes alertes") : texte;
    return alerte;
}

} // namespace

bool VER_X_HeuresEffectivesDAS()
{
    const F_PAI paie = premier<F_PAI>();
    return each<F_DAS0>([&](F_DAS0& das) {
        das.D0_AncDefHeuresEffectiv_.Plus = paie.PP_AncDefTotalHTrav_.Plus;
        das.D0_AncDefHeuresEffectiv_.Moins = paie.PP_AncDefTotalHTrav_.Moins;
    });
}

bool VER_X_MontantsEDITables()
{
    const auto caisses = openFile<F_KES>();
    return chaqueCode(TypeTable::CodeDUCS, [&](F_TAB& code) {
        PoseCleNumero(caisses, code.TA_Caisse);
        if (!found(SCHERCHER(caisses, 1)))
            return;
        code.TA_Variable.CodeTableLiee = code.TA_Code;
        code.TA_MontantEDI =
            Byte(TObjetDUCS::TypeMontantEDI(caisses->KE_DUCS_.CodeOrganisme, code.TA_Code));
    });
}

bool VER_X_EtablissementDeclarantDUCS()
{
    const QString declarant = etablissementDeclarant();
    return declarant.isEmpty() ||
           each<F_DUCS1>([&](F_DUCS1& ducs) { ducs.D1_EtablissementDeclarant = declarant; });
}

bool VER_X_EtablissementDeposant()
{
    const QString declarant = etablissementDeclarant();
    return declarant.isEmpty() || each<F_ETC>([&](F_ETC& caisse) {
               if (caisse.EC_PDUCS_.Rupture)
                   caisse.EC_CodeEtabDeposant = declarant;
           });
}

bool VER_X_PaysEtablissements()
{
    const F_PSC societe = premier<F_PSC>();
    const auto tables = openFile<F_TAB>();
    return each<F_ETA>([&](F_ETA& etablissement) {
        if (TABLE_ChercheCode(tables, TypeTable::Pays, etablissement.ET_Adr.Pays, true))
            return;
        if (etablissement.ET_Code == societe.ET_Etablissement)
            etablissement.ET_Adr.Pays = societe.PS_CodePays;
        else
            etablissement.ET_Adr.Pays.clear();
    });
}

bool VER_X_EmetteursDAS()
{
    const F_PSC societe = premier<F_PSC>();
    const auto contacts = openFile<F_CEMET>();
    int numero = 0;
    for (const auto& envoi : societe.PS_DASEnvoi) {
        ++numero;
        if (envoi.Emetteur.isEmpty() && envoi.Indicatif.isEmpty())
            continue;
        F_CEMET contact;
        contact.CEM_Numero = numero;
        contact.CEM_Emetteur = envoi.Emetteur;
        contact.CEM_Domaine = envoi.Domaine;
        if (!envoi.Indicatif.isEmpty())
            journalMiseAJour().note(QString("Émetteur %1 de la DAS : indicatif %2 non repris")
                                        .arg(numero)
                                        .arg(envoi.Indicatif.text()));
        if (!create(contacts, contact))
            return false;
    }
    return true;
}

bool VER_X_CodesPrevoyance()
{
    const auto tables = openFile<F_TAB>();
    return each<F_ETC>([&](F_ETC& caisse) {
               emptyInstitutionInconnue(tables, caisse.KE_CodeCaisse, caisse.EC_CodePrevoyance);
           }) &&
           each<F_KES>([&](F_KES& caisse) {
               emptyInstitutionInconnue(tables, caisse.KE_Code, caisse.KE_CodePrevoyance);
           });
}

bool VER_XKQ_CodesRubriques197()
{
    constexpr int cotisation = 2;
    static const QStringList exonerationsSupprimees{"04", "05", "08", "20", "25",
                                                    "28", "29", "30", "32"};
    return each<F_RUB>([](F_RUB& rubrique) {
        if (rubrique.RU_type == cotisation) {
            auto& specifique = rubrique.RU_TypeBaseBruteSpecifique;
            auto& plafonnee = rubrique.RU_TypeBaseBrutePlafonnee;
            if (rubrique.RU_TypeSommesIsolees.text().trimmed() == "02")
                rubrique.RU_TypeSommesIsolees.clear();
            if (exonerationsSupprimees.contains(rubrique.RU_TypeExoneration.text().trimmed()))
                rubrique.RU_TypeExoneration.clear();
            replaceBase(rubrique, specifique, "02", 7, 17);
            replaceBase(rubrique, plafonnee, "02", 22, 18);
            if (specifique.text().trimmed() == "22")
                specifique.clear();
            replaceBase(rubrique, specifique, "23", 7, 19);
            replaceBase(rubrique, plafonnee, "23", 22, 19);
        }
        if (rubrique.RU_type == 1 && rubrique.RU_Divers_EnPlus2.test(1)) {
            rubrique.RU_AjouterDADSU.set(22);
            rubrique.RU_SoustraireDADSU.set(22, false);
        }
    });
}

bool VER_XKQ_ConditionsTravail()
{
    return chaqueCode(TypeTable::ConditionTravailIrcantec,
                      [](F_TAB& code) {
                          return codeDeTableComplet(code.TA_TypeTable, code.TA_Code) ==
                                         code.TA_Code.text()
                                     ? Sort::Garde
                                     : Sort::Supprime;
                      }) &&
           each<F_IRCA>(
               [](F_IRCA& irca) { takeOverCondition(irca.IS_CTravail, irca.ZR_Filler); }) &&
           each<F_DAS0>([](F_DAS0& das) { takeOverCondition(das.D0_CTravail, das.ZR_Filler1); });
}

// A contribution code with a linked code splits: the linked one becomes the code, and the old one
// its municipality. A server holds the link where the municipality now is.
bool VER_XKQ_CodesDUCS()
{
    constexpr int cotisation = 2;
    const bool serveur = GSOC_ModeSQL();
    return chaqueCode(TypeTable::CodeDUCS, [&](F_TAB& code) {
        const ShortString<10> lie =
            serveur ? ShortString<10>(code.TA_CodeCommune) : code.TA_Variable.CodeTableLiee;
        const ShortString<10> ancien = code.TA_Code;
        code.TA_Variable.CodeTableLiee.clear();
        code.TA_CodeCommune.clear();
        if (!code.ZR_TA_Filler5 || lie.isEmpty() || lie == ancien)
            return true;
        code.TA_CodeCommune = ancien;
        code.TA_Code = lie;
        code.TA_TauxNominal = 0;
        code.TA_CodeASS = "D";
        return each<F_RUB>([&](F_RUB& rubrique) {
            if (rubrique.RU_type != cotisation || rubrique.RU_Caisse != code.TA_Caisse ||
                !(rubrique.RU_CodeDUCS == ancien))
                return;
            rubrique.RU_CodeDUCS = code.TA_Code;
            rubrique.RU_CodeCommunePourCodeDucs = code.TA_CodeCommune;
            rubrique.RU_TauxNominalPourCodeDucs = 0;
        });
    });
}

bool VER_XKQ_CodesCSC()
{
    const bool serveur = GSOC_ModeSQL();
    return each<F_DUCS2>([&](F_DUCS2& ligne) {
        const ShortString<10> ancien =
            serveur ? ligne.D2_CodeCSC : ShortString<10>(ligne.D2_FillerCodeCSC);
        if (TObjetDUCS::EstURSSAF(ligne.D2_CodeOrganisme) &&
            (ancien.isEmpty() || ancien == "SCS")) {
            ligne.D2_CodeCSC = "SCS";
            return createCodeCSC(ligne.D2_CodeCSC);
        }
        if (ancien.isEmpty())
            return true;
        TABLE_DefinitMasqueCode(TypeTable::CodeCSC);
        ligne.D2_CodeCSC.clear();
        if (!MASQUE_Verifie(masqueDesCodes, ancien.text())) {
            journalMiseAJour().note("DUCS : code CSC " + ancien.text() + " non repris");
            return true;
        }
        ligne.D2_CodeCSC = ancien;
        return createCodeCSC(ancien);
    });
}

bool VER_XKQ_CodeClientEtablissements()
{
    const F_PSC societe = premier<F_PSC>();
    return each<F_ETA>([&](F_ETA& etablissement) {
        if (etablissement.ET_CodeClient.isEmpty())
            etablissement.ET_CodeClient = societe.PS_CodeClient;
    });
}

// An alert was one employee's; it is now a definition, and the alerts that it raises. Those that
// were raised belong to a definition made for those that say the same to the same user.
bool VER_XKQ_Alertes()
{
    constexpr int dureeDAffichage = 60;
    const auto definitions = openFile<F_ALRT>();
    const auto details = openFile<F_ALRTDETAIL>();
    DatesDAlerte dates;
    std::map<std::pair<QString, QString>, int> anciennes; // by their texts and users
    bool ecrites = true;
    const bool parcourues = each<F_ALRT>([&](F_ALRT& alerte) {
        if (alerte.AL_Etat == DefinitionAlerte) {
            recomputeDefinition(alerte, dates);
            return Sort::Garde;
        }
        const QString texte = alerte.AL_Commentaire.text().trimmed();
        const QString destinataire = alerte.AL_UserDestinataire.isBlank()
                                         ? QString(ToutUtilisateur)
                                         : alerte.AL_UserDestinataire.text();
        const auto [definition, nouvelle] = anciennes.try_emplace(std::pair(texte, destinataire));
        if (nouvelle) {
            ecrites = create(definitions, anciennesAlertes(texte, destinataire)) && ecrites;
            definition->second = definitions->IdAlerte;
        }
        F_ALRTDETAIL detail;
        detail.IdAlerte = definition->second;
        detail.SA_Matricule = alerte.SA_Matricule;
        detail.ALD_DateReelle = DonneDateDuJour();
        for (*details = detail; found(SCHERCHER(details, 1)); *details = detail)
            detail.ALD_DateReelle = addDays(detail.ALD_DateReelle, 1);
        detail.ALD_Etat = alerte.AL_Etat;
        detail.ALD_DateFinValidite = addDays(detail.ALD_DateReelle, dureeDAffichage);
        ecrites = create(details, detail) && ecrites;
        return Sort::Supprime;
    });
    return parcourues && ecrites;
}

bool VER_XKQ_PaysBanques()
{
    return each<F_RENSSAL>([](F_RENSSAL& fiche) {
               for (int banque = 0; banque < 2; ++banque) {
                   takeOverIdentite(fiche.FP_Banque_.Sal_[banque], fiche.FP_Banque._CFONB_[banque]);
                   putFrance(fiche.FP_Banque_.Sal_[banque]);
               }
           }) &&
           each<F_RIB>([](F_RIB& banque) { putFrance(banque.RI_); }) &&
           each<F_KES>([](F_KES& caisse) { putFrance(caisse.KE_.RIB_); }) &&
           each<F_ETC>([](F_ETC& caisse) { putFrance(caisse.EC_.RIB_); }) &&
           chaqueCode(TypeTable::OrganismeDestinataire, [](F_TAB& code) {
               if (code.TA_Variable.Departement.isEmpty())
                   code.TA_Variable.Departement = code.TA_Code;
           });
}

bool VER_XKQ_IdentitesBancaires()
{
    return each<F_RENSSAL>([](F_RENSSAL& fiche) {
               for (int banque = 0; banque < 2; ++banque)
                   splitIdentite(fiche.FP_Banque_.Sal_[banque], fiche.FP_Banque._CFONB_[banque]);
           }) &&
           each<F_RIB>([](F_RIB& banque) { splitIdentite(banque.RI_, banque.RI_CFONB_); }) &&
           each<F_KES>([](F_KES& caisse) { splitIdentite(caisse.KE_.RIB_, caisse.KE_CFONB_); }) &&
           each<F_ETC>([](F_ETC& caisse) { splitIdentite(caisse.EC_.RIB_, caisse.EC_CFONB_); });
}

bool VER_XKQ_CodesAffectations()
{
    return each<F_GHRTAB>([](F_GHRTAB& code) { moveValue(code.GT_Code, code.ZR_GT_AncCode); }) &&
           each<F_GHRSAL>([](F_GHRSAL& evenement) {
               moveValue(evenement.GT_Affectation1, evenement.GT_ZR_AncAffectation1);
               moveValue(evenement.GT_Affectation2, evenement.GT_ZR_AncAffectation2);
               moveValue(evenement.GT_Affectation3, evenement.GT_ZR_AncAffectation3);
               moveValue(evenement.GT_Affection4, evenement.GT_ZR_AncAffection4);
           }) &&
           each<F_EVTPOS>([](F_EVTPOS& evenement) {
               moveValue(evenement.PO_Affectation1, evenement.PO_ZR_AncAffectation1);
               moveValue(evenement.PO_Affectation2, evenement.PO_ZR_AncAffectation2);
               moveValue(evenement.PO_Affectation3, evenement.PO_ZR_AncAffectation3);
               moveValue(evenement.PO_Affectation4, evenement.PO_ZR_AncAffectation4);
           });
}

bool VER_XKQ_NaturesOrganismes()
{
    return each<F_KES>([](F_KES& caisse) {
        const QString organisme = caisse.KE_DUCS_.CodeOrganisme;
        Byte& nature = caisse.KE_NatureOrganisme;
        if (organisme.isEmpty())
            nature = 5;
        else if (organisme == "10" || organisme == "20")
            nature = organisme == "20";
        else if (QString("348").contains(organisme[0]))
            nature = 2;
        else if (organisme[0] == '5')
            nature = 3;
    });
}

bool VER_XKQ_CodesDADSUTables()
{
    static const std::map<int, const char*> motifsDAbsence{
        {1, ""},     {4, "110"},  {5, "112"},  {6, "114"},  {7, "507"},  {8, "108"},  {9, "100"},
        {10, "113"}, {11, "110"}, {12, "501"}, {13, "200"}, {14, "203"}, {30, "413"}, {31, "401"},
        {32, "205"}, {33, "205"}, {34, "413"}, {35, "601"}, {36, "413"}, {37, "413"}, {38, "301"},
        {39, "602"}, {40, "413"}, {41, "501"}, {42, "501"}, {43, "106"}, {44, "113"}, {45, "113"},
        {46, "107"}, {47, "109"}, {48, "204"}, {49, "101"}, {51, "520"}, {52, "201"}, {53, "413"},
        {54, "501"}, {55, "413"}, {56, "413"}, {57, "413"}, {58, "413"}, {59, "413"}, {60, "413"},
        {61, "519"}, {62, "701"}, {63, "206"}};
    // The nature of the contract, when it changes, and the reason for which its period begins.
    static const std::map<int, std::pair<const char*, const char*>> natures{
        {1, {nullptr, "90"}}, {2, {nullptr, "90"}}, {27, {nullptr, "90"}}, {28, {nullptr, "90"}},
        {3, {nullptr, ""}},   {4, {nullptr, ""}},   {5, {nullptr, ""}},    {90, {nullptr, ""}},
        {6, {"02", "90"}},    {7, {"02", "90"}},    {8, {"02", "90"}},     {20, {"02", "90"}},
        {21, {"02", "90"}},   {24, {"02", ""}},     {25, {"02", "41"}},    {26, {"02", "40"}}};
    const auto numero = [](const F_TAB& code) { return code.TA_CodeDADSU.text().toInt(); };
    return chaqueCode(TypeTable::MotifAbsence,
                      [&](F_TAB& code) {
                          const auto nouveau = motifsDAbsence.find(numero(code));
                          if (nouveau != motifsDAbsence.end())
                              code.TA_CodeDADSU = nouveau->second;
                      }) &&
           chaqueCode(TypeTable::NatureContrat, [&](F_TAB& code) {
               const auto nature = natures.find(numero(code));
               if (nature == natures.end())
                   return;
               if (nature->second.first)
                   code.TA_CodeDADSU = nature->second.first;
               code.TA_Variable.CodeMotifDebutPer = nature->second.second;
           });
}

} // namespace ravo::upgrade
