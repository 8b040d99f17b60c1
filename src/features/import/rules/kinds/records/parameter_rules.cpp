// The sheets of parameters that a company has one of: those of the pay, of training, of skills and
// of working time.
#include "core/database/company/bases.h"
#include "core/database/file_set.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_BEN.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_CPA.h"
#include "core/datamodel/records/F_FORMATION.h"
#include "core/datamodel/records/F_PARFOR_ETA.h"
#include "core/datamodel/records/F_PARFOR_GCC.h"
#include "core/datamodel/records/F_PARFOR_GHR_PGEN.h"
#include "core/datamodel/records/F_PARFOR_PG.h"
#include "core/datamodel/records/F_PLAN.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/records/F_STAGE.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/payroll/calculation/item_cumuls.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/formulas.h"
#include "core/payroll/events/time_tables.h"
#include "core/payroll/parameters/code_forms.h"
#include "core/payroll/parameters/parameter_checks.h"
#include "core/payroll/skills/code_forms.h"
#include "core/runtime/plurals.h"
#include "core/runtime/texts.h"
#include "features/import/rules/kinds/records/record_rules.h"
#include "features/import/rules/report.h"

#include <QRegularExpression>

namespace ravo {

using namespace ErreurImportation;

namespace {

template <typename R>
bool exists()
{
    return hasRecord(SPREMIERE(openFile<R>(), 1));
}

// The alignment and the characters that fill a code, when the line gives others than the stored.
void putRemplissage(TMasqueCode& masque, const TMasqueCode& lue, const TMasqueCode& avant)
{
    if (lue.Justification != avant.Justification)
        masque.Justification = lue.Justification;
    for (const auto& [signe, lettre] : {std::pair(&TMasqueCode::_Numerique, 'E'),
                                        {&TMasqueCode::_Alphabetique, 'L'},
                                        {&TMasqueCode::_Alphanum, 'A'}}) {
        if (lue.*signe != avant.*signe && masque.Forme.text().contains(lettre))
            masque.*signe = lue.*signe;
    }
}

// False when the field holds no form. What the line leaves out of the mask follows from it.
bool putMasque(TMasqueCode& masque, const TMasqueCode& avant, int longueur)
{
    const TMasqueCode lue = masque;
    const QString forme = lue.Forme.text().trimmed().toUpper();
    masque = avant;
    if (forme != avant.Forme.text() && !setFormeDeCode(masque, forme, longueur))
        return false;
    putRemplissage(masque, lue, avant);
    return true;
}

} // namespace

bool completeParametres(FicheLue&)
{
    SocieteCourante->ChargeParametres();
    return true;
}

int verifySociete(FicheLue& ligne)
{
    F_PSC& societe = ligne.lue<F_PSC>();
    const auto pays = openFile<F_TAB>();
    if (!societe.PS_CodePays.isBlank() && societe.PS_Adr.Pays.isBlank() &&
        TABLE_ChercheCode(pays, TypeTable::Pays, societe.PS_CodePays))
        societe.PS_Adr.Pays = pays->TA_Intitule;
    for (const auto code : {&F_PSC::PS_CodeContactResponsable, &F_PSC::PS_CodeContactDUCS,
                            &F_PSC::PS_CodeContactDestCRE, &F_PSC::PS_CodeContactEmetExt})
        takeOneContact(ligne, code);
    return 0;
}

int verifyPlan(FicheLue& ligne)
{
    constexpr int longueur = 25;
    static const F_PLAN vide{};
    TMasqueCode& lue = ligne.lue<F_PLAN>().PLAN_Format_;
    const TMasqueCode& avant = (ligne.nouvelle() ? vide : ligne.avant<F_PLAN>()).PLAN_Format_;
    if (!lue.Forme.isBlank() && !putMasque(lue, avant, longueur))
        return FormeInvalide;
    const int plan = ligne.lue<F_PLAN>().PLAN_Code;
    const auto sections = openFile<F_CPA>();
    PrepareCleCompteAnalytique(sections, plan, "");
    return lue != avant && hasRecord(SCHERCHER(sections, 1)) && sections->CA_Plan == plan
               ? int(ParametreFige)
               : 0;
}

// --- Pay

// The year and the forms of the codes stay as they are once something depends on them. A line that
// gives other forms is taken for the rest.
int verifyParametresDePaie(FicheLue& ligne)
{
    constexpr int mois = 12;
    F_PAI& lue = ligne.lue<F_PAI>();
    if (ligne.nouvelle() || lue.PP_DebutAnnee < 1 || lue.PP_DebutAnnee > mois)
        return Valeur;
    const F_PAI& avant = ligne.avant<F_PAI>();
    if (lue.PP_DebutAnnee != avant.PP_DebutAnnee && hasRecord(SPREMIERE(openFile<F_SAL>(), 1)))
        return ParametreFige;
    lue.PP_FinAnnee = (lue.PP_DebutAnnee + mois - 2) % mois + 1;
    bool conservee = false;
    for (int masque = 1; masque <= NumeroMasque::Matricule; ++masque) {
        TMasqueCode& code = lue.PP_.Masque[masque - 1];
        const TMasqueCode& ancien = avant.PP_.Masque[masque - 1];
        const TMasqueCode lu = std::exchange(code, ancien);
        if (lu == ancien)
            continue;
        if (formeDesCodesFigee(masque)) {
            conservee = true;
            continue;
        }
        if (lu.Forme != ancien.Forme && !setFormeDesCodes(lue, masque, lu.Forme))
            return FormeInvalide;
        putRemplissage(code, lu, ancien);
    }
    const TMasqueCode& beneficiaires = avant.PP_Beneficiaire;
    if (!putMasque(lue.PP_Beneficiaire, beneficiaires, 10))
        return FormeInvalide;
    if (lue.PP_Beneficiaire != beneficiaires && exists<F_BEN>()) {
        lue.PP_Beneficiaire = beneficiaires;
        conservee = true;
    }
    if (conservee)
        ligne.avertit(FormeUtilisee);
    if ((ligne.donne(lue.PP_RapportTB) || ligne.donne(lue.PP_RapportTC)) && !tranchesEnOrdre(lue))
        return TranchesVides;
    if (const QStringList ecarts = plafondsSuspects(avant, lue); !ecarts.isEmpty())
        ligne.previent(programText(u"PPECAR").arg(ecarts.join(" ; ")));
    return 0;
}

namespace {

// The calculation rounds to these decimals: what has more changes.
void avertitArrondis(const FicheLue& ligne, const F_PAI& lue, const F_PAI& avant)
{
    for (const auto parametre :
         {&F_PAI::PP_NbDecimales_Montant, &F_PAI::PP_NbDecimales_Base, &F_PAI::PP_NbDecimales_Taux,
          &F_PAI::PP_NbDecimales_Nombre, &F_PAI::PP_NbDecimales_Constante}) {
        const int decimales = lue.*parametre;
        if (decimales == avant.*parametre)
            continue;
        const QStringList arrondies = valeursArrondies(parametre, decimales);
        if (!arrondies.isEmpty())
            ligne.previent(accordeEnNombre(programText(u"PPDECN").arg(decimales))
                               .arg(arrondies.size())
                               .arg(arrondies.first()));
    }
}

// A payslip and a model have room for so many lines.
void limitLignes(const FicheLue& ligne, F_PAI& lue, const F_PAI& avant)
{
    constexpr int place = 65000;
    const auto trop = [&](Int16 F_PAI::*brut, Int16 F_PAI::*cotisation, int tailleBrut,
                          int tailleCotisation, bool enService) {
        const auto reduit = [&](Int16 F_PAI::*champ) {
            return lue.*champ <= 0 || (enService && lue.*champ < avant.*champ);
        };
        return reduit(brut) || reduit(cotisation) ||
               tailleBrut * (lue.*brut) + tailleCotisation * (lue.*cotisation) > place;
    };
    if (!trop(&F_PAI::PP_MaxiBNSMod, &F_PAI::PP_MaxiCOTMod, 52, 136, exists<F_BMOD>()) &&
        !trop(&F_PAI::PP_MaxiBNSSal, &F_PAI::PP_MaxiCOTSal, 140, 496, exists<F_SAL>()) &&
        lue.PP_MaxiBNSMod <= lue.PP_MaxiBNSSal && lue.PP_MaxiCOTMod <= lue.PP_MaxiCOTSal)
        return;
    for (const auto champ : {&F_PAI::PP_MaxiBNSMod, &F_PAI::PP_MaxiCOTMod, &F_PAI::PP_MaxiBNSSal,
                             &F_PAI::PP_MaxiCOTSal})
        lue.*champ = (avant.*champ).get();
    ligne.avertit(MaximumRefuse);
}

bool putEnsemble(const QString& texte, BitSet<32>& standard, BitSet<32>& bis, BitSet<32>& utilis)
{
    if (texte.isEmpty())
        return true;
    const auto cumuls = nombresCites(texte, std::numeric_limits<std::int16_t>::max());
    if (!cumuls || std::ranges::count(*cumuls, int(CumulHorsClasse), BSEL_D_ClasseCumul) > 0)
        return false;
    EnsembleCumuls ensemble{};
    for (const int cumul : *cumuls)
        BSEL_D_AjouteCumulEnsemble(ensemble, cumul);
    standard = ensemble[0];
    bis = ensemble[1];
    utilis = ensemble[2];
    return true;
}

bool putHistoriques(const QString& texte, BitSet<4>& historiques)
{
    if (texte.isEmpty())
        return true;
    const auto genres = nombresCites(texte, 32);
    if (!genres)
        return false;
    historiques = {};
    for (const int genre : *genres) {
        if (genre > 0)
            historiques.set(genre);
    }
    return true;
}

} // namespace

// The texts of its line are lists of numbers: "0" is none.
int verifySuiteDesParametres(FicheLue& ligne)
{
    F_PAI& lue = ligne.lue<F_PAI>();
    if (ligne.nouvelle())
        return Valeur;
    if (std::max({lue.PP_NbDecimales_Montant, lue.PP_NbDecimales_Nombre, lue.PP_NbDecimales_Base,
                  lue.PP_NbDecimales_Taux, lue.PP_NbDecimales_Constante}) > mostDecimals)
        return HorsDesBornes;
    avertitArrondis(ligne, lue, ligne.avant<F_PAI>());
    limitLignes(ligne, lue, ligne.avant<F_PAI>());
    if (!putHistoriques(ligne.texte(1), lue.PP_HistoriquesAuto) ||
        !putHistoriques(ligne.texte(2), lue.PP_HistoriquesNon) ||
        !putEnsemble(ligne.texte(3), lue.PP_Part_CstAAjouter, lue.PP_Part_CstAAjouterBis,
                     lue.PP_Part_CstAAjouterUtilis) ||
        !putEnsemble(ligne.texte(4), lue.PP_Part_CstASoustraire, lue.PP_Part_CstASoustraireBis,
                     lue.PP_Part_CstASoustraireUtilis))
        return HorsDesBornes;
    int numero = 5;
    for (Int16* champ : {&lue.PP_EA_ASSEDIC_NbHeuresTrav, &lue.PP_EA_ASSEDIC_NbJours,
                         &lue.PP_EA_MALADIE_NbHReelles, &lue.PP_EA_MALADIE_NbHComplet}) {
        const QString code = ligne.texte(numero++);
        int cumul = *champ;
        if (const int refus = code.isEmpty() ? 0 : readCumul(code, cumul))
            return refus;
        *champ = cumul;
    }
    // The cumuls of each group, after the ones of the group before it: "59 81; 83"
    if (const QString variables = ligne.texte(9); !variables.isEmpty()) {
        auto& liste = lue.PP_VarPaie_;
        liste.Items = {};
        liste.NbItems = {};
        std::size_t place = 0;
        std::size_t groupe = 0;
        for (const QString& each : variables.split(u';')) {
            const auto cumuls = nombresCites(each, 256);
            if (!cumuls)
                return HorsDesBornes;
            for (const int cumul : *cumuls) {
                if (groupe == liste.NbItems.size() || place == std::size(liste.Items.bytes))
                    return Valeur;
                liste.Items.bytes[place++] = Byte(cumul);
                ++liste.NbItems[groupe];
            }
            ++groupe;
        }
    }
    for (const auto& mode : lue.PP_CalculEnvers_.Modes) {
        const auto rubriques = openFile<F_RUB>();
        PrepareCleRubrique(rubriques, mode.Rubrique);
        if (mode.Rubrique == 0)
            continue;
        if (!found(SCHERCHER(rubriques, 2)))
            return RubriqueInconnue;
        if (rubriques->RU_type != RubriqueBrut || sensDuCumul(rubriques, Cumul::NetAPayer) == 0)
            return PasUnBrut;
    }
    return 0;
}

// What counts as worked, absent, overtime, preset overtime or paid hours.
int verifyDefinitionDHeures(FicheLue& ligne)
{
    enum Definition { Travail, Absence, Supplementaires, Prerecuperees, Remunerees };
    static const QStringList codes{"HTRA", "HABS", "HSUP", "HPRE", "HREM"};
    enum Effet { Ajoute = 1, Neutre = 2, Retranche = 3 };
    constexpr int premierDesHeuresSup = 90;
    constexpr int dernierDesHeuresSup = 99;
    const int definition = int(codes.indexOf(ligne.texte(1).toUpper()));
    if (definition < 0)
        return DefinitionInconnue;
    int cumul = 0;
    if (const int refus = readCumul(ligne.texte(2), cumul))
        return refus;
    if (definition == Prerecuperees && (cumul < premierDesHeuresSup || cumul > dernierDesHeuresSup))
        return PasDesHeuresSup;
    const bool deuxEffets = definition == Supplementaires || definition == Prerecuperees;
    const int effet = ligne.texte(3).toInt();
    if (effet < Ajoute || effet > (deuxEffets ? Neutre : Retranche))
        return Valeur;

    F_PAI& lue = ligne.lue<F_PAI>();
    if (deuxEffets) {
        const bool dedans = (definition == Supplementaires) == (effet == Ajoute);
        BSEL_D_ModifieCumulEnsemble(lue.PP_DefHeuresSup.Ensembles, !dedans, cumul);
        return 0;
    }
    const int classe = BSEL_D_ClasseCumul(cumul);
    if (classe == CumulHorsClasse)
        return ElementInconnu;
    auto& definitions = definition == Travail   ? lue.PP_DefTotalHTrav_
                        : definition == Absence ? lue.PP_DefAbsence_
                                                : lue.PP_DefHeuresRemunerees_;
    definitions[classe].Plus.set(BSEL_D_IndiceCumul(cumul), effet == Ajoute);
    definitions[classe].Moins.set(BSEL_D_IndiceCumul(cumul), effet == Retranche);
    return 0;
}

// --- Training

namespace {

// The form of the codes of courses or of sessions, kept in separate fields.
struct FormeDeCodes {
    ShortString<10>& forme;
    Byte& longueur;
    char& numerique;
    char& alphanumerique;
    char& alphabetique;
    Byte& cadrage;

    TMasqueCode masque() const
    {
        return {longueur, forme.text(), numerique, alphanumerique, alphabetique, cadrage};
    }
    void put(const TMasqueCode& masque) const
    {
        forme = masque.Forme.text();
        longueur = masque.Longueur;
        numerique = masque._Numerique;
        alphanumerique = masque._Alphanum;
        alphabetique = masque._Alphabetique;
        cadrage = masque.Justification;
    }
};

FormeDeCodes formeDesStages(F_PARFOR_PG& fiche)
{
    auto& p = fiche.PF_.FORM_;
    return {p.FormatCodeStage,          p.LongueurCodeStage,      p.CodeStage_numerique,
            p.CodeStage_alphanumerique, p.CodeStage_alphabetique, p.CadrageCodeStage};
}

FormeDeCodes formeDesSessions(F_PARFOR_PG& fiche)
{
    auto& p = fiche.PF_.FORM_;
    return {p.FormatCodeFormation,     p.LongueurCodeFormation, p.CodeForm_numerique,
            p.CodeForm_alphanumerique, p.CodeForm_alphabetique, p.CadrageCodeFormation};
}

// The codes on file have the stored form.
int putForme(const FormeDeCodes& forme, const FormeDeCodes& avant, bool enService)
{
    constexpr int plusLongue = 10;
    TMasqueCode masque = forme.masque();
    if (!putMasque(masque, avant.masque(), plusLongue))
        return FormeInvalide;
    if (enService && masque != avant.masque())
        return ParametreFige;
    forme.put(masque);
    return 0;
}

} // namespace

int verifyParametresFormation(FicheLue& ligne)
{
    F_PARFOR_PG& fiche = ligne.lue<F_PARFOR_PG>();
    F_PARFOR_PG avant = ligne.nouvelle() ? F_PARFOR_PG() : ligne.avant<F_PARFOR_PG>();
    int refus = putForme(formeDesStages(fiche), formeDesStages(avant), exists<F_STAGE>());
    if (refus == 0)
        refus = putForme(formeDesSessions(fiche), formeDesSessions(avant), exists<F_FORMATION>());
    if (refus != 0)
        return refus;
    auto& lue = fiche.PF_.FORM_;
    if (lue.DerCloture >= lue.EnCours && lue.EnCours != 0)
        return OrdreDesDates;
    for (auto& dossier : lue.Dossiers) {
        if (dossier.IntituleDossier.isBlank()) {
            if (dossier.FormationInterne || dossier.FormationExterne || dossier.ControleElement)
                return DossierSansIntitule;
            dossier.EtapeControle.clear();
            continue;
        }
        bool known = dossier.EtapeControle.isBlank();
        for (const F_PARFOR_ETA& etape : records(openFile<F_PARFOR_ETA>(), 1))
            known |= etape.FE_.FORM_.CodeEtape == dossier.EtapeControle;
        if (!known)
            return EtapeInconnue;
    }
    return 0;
}

// --- Skills and working time: the codes that exist follow their form, if they fit it

namespace {

std::array<TMasqueCode*, 3> masquesDesCarrieres(F_PARFOR_GCC& fiche)
{
    auto& p = fiche.PGCC_.GCC_;
    return {&p.MasquePoste, &p.MasqueComp, &p.MasqueProfil};
}

} // namespace

int verifyParametresCarrieres(FicheLue& ligne)
{
    F_PARFOR_GCC avant = ligne.nouvelle() ? F_PARFOR_GCC() : ligne.avant<F_PARFOR_GCC>();
    const auto lus = masquesDesCarrieres(ligne.lue<F_PARFOR_GCC>());
    const auto anciens = masquesDesCarrieres(avant);
    for (std::size_t rang = 0; rang < lus.size(); ++rang) {
        if (!putMasque(*lus[rang], *anciens[rang], 10))
            return FormeInvalide;
        if (*lus[rang] != *anciens[rang] && !formeAcceptable(CodesCarriere(rang), *lus[rang]))
            return ParametreFige;
    }
    return 0;
}

bool completeParametresCarrieres(FicheLue& ligne)
{
    F_PARFOR_GCC avant = ligne.nouvelle() ? F_PARFOR_GCC() : ligne.avant<F_PARFOR_GCC>();
    const auto lus = masquesDesCarrieres(ligne.lue<F_PARFOR_GCC>());
    const auto anciens = masquesDesCarrieres(avant);
    for (std::size_t rang = 0; rang < lus.size(); ++rang) {
        if (*lus[rang] != *anciens[rang] && !recodeCarriere(CodesCarriere(rang), *lus[rang]))
            return false;
    }
    return completeParametres(ligne);
}

int verifyParametresTemps(FicheLue& ligne)
{
    constexpr int longueur = 13;
    auto& lus = ligne.lue<F_PARFOR_GHR_PGEN>().PG_.GHR_ParametresGeneraux.Affectations;
    const F_PARFOR_GHR_PGEN vide{};
    const auto& anciens = (ligne.nouvelle() ? vide : ligne.avant<F_PARFOR_GHR_PGEN>())
                              .PG_.GHR_ParametresGeneraux.Affectations;
    bool conservee = false;
    for (int rang = 0; rang < std::ssize(lus); ++rang) {
        if (!putMasque(lus[rang], anciens[rang], longueur))
            return FormeInvalide;
        if (lus[rang] != anciens[rang] && affectationADesCodes(rang) &&
            !elargitLaForme(anciens[rang].Forme, lus[rang].Forme)) {
            lus[rang] = anciens[rang];
            conservee = true;
        }
    }
    if (conservee)
        ligne.avertit(FormeUtilisee);
    return 0;
}

bool completeParametresTemps(FicheLue& ligne)
{
    const auto& lus = ligne.lue<F_PARFOR_GHR_PGEN>().PG_.GHR_ParametresGeneraux.Affectations;
    if (!ligne.nouvelle()) {
        const auto& anciens =
            ligne.avant<F_PARFOR_GHR_PGEN>().PG_.GHR_ParametresGeneraux.Affectations;
        for (int rang = 0; rang < std::ssize(lus); ++rang) {
            if (lus[rang] != anciens[rang] && affectationADesCodes(rang) &&
                !recodeAffectation(rang, lus[rang]))
                return false;
        }
    }
    return completeParametres(ligne);
}

} // namespace ravo
