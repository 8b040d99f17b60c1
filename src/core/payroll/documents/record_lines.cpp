#include "core/payroll/documents/record_lines.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/civility.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/records/F_CHOIX.h"
#include "core/datamodel/records/F_DESCOMP.h"
#include "core/datamodel/records/F_DIP.h"
#include "core/datamodel/records/F_ENF.h"
#include "core/datamodel/records/F_KES.h"
#include "core/datamodel/records/F_LANGUE_SALARIE.h"
#include "core/datamodel/records/F_MUL.h"
#include "core/datamodel/records/F_PER.h"
#include "core/datamodel/records/F_PREVOYANCE.h"
#include "core/datamodel/records/F_PREVOYANCESALARIE.h"
#include "core/datamodel/records/F_QUESTION.h"
#include "core/datamodel/records/F_REPONSE.h"
#include "core/datamodel/records/F_TABGCC.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/datamodel/tables/funds.h"
#include "core/datamodel/tables/table_types.h"
#include "core/forms/decimals.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/employees/fund_slots.h"
#include "core/payroll/staff/sub_files.h"
#include "core/runtime/amounts.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/texts.h"

namespace ravo {
namespace {

using Ligne = LigneDeFiche;
using Lignes = std::vector<Ligne>;

constexpr int tableSexe = 6204;
constexpr int tableReponse = 321;

QString yesNo(bool yes)
{
    return LibelleCodeTable(tableReponse, yes + 1);
}

QString skill(int type, const QString& code)
{
    const auto skills = openFile<F_TABGCC>();
    PrepareCleTableCompetences(*skills, type, code);
    return found(SCHERCHER(skills, 1)) ? skills->TCC_Intitule.text() : code;
}

QString titled(int type, const QString& code)
{
    const auto tables = openFile<F_TAB>();
    return !code.trimmed().isEmpty() && TABLE_ChercheCode(tables, type, code)
               ? tables->TA_Intitule.text()
               : code;
}

// His sub-records, without those that an unsaved edit has removed.
template <typename R, typename Describe>
Lignes subRecords(DossierSalarie& dossier, int kind, Describe describe)
{
    Lignes lines;
    const File<R> file = dossier.files().add<R>();
    for (const RecordNumber number :
         annexesDuSalarie(dossier, kind, dossier.salarie().SA_Matricule)) {
        if (number != 0 && found(readRecord(file, number)))
            lines.push_back(describe(*file));
    }
    return lines;
}

// The records of a file that begins with the matricule.
template <typename R, typename Describe>
Lignes ownRecords(DossierSalarie& dossier, Describe describe)
{
    Lignes lines;
    const File<R> file = dossier.files().add<R>();
    SVIDER(file);
    file->SA_Matricule = dossier.salarie().SA_Matricule;
    for (const R& record : recordsOf(file, 1, &R::SA_Matricule))
        lines.push_back(describe(record));
    return lines;
}

Ligne contract(const F_PREVOYANCESALARIE& each)
{
    const auto contracts = openFile<F_PREVOYANCE>();
    PrepareClePrevoyance(*contracts, each.CP_Code);
    const QString title =
        found(SCHERCHER(contracts, 1)) ? contracts->CP_Intitule.text() : QString();
    const std::optional<F_KES> fund = readCaisse(each.PS_Caisse);
    return {each.CP_Code.text() + ' ' + title, fund ? fund->KE_Intitule1.text() : QString(),
            each.PS_Reference, FormateDate(each.PS_DebutContrat)};
}

Lignes skills(DossierSalarie& dossier)
{
    enum { Acquise = 0, DuSalarie = 2 };
    constexpr int tableNiveaux = 339;
    Lignes lines;
    const auto file = dossier.files().add<F_DESCOMP>();
    const ShortString<10> matricule = dossier.salarie().SA_Matricule;
    PrepareCleDescriptionCompetence(*file, Acquise, DuSalarie, matricule, "");
    for (const F_DESCOMP& each :
         recordsOf(file, 1, &F_DESCOMP::CCC_TypeFiche, &F_DESCOMP::CCC_TypeEntite,
                   &F_DESCOMP::CCC_CodeEntite)) {
        lines.push_back({skill(0, each.CCC_Code),
                         LibelleCodeTable(tableNiveaux, each.CCC_Niveau + 1).trimmed(),
                         QString::number(each.CCC_Ponderation), FormateDate(each.CCC_Date)});
    }
    return lines;
}

QString answerText(const F_QUESTION& question, const F_REPONSE& answer)
{
    enum Type { Choix = 0, OuiNon = 1, Date = 3, Texte = 6 };
    switch (question.QUEST_TypeDeLaQuestion) {
    case Choix: {
        const auto choices = openFile<F_CHOIX>();
        PrepareCleChoix(*choices, question.QUEST_Code, int(answer.REP_REPONSE));
        return found(SCHERCHER(choices, 1)) ? choices->CHOIX_IntituleReponse.text() : QString();
    }
    case OuiNon:
        return yesNo(answer.REP_REPONSE != 0);
    case Date:
        return FormateDate(DayNumber(answer.REP_REPONSE));
    case Texte:
        return answer.REP_ReponseTexte;
    default:
        return formatAmount(
            answer.REP_REPONSE,
            decimalsNeeded(answer.REP_REPONSE, 2, parametresPaie().PP_NbDecimales_Constante));
    }
}

// What the company itself answered, which goes with each of its employees.
Lignes companyAnswers(const File<F_QUESTION>& questions, const File<F_REPONSE>& replies)
{
    const char* const code = "KELMCT0001";
    PrepareCleReponse(*replies, "", code);
    if (!found(SCHERCHER(replies, 1)) || replies->REP_ReponseTexte.isBlank())
        return {};
    PrepareCleQuestion(*questions, code);
    return {{found(SCHERCHER(questions, 2)) ? questions->QUEST_Intitule.text() : QString(code),
             replies->REP_ReponseTexte}};
}

Lignes answers(DossierSalarie& dossier)
{
    constexpr Byte aboutEmployee = 11;
    const auto replies = dossier.files().add<F_REPONSE>();
    const auto questions = dossier.files().add<F_QUESTION>();
    Lignes lines = companyAnswers(questions, replies);
    SVIDER(questions);
    questions->QUEST_NatureDeLaQuestion = aboutEmployee;
    for (const F_QUESTION& question :
         recordsOf(questions, 1, &F_QUESTION::QUEST_NatureDeLaQuestion)) {
        PrepareCleReponse(*replies, dossier.salarie().SA_Matricule, question.QUEST_Code);
        if (found(SCHERCHER(replies, 1)))
            lines.push_back({question.QUEST_Intitule, answerText(question, replies)});
    }
    return lines;
}

// The periods in the pension scheme of public employees.
Lignes publicPension(const F_RENSSAL& fiche)
{
    Lignes lines;
    for (const auto& each : fiche.FP_ZIRCANTEC_.Per_) {
        if (each.Debut == 0 && each.Fin == 0 && each.Duree == 0 && each.PlafondSecu == 0 &&
            each.Exercice == 0 && each.CTravail.isBlank() && each.CFonction.isBlank())
            continue;
        lines.push_back({FormateDate(each.Debut) + " - " + FormateDate(each.Fin),
                         QString::number(each.Duree),
                         titled(TypeTable::ConditionTravailIrcantec, each.CTravail),
                         titled(TypeTable::FonctionIrcantec, each.CFonction)});
    }
    return lines;
}

// In the order of the labels FICM01, FICM02....
Lignes missing(DossierSalarie& dossier)
{
    const F_RENSSAL& fiche = dossier.fiche();
    const auto& identite = fiche.FP_Identite_;
    const auto& poste = fiche.FP_Affectation_;
    const auto hasNone = [&](int cumul) {
        const F_CUMSAL* current = CSAL_X_Lire_Cum_sal(Get_PCumulSalarie(dossier), cumul);
        return !current ||
               (!current->VB_.ElementCum.isCode() && current->VB_.ElementCum.value() == 0);
    };
    const Lignes incompleteContracts =
        ownRecords<F_PREVOYANCESALARIE>(dossier, [](const F_PREVOYANCESALARIE& each) -> Ligne {
            return {each.PS_Caisse == 0 || each.PS_Reference.isBlank() ? "*" : ""};
        });
    const bool construction = parametresPaie().PP_DossierBTP;
    const bool lacks[] = {
        identite.Nom.isBlank(),
        identite.Prenom.isBlank(),
        identite.Civilite == civiliteMadame && identite.NomJeuneFille.isBlank(),
        departementDeNaissance(fiche).isEmpty(),
        fiche.FP_CodePays.isBlank(),
        numeroSecuComplet(fiche).isEmpty() || fiche.FP_Secu_.Cle.isBlank(),
        fiche.FP_Adr_.CodePostal.isBlank(),
        fiche.FP_Adr_.BureauDistributeur.isBlank() && fiche.FP_Adr_.Commune.isBlank(),
        fiche.FP_Affectation2_Convention.Convention.isBlank(),
        poste.EmploiOccupe.isBlank(),
        poste.Coefficient.isBlank() && poste.Indice.isBlank() && poste.Niveau.isBlank(),
        hasNone(fiche.FP_Salaire_.Type == 0 ? Cumul::HoraireContrat : Cumul::HoraireHebdomadaire),
        fiche.FP_DAS_.Taux_AT == 0,
        fiche.FP_Societe_.DateAnciennete == 0,
        construction && fiche.FP_InfosDADSU_.DateEntreeProf == 0,
        construction && fiche.FP_InfosDADSUBTP_.CodeMetier.isBlank(),
        std::ranges::count(incompleteContracts, Ligne{"*"}) > 0,
    };
    Lignes lines;
    for (std::size_t i = 0; i < std::size(lacks); ++i) {
        if (lacks[i])
            lines.push_back({programText(textKey(u"FICM", int(i) + 1, 2))});
    }
    return lines;
}

} // namespace

Lignes lignesDuSalarie(ListeDeFiche liste, DossierSalarie& dossier)
{
    switch (liste) {
    case ListeDeFiche::Enfants:
        return subRecords<F_ENF>(dossier, Annexe::Enfants, [](const F_ENF& each) -> Ligne {
            return {each.EF_Prenom.text() + ' ' + each.EF_Nom.text(),
                    FormateDate(each.EF_DateNaissance),
                    LibelleCodeTable(tableSexe, each.EF_Sexe + 1), yesNo(each.EF_ACharge)};
        });
    case ListeDeFiche::Employeurs:
        return subRecords<F_MUL>(dossier, Annexe::Employeurs, [](const F_MUL& each) -> Ligne {
            const TAdresseCourte& adresse = each.MU_Adr;
            return {each.MU_RaisonSocial,
                    QStringList{adresse.Rue1, adresse.Rue2, adresse.CodePostal, adresse.Commune,
                                titled(TypeTable::Pays, adresse.Pays)}
                        .join(' ')
                        .simplified(),
                    FormateDate(each.MU_DebutPeriodeEmploi) + " - " +
                        FormateDate(each.MU_FinPeriodeEmploi),
                    formatAmount(each.MU_MontantBrut)};
        });
    case ListeDeFiche::Permis:
        return subRecords<F_PER>(dossier, Annexe::Permis, [](const F_PER& each) -> Ligne {
            return {each.PE_Categorie, each.PE_No_Permis, FormateDate(each.PE_DateDObtention),
                    each.PE_Permanent ? QString() : FormateDate(each.PE_DateDExpiration)};
        });
    case ListeDeFiche::Langues:
        return subRecords<F_LANGUE_SALARIE>(
            dossier, Annexe::Langues, [](const F_LANGUE_SALARIE& each) -> Ligne {
                return {skill(0, each.TCC_CodeCompetence), TextePratiqueLangue(each.LA_Pratique)};
            });
    case ListeDeFiche::Diplomes:
        return subRecords<F_DIP>(dossier, Annexe::Diplomes, [](const F_DIP& each) -> Ligne {
            return {each.DI_Intitule, each.DI_Ecole, FormateDate(each.DI_DateObtention)};
        });
    case ListeDeFiche::Prevoyance: {
        Lignes lines = ownRecords<F_PREVOYANCESALARIE>(dossier, contract);
        for (const F_RATTACHEMENTCAISSE& each : rattachementsDuSalarie(dossier.fiche()))
            lines.push_back(
                {each.RC_Intitule, nomDeLaCaisse(each.KE_Caisse), each.RC_NumRattachement});
        return lines;
    }
    case ListeDeFiche::Competences:
        return skills(dossier);
    case ListeDeFiche::Manques:
        return missing(dossier);
    case ListeDeFiche::RetraitePublique:
        return publicPension(dossier.fiche());
    default:
        return answers(dossier);
    }
}

QString TextePratiqueLangue(int pratique)
{
    const QStringList mots = programText(u"SALPRA").split(';');
    QStringList retenus;
    for (int bit = 0; bit < mots.size(); ++bit) {
        if (pratique >> bit & 1)
            retenus << mots[bit];
    }
    return retenus.join(", ");
}

} // namespace ravo
