#include "features/dadsu/rules/file/declaration_file.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company_folders.h"
#include "core/datamodel/employee/civility.h"
#include "core/datamodel/helpers/identifiers.h"
#include "core/datamodel/histories/histories.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/records/F_ETC.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_KES.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/tables/funds.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/documents/employee_dossier.h"
#include "core/payroll/employees/former_employer.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/employees/working_time.h"
#include "core/platform/paths.h"
#include "core/platform/staged_file.h"
#include "core/runtime/amounts.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/dates.h"
#include "core/runtime/latin1.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"
#include "features/dadsu/rules/parameters.h"
#include "features/dadsu/rules/records/F_TDU_BENEFICIAIRE.h"
#include "features/dadsu/rules/records/F_TDU_DECLARATION.h"
#include "features/dadsu/rules/records/F_TDU_ENTETE.h"
#include "features/dadsu/rules/records/F_TDU_ETABLISSEMENT.h"
#include "features/dadsu/rules/records/F_TDU_ORGANISME.h"
#include "features/dadsu/rules/records/F_TDU_PERIODE.h"
#include "features/dadsu/rules/records/F_TDU_SALARIE.h"

#include <QFileInfo>
#include <QRegularExpression>
#include <map>
#include <set>

namespace ravo {
namespace {

// A code table's texts read "NN - label".
bool isInTable(int table, const QString& code)
{
    constexpr int letters = 26;
    for (int rank = 1; rank <= letters; ++rank) {
        if (LibelleCodeTable(table, rank).startsWith(code + " - "))
            return true;
    }
    return false;
}

// Where to type what a payslip does without, and this declaration asks for.
QString placeOf(const QString& rubric)
{
    static const std::map<QString, QString> places = {
        {"S10.G01.00.003.010", "« Code postal », Paramètres › Société."},
        {"S20.G01.00.009.010", "« Code postal », Paramètres › Société."},
        {"S80.G01.00.003.010", "« Code postal » de l'établissement."},
        {"S30.G01.00.008.010", "« Code postal », page Coordonnées de sa fiche."},
        {"S30.G01.00.011", "« Département », page État civil de sa fiche."},
        {"S41.G01.00.002.001", "« Type d'entrée », page Entrée et sortie de sa fiche."},
        {"S41.G01.00.004.001", "« Motif » du départ, page Entrée et sortie de sa fiche, ou dans "
                               "l'historique des entrées et des départs."},
        {"S41.G01.00.010", "« Emploi occupé », page Poste de sa fiche."},
        {"S41.G01.00.011.001", "« Code PCS », page DADS-U de sa fiche."},
        {"S41.G01.00.012.001",
         "« Nature », page Contrat de sa fiche, ou la « Déclaration annuelle » "
         "de cette nature (Paramètres › Tables › Natures de contrat)."},
        {"S41.G01.00.016",
         "« Identifiant (IDCC) » de sa convention collective ; s'il n'en a pas, « Convention "
         "collective » de l'établissement, ou page Poste de sa fiche."},
    };
    const auto place = places.find(rubric);
    return place == places.end() ? QString() : place->second;
}

class Control {
public:
    Control(const BaseDADSU& base, int declaration, int genre) : rubrics_(genre)
    {
        result_.lu =
            walkDeclaration(base, declaration, [this](const FicheDADSU& fiche) { check(fiche); });
        if (!empty_ && !declareQuelquUn(base, declaration))
            add({}, "La déclaration ne contient personne : vérifiez la période et les salariés "
                    "choisis, puis préparez-la à nouveau.");
        const bool pensions = genre == GenreDADSU::Complete || genre == GenreDADSU::Institutions;
        if ((genre == GenreDADSU::Retraite || (pensions && withoutPension_)) &&
            !checkPensionFunds())
            std::ranges::move(pensionAnomalies_, std::back_inserter(result_.anomalies));
        if (rubrics_.isEmpty())
            add({}, "Le fichier des rubriques KelmDadsuReglesMetiers.xml est absent ou illisible.");
        if (paidPeriods_ > 0 && paidPeriods_ == withoutBase_)
            add({}, "Aucune rubrique de paie ne déclare la base brute de Sécurité sociale : cochez "
                    "les montants déclarés dans les rubriques, puis préparez à nouveau la "
                    "déclaration.");
        else
            std::ranges::move(baseAnomalies_, std::back_inserter(result_.anomalies));
        result_.nonDeclares.removeDuplicates();
    }

    ControleDADSU result() && { return std::move(result_); }

private:
    void add(const LigneDADSU& line, const QString& message)
    {
        result_.anomalies.push_back({who_, line.rubrique ? line.rubrique->Identifiant : QString(),
                                     line.rubrique ? line.rubrique->Libelle : QString(), message});
    }

    void check(const FicheDADSU& fiche)
    {
        who_ = fiche.qui;
        const auto lines = rubrics_.lignes(fiche);
        const auto* dated = fiche.en<F_TDU_PERIODE>();
        const QString when = dated ? " dans la période du " + FormateDate(dated->Debut) : QString();
        for (const LigneDADSU& line : lines)
            checkLine(line, when);
        for (const QString& title : rubrics_.nonDeclares(fiche))
            result_.nonDeclares << QString::fromUtf8(fiche.table->table.title) + " : " + title;

        if (const auto* employee = fiche.en<F_TDU_SALARIE>())
            checkEmployee(*employee);
        else if (const auto* period = fiche.en<F_TDU_PERIODE>())
            checkPeriod(*period);
        else if (const auto* organisme = fiche.en<F_TDU_ORGANISME>())
            checkOrganisation(*organisme);
        else if (const auto* heading = fiche.en<F_TDU_ENTETE>())
            checkHeading(*heading);
        else if (const auto* site = fiche.en<F_TDU_ETABLISSEMENT>())
            checkSiret(site->SIREN, site->NIC);
        else if (const auto* paid = fiche.en<F_TDU_BENEFICIAIRE>(); paid && !paid->SIREN.isBlank())
            checkSiret(paid->SIREN, paid->NIC);
    }

    // `when` says which of his periods it is about.
    void checkLine(const LigneDADSU& line, const QString& when)
    {
        const TCustomTableRubrique& rubric = *line.rubrique;
        if (line.valeur.isEmpty()) {
            const QString place = placeOf(rubric.Identifiant);
            if (rubric.Obligatoire)
                add(line, place.isEmpty()
                              ? QString("La rubrique est obligatoire, et vide%1.").arg(when)
                              : QString("Obligatoire, et vide%1 : %2").arg(when, place));
            return;
        }
        if (rubric.ValeurG > 0 && line.valeur.size() > rubric.ValeurG)
            add(line,
                QString("« %1 » dépasse %2 caractères.").arg(line.valeur).arg(rubric.ValeurG));
        if (!rubric.FiltreCaracteres.isEmpty() &&
            !QRegularExpression("^[" + rubric.FiltreCaracteres + "]*$")
                 .match(line.valeur)
                 .hasMatch())
            add(line, QString("« %1 » contient un caractère interdit.").arg(line.valeur));
        if (rubric.NumeroTable != 0 && !isInTable(rubric.NumeroTable, line.valeur))
            add(line, QString("Le code « %1 » est inconnu.").arg(line.valeur));
    }

    // Whoever pays one that has no code is declared without a pension scheme, unless the company
    // knows a single one. A site that has none of its own takes the fund's. Answers whether one is
    // missing.
    bool checkPensionFunds()
    {
        if (!seuleRetraiteComplementaire().isEmpty())
            return false;
        const std::size_t before = result_.anomalies.size();
        std::map<int, QStringList> sites; // those without, for each fund that has sites
        for (const F_ETC& rattachement : records(openFile<F_ETC>(), 2)) {
            QStringList& missing = sites[rattachement.EC_NoCaisse];
            if (rattachement.EC_OrgDestin.isBlank())
                missing << rattachement.ET_Code.text().trimmed();
        }
        for (const F_KES& caisse : records(openFile<F_KES>(), 1)) {
            const auto known = sites.find(caisse.KE_Code);
            const bool isTold = known != sites.end() && known->second.isEmpty();
            if (caisse.KE_NatureOrganisme != NatureCaisse::Retraite ||
                !caisse.KE_OrgDestin.isBlank() || isTold)
                continue;
            const QString where =
                known == sites.end() ? QString()
                                     : QString(" (établissement %1)").arg(known->second.join(", "));
            add({}, QString("Caisse %1%2 : l'organisme destinataire manque, et la retraite de ses "
                            "salariés n'est pas déclarée. Choisissez-le dans Paramètres › Caisses "
                            "de cotisation, à la page Déclaration annuelle de la caisse : A0001 "
                            "pour l'AGIRC-ARRCO.")
                        .arg(caisse.KE_Intitule1.text().trimmed(), where));
        }
        return result_.anomalies.size() > before;
    }

    // The code may have been given since the declaration was made.
    void checkOrganisation(const F_TDU_ORGANISME& organisme)
    {
        if (organisme.Organisme != organismeParDefaut)
            return;
        withoutPension_ = true;
        if (paysPension())
            pensionAnomalies_.push_back(
                {who_,
                 {},
                 {},
                 "Ses bulletins cotisent à une caisse de retraite, et il est déclaré "
                 "sans elle. Vérifiez l'organisme destinataire de la caisse, puis "
                 "préparez à nouveau la déclaration."});
    }

    // By his payslips of the period. An unpaid leave may keep its insurance, whose employer's share
    // is taxed.
    bool hasGrossPay()
    {
        HistoriqueDePaie paie;
        paie.read(salarie_.salarie(), period_);
        gardeLaPaieDIci(paie, salarie_.fiche());
        return std::ranges::any_of(paie.bulletins(), [](const BulletinPaye& each) {
            const auto gross = each.cumuls.find(Cumul::Brut);
            return gross != each.cumuls.end() && gross->second != 0;
        });
    }

    // By his closed payslips of the period.
    bool paysPension()
    {
        const auto lines = salarie_.files().add<F_HCOT>();
        SVIDER(lines);
        lines->SA_No_Salarie = salarie_.salarie().SA_No_Salarie;
        for (const F_HCOT& line : recordsOf(lines, 1, &F_HCOT::SA_No_Salarie)) {
            if (line.HC_Date >= period_.debut && line.HC_Date <= period_.fin &&
                line.HC_Montant_Salarial + line.HC_Montant_Patronal != 0 &&
                pensionItems_.contains(line.HC_Rubrique))
                return true;
        }
        return false;
    }

    static std::set<int> pensionItems()
    {
        std::set<int> funds, items;
        for (const F_KES& caisse : records(openFile<F_KES>(), 1)) {
            if (caisse.KE_NatureOrganisme == NatureCaisse::Retraite)
                funds.insert(caisse.KE_Code);
        }
        for (const F_RUB& item : records(openFile<F_RUB>(), 1)) {
            if (item.RU_type == RubriqueCotisation && funds.contains(item.RU_Caisse))
                items.insert(item.RU_Rubrique);
        }
        return items;
    }

    void checkSiret(const QString& siren, const QString& nic)
    {
        if (!PRG_X_SIRETValide(siren + nic))
            add({}, QString("Le SIRET %1 %2 n'est pas valide.").arg(siren, nic));
    }

    void checkHeading(const F_TDU_ENTETE& heading)
    {
        checkSiret(heading.Siege_SIREN, heading.Siege_NIC);
        empty_ = heading.TypeDeclaration == "55";
    }

    void checkEmployee(const F_TDU_SALARIE& employee)
    {
        lastEnd_ = 0;
        salarie_.readNumero(int(employee.NumeroSalarie));
        const QString nir = employee.NIR;
        if (nir.endsWith("999999999999") || nir.isEmpty())
            return; // waiting for his number
        const auto& secu = salarie_.fiche().FP_Secu_;
        const bool known = secu.Numero == nir;
        if (nir.size() != 13 || contreditNaissance(employee.DateNaissance, nir) ||
            (known && !PRG_X_VerifieCleNIR(nir, secu.Cle)))
            add({}, QString("Le numéro de sécurité sociale %1 est faux : il ne correspond pas à sa "
                            "clé ou à la date de naissance.")
                        .arg(nir));
        else if (contreditCivilite(employee.Civilite == "1", nir))
            add({}, programText(u"SAICIV"));
    }

    void checkPeriod(const F_TDU_PERIODE& period)
    {
        period_ = {period.Debut, period.Fin};
        const QString from = FormateDate(period.Debut);
        // What was paid after he had left takes no time.
        if (period.MotifDebut != "095") {
            if (period.Fin < period.Debut || (lastEnd_ != 0 && period.Debut <= lastEnd_))
                add({}, QString("La période du %1 chevauche la précédente, ou finit avant de "
                                "commencer.")
                            .arg(from));
            lastEnd_ = period.Fin;
        }
        if (period.RisqueAT == "99999")
            add({}, QString("Période du %1 : le taux d'accident du travail manque. Choisissez-le "
                            "dans la fiche du salarié, et saisissez-le dans l'établissement.")
                        .arg(from));
        checkWorkingTime(period);
        checkStatus(period);
        if ((period.NetImposable == 0 && period.BaseFiscale == 0) ||
            (period.BaseBrute == 0 && !hasGrossPay()))
            return;
        ++paidPeriods_;
        if (period.BaseBrute != 0)
            return;
        ++withoutBase_;
        baseAnomalies_.push_back(
            {who_, {}, {}, QString("Période du %1 : paie sans base brute déclarée.").arg(from)});
    }

    // Few agreements call a worker an employee, or the reverse, as that of the ambulances does.
    // Declarations were accepted so for years.
    void checkStatus(const F_TDU_PERIODE& period)
    {
        struct Metier {
            const char* codes;
            const char* nom;
            std::set<QString> statuts, conventions; // that contradict it
        };
        static const Metier metiers[] = {{"6", "ouvrier", {"02"}, {"06"}},
                                         {"5", "employé", {"01"}, {"07"}},
                                         {"37", "cadre", {"01", "02"}, {"06", "07"}},
                                         {"38", "cadre", {"01", "02"}, {"06", "07"}}};
        const QString pcs = period.CodePCS;
        for (const Metier& metier : metiers) {
            if (pcs.startsWith(metier.codes) &&
                (metier.statuts.contains(period.StatutProfessionnel.text().trimmed()) ||
                 metier.conventions.contains(period.CategorieConvention))) {
                add({},
                    QString("À vérifier, période du %1 : son code PCS %2 est celui d'un %3, ses "
                            "statuts disent autre chose. Si sa convention collective le classe "
                            "ainsi, laissez-les. Sinon, corrigez sans historique « Statut "
                            "professionnel » et « Statut conventionnel » (page Poste de sa fiche, "
                            "ou pour plusieurs salariés « Modification globale des fiches », page "
                            "Statut) ou « Code PCS » (page DADS-U), puis préparez à nouveau la "
                            "déclaration.")
                        .arg(FormateDate(period.Debut), pcs, metier.nom));
                result_.anomalies.back().refusee = false;
            }
        }
    }

    // Against the hours that his contract had at the end of the period.
    void checkWorkingTime(const F_TDU_PERIODE& period)
    {
        const bool partial = period.Activite == "02";
        if (!partial && period.Activite != "01")
            return;
        F_RENSSAL fiche = salarie_.fiche();
        ValeursSalaire salaire =
            readValeursDuContrat(Get_PCumulSalarie(salarie_), fiche.FP_Salaire_.Type).salaire;
        const Operand actuel = salaire.HoraireBase;
        HST_RestaureALaDate(salarie_, fiche, addDays(period.Fin, -1),
                            EnsembleHistoriques().set(TypeHistorique::Salaire), &salaire);
        ContexteEvaluation contexte(salarie_);
        const double heures = CALCCST_CalculUneConstante(contexte, salaire.HoraireBase);
        if (heures <= 0 || partial == estATempsPartiel(contexte, fiche, heures))
            return;
        // His record says what he does now.
        const bool former =
            estATempsPartiel(contexte, salarie_.fiche(),
                             CALCCST_CalculUneConstante(contexte, actuel)) == partial;
        add({},
            QString("Période du %1 : %2 heures par mois, déclarées à temps %3. Corrigez %4, puis "
                    "préparez à nouveau la déclaration.")
                .arg(FormateDate(period.Debut), formatAmount(heures), partial ? "partiel" : "plein",
                     former ? "« Activité » de cette période dans ses historiques (DADS-U)"
                            : "« Exercice du travail » dans la fiche du salarié"));
    }

    const RubriquesDADSU rubrics_;
    DossierSalarie salarie_;
    ControleDADSU result_;
    QString who_;
    DayNumber lastEnd_ = 0;
    bool empty_ = false; // on purpose
    Periode period_;
    const std::set<int> pensionItems_ = pensionItems();
    bool withoutPension_ = false;
    int paidPeriods_ = 0;
    int withoutBase_ = 0;
    std::vector<AnomalieDADSU> baseAnomalies_, pensionAnomalies_;
};

std::optional<F_TDU_DECLARATION> lisDeclaration(const BaseDADSU& base, int id)
{
    const auto declarations = base.fichier<F_TDU_DECLARATION>();
    PrepareCleDeclarationDADSU(declarations, id);
    return found(SCHERCHER(declarations, 1)) ? std::optional(*declarations) : std::nullopt;
}

} // namespace

ControleDADSU checkDeclaration(const BaseDADSU& base, int declaration)
{
    const auto known = lisDeclaration(base, declaration);
    return known ? Control(base, declaration, known->Genre).result() : ControleDADSU();
}

const char* refusDeTransfert(int genre)
{
    return genre == GenreDADSU::Conges || genre == GenreDADSU::Mensuelle ||
                   genre == GenreDADSU::Assurances
               ? "Cette déclaration se consulte et s'imprime, mais ne se transfère pas : les "
                 "rubriques que son destinataire attend ne sont pas connues du programme."
               : nullptr;
}

QString cheminFichierDADSU(const BaseDADSU& base, int declaration)
{
    const auto entetes = base.fichier<F_TDU_ENTETE>();
    PrepareCleEnteteDADSU(entetes, declaration);
    const bool known = found(SCHERCHER(entetes, 1));
    return productPath("TRANSFERT/") +
           ConvertitCasse(QFileInfo(DonneNomBaseSansExtension()).fileName()) + "-DADSU-" +
           QString("%1-%2.TXT")
               .arg(known ? toQDate(entetes->FinPeriode).year() : 0)
               .arg(declaration);
}

QString writeFichierDADSU(const BaseDADSU& base, int declaration, const QString& chemin)
{
    const auto known = lisDeclaration(base, declaration);
    if (!known)
        return "La déclaration n'existe plus.";
    const RubriquesDADSU rubrics(known->Genre);
    StagedFile file(chemin);
    int count = 0;
    const auto write = [&](const QString& rubric, const QString& value) {
        file.write((rubric + ",'" + enLatin1(value) + "'\r\n").toLatin1());
        ++count;
    };
    const bool whole = walkDeclaration(base, declaration, [&](const FicheDADSU& fiche) {
        for (const LigneDADSU& line : rubrics.lignes(fiche)) {
            if (!line.valeur.isEmpty())
                write(line.rubrique->Identifiant, line.valeur);
        }
    });
    if (!whole)
        return "La déclaration n'a pas pu être lue entièrement.";
    constexpr int linesOfTheTotal = 2;
    write("S90.G01.00.001", QString::number(count + linesOfTheTotal));
    write("S90.G01.00.002", "1");
    return file.publish() ? QString() : file.failure();
}

} // namespace ravo
