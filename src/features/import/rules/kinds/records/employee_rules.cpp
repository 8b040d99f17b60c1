// What hangs on an employee: children, diplomas, skills, provident contracts.
#include "core/database/company/bases.h"
#include "core/database/file_set.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/helpers/modification_stamp.h"
#include "core/datamodel/histories/histories.h"
#include "core/datamodel/records/F_DESCOMP.h"
#include "core/datamodel/records/F_DIP.h"
#include "core/datamodel/records/F_ENF.h"
#include "core/datamodel/records/F_ENTREVAL.h"
#include "core/datamodel/records/F_LANGUE_SALARIE.h"
#include "core/datamodel/records/F_PER.h"
#include "core/datamodel/records/F_PREVOYANCE.h"
#include "core/datamodel/records/F_PREVOYANCESALARIE.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/records/F_TABGCC.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/skills/interviews.h"
#include "core/payroll/staff/provident.h"
#include "core/payroll/staff/skill_lines.h"
#include "core/payroll/staff/sub_files.h"
#include "core/runtime/calendar.h"
#include "core/runtime/text_forms.h"
#include "features/import/rules/kinds/records/record_rules.h"
#include "features/import/rules/report.h"

namespace ravo {

using namespace ErreurImportation;

namespace {

// The records that hang on an employee all start as F_ENF does.
struct DebutAnnexe {
    RecordPosition NoEnreg;
    ShortString<10> SA_Matricule;
    Byte numero;
};

DebutAnnexe& debutDe(RecordBytes fiche)
{
    return *reinterpret_cast<DebutAnnexe*>(fiche.data());
}

// TCC_TypeCompetence of the skill that each kind proves
const std::map<int, int> competences = {{Annexe::Langues, GenreDeCompetence::Langue},
                                        {Annexe::Permis, GenreDeCompetence::Permis},
                                        {Annexe::Diplomes, GenreDeCompetence::Diplome}};

// Blank when it proves none.
ShortString<10> competenceDe(int genre, RecordBytes fiche)
{
    switch (genre) {
    case Annexe::Langues:
        return ficheDe<F_LANGUE_SALARIE>(fiche).TCC_CodeCompetence;
    case Annexe::Permis:
        return ficheDe<F_PER>(fiche).TCC_CodeCompetence;
    case Annexe::Diplomes:
        return ficheDe<F_DIP>(fiche).TCC_CodeCompetence;
    default:
        return {};
    }
}

// A line that gives no number is another record, unless he has one that says the same.
int numberAnnexe(int genre, FicheLue& ligne)
{
    DebutAnnexe& annexe = debutDe(ligne.fiche);
    const QString matricule = annexe.SA_Matricule;
    const RecordFile file = DonneFichierAnnexe(ligne.owner, genre);
    const FieldDescription& nom =
        *std::ranges::find_if(file.table().fields, [&](const FieldDescription& field) {
            return field.offset > offsetof(DebutAnnexe, numero) &&
                   fieldValue(file.buffer(), field).isText();
        });
    for (const RecordNumber position : annexesDuSalarie(ligne.owner, genre, matricule)) {
        if (!found(readRecord(file, position)))
            continue;
        bool same = true;
        for (std::size_t i = sizeof(DebutAnnexe); i < ligne.fiche.size(); ++i)
            same &= ligne.donnes[i] == 0 || ligne.fiche[i] == file.buffer()[i];
        if (same)
            return FicheEnregistree;
        const QString sien = fieldValue(file.buffer(), nom).text();
        if (!isBlank(sien) && foldText(sien) == foldText(fieldValue(ligne.fiche, nom).text()))
            return AnnexeSansNumero;
    }
    annexe.numero = Byte(prochainOrdreAnnexe(ligne.owner, genre, matricule));
    return 0;
}

// As on its form.
void commenceAnnexe(int genre, FicheLue& ligne)
{
    if (genre == Annexe::Enfants) {
        F_ENF enfant{};
        const auto salaries = ligne.owner.files().add<F_SAL>();
        const bool known = found(ChercheSalarie(salaries, ligne.lue<F_ENF>().SA_Matricule));
        commenceEnfant(enfant, known ? salaries->SA_Nom.text() : QString());
        ligne.complete(enfant);
    } else if (genre == Annexe::Permis) {
        F_PER permis{};
        commencePermis(permis);
        permis.PE_Permanent = ligne.lue<F_PER>().PE_DateDExpiration == 0;
        ligne.complete(permis);
    }
}

} // namespace

int verifyAnnexe(int genre, FicheLue& ligne)
{
    const auto& annexe = debutDe(ligne.fiche);
    const auto type = competences.find(genre);
    if (type != competences.end()) {
        const ShortString<10> code = competenceDe(genre, ligne.fiche);
        const auto codes = openFile<F_TABGCC>();
        PrepareCleTableCompetences(codes, 0, code);
        if (!code.isBlank() && found(SCHERCHER(codes, 1)) &&
            codes->TCC_TypeCompetence != type->second)
            return AutreCompetence;
    }
    if (annexe.numero == 0) {
        if (const int erreur = numberAnnexe(genre, ligne))
            return erreur;
    }
    if (ligne.nouvelle())
        commenceAnnexe(genre, ligne);
    return annexe.numero >= 1 && annexe.numero <= maximumAnnexes(genre) ? 0 : int(NumeroAnnexe);
}

bool completeAnnexe(int genre, FicheLue& ligne)
{
    const auto& annexe = debutDe(ligne.fiche);
    const ShortString<10> prouvee = competenceDe(genre, ligne.fiche);
    const DayNumber obtention = genre == Annexe::Permis     ? ligne.lue<F_PER>().PE_DateDObtention
                                : genre == Annexe::Diplomes ? ligne.lue<F_DIP>().DI_DateObtention
                                                            : Day();
    if (!prouvee.isBlank() && (ligne.nouvelle() || competenceDe(genre, ligne.stockee) != prouvee) &&
        !proveCompetence(annexe.SA_Matricule, prouvee, competences.at(genre), obtention, 0))
        return false;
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
    raiseDeclared(*fiches, genre);
    return written(SMODIFIER(fiches));
}

int verifyCompetence(FicheLue& ligne)
{
    constexpr int profils = 2;
    const F_DESCOMP& description = ligne.lue<F_DESCOMP>();
    const auto codes = ligne.owner.files().add<F_TABGCC>();
    PrepareCleTableCompetences(codes, Byte(description.CCC_TypeFiche == profils),
                               description.CCC_Code);
    if (!found(SCHERCHER(codes, 1)))
        return CompetenceInconnue;
    if (ligne.nouvelle()) {
        F_DESCOMP selonSonCode{};
        selonSonCode.CCC_Ponderation = 1;
        selonSonCode.CCC_Commentaire = codes->TCC_Commentaire;
        if (description.CCC_TypeEntite == ProprietaireCompetences::Salarie)
            selonSonCode.CCC_Date = DonneDateDuJour();
        ligne.complete(selonSonCode);
    }
    return 0;
}

int verifyEntretien(FicheLue& ligne)
{
    const auto salaries = ligne.owner.files().add<F_SAL>();
    if (ligne.nouvelle() && found(ChercheSalarie(salaries, ligne.lue<F_ENTREVAL>().SA_Matricule)))
        ligne.complete(entretienPropose(*salaries));
    return 0;
}

bool completeEntretien(FicheLue& ligne)
{
    return followEntretien(*ligne.owner.files().add<F_ENTREVAL>(),
                           ligne.nouvelle() ? F_ENTREVAL() : ligne.avant<F_ENTREVAL>());
}

// The base is one of those of the contract's nature.
int verifyPrevoyance(FicheLue& ligne)
{
    F_PREVOYANCE& contrat = ligne.lue<F_PREVOYANCE>();
    if (contrat.CP_Base.isBlank()) {
        if (ligne.nouvelle() && contrat.CP_NatureDuContrat != NatureRetraiteSupplementaire)
            contrat.CP_Base = basePrevoyanceParDefaut;
        return 0;
    }
    contrat.CP_Base = codeDeTable(TypeTable::BaseContratSocial)(contrat.CP_Base);
    return readBasePrevoyance(contrat.CP_NatureDuContrat, contrat.CP_Base) ? 0 : int(BaseInconnue);
}

int verifyContratSalarie(FicheLue& ligne)
{
    F_PREVOYANCESALARIE& contrat = ligne.lue<F_PREVOYANCESALARIE>();
    const std::optional<F_PREVOYANCE> modele = readContratPrevoyance(contrat.CP_Code);
    if (!modele)
        return ContratInconnu;
    if (!contrat.PS_Base.isBlank()) {
        contrat.PS_Base = codeDeTable(TypeTable::BaseContratSocial)(contrat.PS_Base);
        if (!readBasePrevoyance(modele->CP_NatureDuContrat, contrat.PS_Base)) {
            contrat.PS_Base = modele->CP_Base;
            ligne.avertit(BaseInconnue);
        }
    }
    // What the line leaves out is the company's contract.
    if (ligne.nouvelle()) {
        F_PREVOYANCESALARIE defauts{};
        takeOverContrat(*modele, defauts);
        defauts.PS_Population = modele->CP_Population;
        defauts.PS_ModiFiche_ = modificationActuelle();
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
    return contrats.modify(ligne.avant<F_PREVOYANCESALARIE>(), contrat,
                           EffetPrevoyance{HST_DonneDateEffet(fiche)}) &&
           contrats.PREVOYANCE_ValideContrats(false);
}

} // namespace ravo
