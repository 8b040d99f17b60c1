#include "features/dadsu/rules/file/declaration_import.h"

#include "core/database/company/bases.h"
#include "core/database/read_guard.h"
#include "core/database/transaction.h"
#include "core/datamodel/binder/standard_binder.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/helpers/identifiers.h"
#include "core/datamodel/records/F_COL.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/datamodel/tables/lookups.h"
#include "core/datamodel/tables/table_types.h"
#include "core/forms/input_masks.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/employees/new_employee.h"
#include "core/payroll/staff/employee_edit.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/text_forms.h"
#include "core/session/rights.h"
#include "features/dadsu/rules/file/rubric_rules.h"

#include <QFile>
#include <QRegularExpression>

namespace ravo {
namespace {

struct Rubric {
    QString id;
    QString value;
    int line = 0;
};
using Block = std::vector<Rubric>;

QString valueIn(const Block& block, const char* id)
{
    const auto rubric = std::ranges::find(block, id, &Rubric::id);
    return rubric != block.end() ? rubric->value : QString();
}

DayNumber dateOf(const QString& text)
{
    const QDate date = QDate::fromString(text, "ddMMyyyy");
    return date.isValid() ? fromQDate(date) : DayNumber(0);
}

struct Employee {
    Block s30;
    Block s41; // the last period
    DayNumber since = 0;
    QString firstReason; // why his first period starts
};

struct DeclarationFile {
    Block company;
    std::vector<Block> sites;
    std::vector<Employee> employees;
    QStringList faults;
    bool complete = false; // it ends with its totals

    explicit DeclarationFile(const QString& path)
    {
        static const QRegularExpression form("^(S\\d\\d(?:\\.[A-Z]?\\d+)+),'(.*)'$");
        QFile file(path);
        if (!file.open(QIODevice::ReadOnly)) {
            faults << "Le fichier ne peut pas être lu.";
            return;
        }
        constexpr int shownFaults = 10;
        int line = 0;
        QString former;
        while (!file.atEnd() && faults.size() < shownFaults) {
            ++line;
            const QString text = QString::fromLatin1(file.readLine()).remove('\r').remove('\n');
            const auto match = form.match(text);
            if (!match.hasMatch()) {
                faults << QString("Ligne %1 : ce n'est pas une rubrique.").arg(line);
                continue;
            }
            add({match.captured(1), match.captured(2).trimmed(), line}, former);
            former = match.captured(1).left(3);
        }
        if (faults.isEmpty() && company.empty() && employees.empty())
            faults << "Le fichier ne contient aucune déclaration.";
    }

private:
    void add(const Rubric& rubric, const QString& former)
    {
        const QString structure = rubric.id.left(3);
        if (structure == "S20") {
            company.push_back(rubric);
        } else if (structure == "S80") {
            if (former != "S80" || rubric.id == "S80.G01.00.001.001")
                sites.emplace_back();
            sites.back().push_back(rubric);
        } else if (structure == "S30") {
            if (former != "S30")
                employees.emplace_back();
            employees.back().s30.push_back(rubric);
        } else if (structure == "S41") {
            if (employees.empty()) {
                faults << QString("Ligne %1 : une période ne suit aucun salarié.").arg(rubric.line);
                return;
            }
            Employee& employee = employees.back();
            if (rubric.id == "S41.G01.00.001") {
                employee.s41.clear();
                if (employee.since == 0)
                    employee.since = dateOf(rubric.value);
            }
            if (rubric.id == "S41.G01.00.002.001" && employee.firstReason.isEmpty())
                employee.firstReason = rubric.value;
            employee.s41.push_back(rubric);
        }
        complete = structure == "S90";
    }
};

// A rank counts from 0 where the file's code counts from 1.
QString rankOf(const QString& code)
{
    return QString("%1").arg(std::max(code.toInt() - 1, 0), 2, 10, QChar('0'));
}

// In place of the number of who has none yet.
bool isProvisional(const QString& nir)
{
    return nir.isEmpty() || nir.endsWith("999999999999");
}

// The same for his record and for what the file says of him.
QString identityOf(const F_RENSSAL& fiche)
{
    const auto& who = fiche.FP_Identite_;
    const QString names =
        nomDeNaissance(who) + '/' + (who.Prenom + ' ' + who.Prenom2.text()).simplified();
    return foldText(names).replace('-', ' ') + '/' + FormateDate(fiche.FP_Naissance_.Date);
}

class Import {
public:
    explicit Import(const DeclarationFile& file) : file_(file)
    {
        for (const F_ETA& site : records(openFile<F_ETA>(), 1))
            siteByNic_.emplace(site.ET_NIC.text(), site.ET_Code.text());
        for (const F_RENSSAL& each : records(openFile<F_RENSSAL>(), 1))
            staff_.push_back({each.SA_Matricule.text(), each.FP_Secu_.Numero.text().trimmed(),
                              identityOf(each)});
    }

    // The values that the file gives to the wrong kind of field, found on records of no company.
    QStringList faults()
    {
        F_ETA site;
        F_RENSSAL fiche;
        const auto check = [&](const Block& block, auto& record) {
            for (const Rubric& rubric : block)
                apply(rubric, record);
        };
        check(file_.company, site);
        for (const Block& block : file_.sites)
            check(block, site);
        for (const Employee& employee : file_.employees) {
            check(employee.s30, fiche);
            check(employee.s41, fiche);
        }
        return std::exchange(faults_, {});
    }

    // The declaration of another company would replace the identity of the main establishment.
    void askForIdentity()
    {
        constexpr int question = 6827;
        const auto site = openFile<F_ETA>();
        if (file_.company.empty() ||
            !ChercheEtablissement(site, parametresSociete().ET_Etablissement))
            return;
        const QString own = siretDe(*site).simplified();
        const QString declared =
            valueIn(file_.company, "S20.G01.00.001") + valueIn(file_.company, "S20.G01.00.008");
        keepsIdentity_ =
            !own.isEmpty() && own != declared &&
            MAIN_AfficheMessage(Boite::Question, question,
                                valueIn(file_.company, "S20.G01.00.002")) != Reponse::Oui;
    }

    bool run(ImportDADSU& result)
    {
        const ReadGuard reads;
        Transaction transaction;
        const QString main = parametresSociete().ET_Etablissement;
        startStructure(result, 20);
        if (keepsIdentity_)
            result.rapport << "   L'établissement principal n'a pas été modifié.";
        else if (!file_.company.empty() && !importSite(file_.company, main, result))
            return false;
        startStructure(result, 80);
        for (const Block& block : file_.sites) {
            const auto code = codeOf(block, result);
            if (code && !importSite(block, *code, result))
                return false;
        }
        if (!file_.company.empty() && !identifyCompany(main))
            return false;
        startStructure(result, 30);
        for (const Employee& employee : file_.employees) {
            if (!importOne(employee, result))
                return false;
        }
        if (hiredEarlier_)
            result.rapport << "      X Des salariés créés étaient déjà là au début de la "
                              "déclaration : saisissez leur date d'embauche.";
        return !reads.failed() && transaction.commit();
    }

private:
    static void startStructure(ImportDADSU& result, int structure)
    {
        constexpr int dashes = 56;
        result.rapport << "" << QString("Structure %1").arg(structure) << QString(dashes, '-');
    }

    // --- Establishments

    // That of the same SIRET, else one without NIC that has its code, else a new one.
    std::optional<QString> codeOf(const Block& block, ImportDADSU& result)
    {
        const QString siren = valueIn(block, "S80.G01.00.001.001");
        const QString nic = valueIn(block, "S80.G01.00.001.002");
        static const QRegularExpression zeros("^0+");
        const QString number = QString(nic).remove(zeros);
        SocieteCourante->DonnePAI().DefinitMasqueSaisie(NumeroMasque::Etablissement,
                                                        NumeroMasque::Etablissement);
        const QString code = MASQUE_Applique(NumeroMasque::Etablissement, false, number);
        if (!siren.isEmpty() && !nic.isEmpty()) {
            for (const F_ETA& site : records(openFile<F_ETA>(), 1)) {
                if ((site.ET_SIREN == siren && site.ET_NIC == nic) ||
                    (site.ET_NIC.isBlank() && site.ET_Code == code))
                    return site.ET_Code.text();
            }
        }
        const bool fits = !number.isEmpty() && MASQUE_Verifie(NumeroMasque::Etablissement, code);
        if (fits && !ChercheEtablissement(openFile<F_ETA>(), code))
            return code;
        result.rapport << (fits ? "   Import de l'établissement impossible : NIC = "
                                : "   Le format du code ne permet pas l'import de "
                                  "l'établissement : NIC = ") +
                              nic;
        return std::nullopt;
    }

    bool importSite(const Block& block, const QString& code, ImportDADSU& result)
    {
        const auto files = openFile<F_ETA>();
        const bool known = ChercheEtablissement(files, code);
        if (!known) {
            SVIDER(files);
            files->ET_Code = code;
            setDefautsEtablissement(files);
        }
        for (const Rubric& rubric : block)
            apply(rubric, *files);
        if (!written(known ? SMODIFIER(files) : SCREER(files)))
            return false;
        siteByNic_[files->ET_NIC] = code;
        result.etablissements += !known;
        result.rapport << (known ? "   Mise à jour de l'établissement : "
                                 : "   Import de l'établissement : ") +
                              code;
        return true;
    }

    // Other declarations and the payslips read the identity of the company, which a new one lacks.
    static bool identifyCompany(const QString& main)
    {
        Class_PSC& company = SocieteCourante->DonnePSC();
        const auto site = openFile<F_ETA>();
        if (!company->PS_Siret.isBlank() || !ChercheEtablissement(site, main))
            return true;
        company->PS_Siret = site->ET_SIREN + site->ET_NIC.text();
        company->PS_Adr = site->ET_Adr;
        company->PS_CodeInseeCommune = site->ET_CodeInseeCommune;
        company->PS_CodeNAF2008 = site->ET_CodeNAF2008;
        return company.Sauve();
    }

    // --- Employees

    bool importOne(const Employee& employee, ImportDADSU& result)
    {
        const QString name =
            valueIn(employee.s30, "S30.G01.00.002") + " " + valueIn(employee.s30, "S30.G01.00.003");
        const auto refuse = [&](const QString& reason) {
            result.rapport << QString("   X Salarié non importé : %1. %2").arg(name, reason);
            return true;
        };
        const auto known = knownCode(employee);
        const bool exists = known.has_value();

        FileOwner owner;
        SaisieSalarie saisie(owner);
        std::optional<RecordLock> lock;
        if (exists) {
            const auto salaries = owner.files().add<F_SAL>();
            PrepareCleSalarie(salaries, *known);
            if (!found(SCHERCHER(salaries, 1)))
                return refuse("Sa fiche ne peut pas être lue.");
            constexpr int modifierSalarie = 11702;
            if (!UFILED_FonctionAutorisee(modifierSalarie, salaries->SA_Confidentialite))
                return refuse("Vous n'avez pas le droit de modifier sa fiche.");
            if (!lock.emplace(salaries))
                return refuse("Sa fiche est ouverte sur un autre poste.");
            if (!saisie.load())
                return refuse("Sa fiche ne peut pas être lue.");
        } else {
            saisie.commence();
            saisie.changeEmbauche(employee.since);
        }
        readFullTime(owner);
        unknown_.clear();
        fill(saisie.fiche, employee);
        if (!exists) {
            const auto matricule = codeFor(employee);
            if (!matricule)
                return refuse("Son matricule ne convient pas au masque de la société.");
            saisie.fiche.SA_Matricule = *matricule;
        }

        const auto refusals = saisie.check();
        if (!refusals.empty())
            return refuse(refusals.front().texte());
        if (const auto refusal = saisie.prepare())
            return refuse(refusal->texte());
        if (!saisie.write())
            return false;
        saisie.finish();
        ++(exists ? result.misAJour : result.salaries);
        result.rapport << (exists ? "   Mise à jour du salarié : " : "   Import du salarié : ") +
                              saisie.fiche.SA_Matricule + ' ' + name;
        result.rapport << unknown_;
        constexpr auto alreadyThere = "097";
        hiredEarlier_ |= !exists && employee.firstReason == alreadyThere;
        noteDeparture(employee, name, result);
        return true;
    }

    void fill(F_RENSSAL& fiche, const Employee& employee)
    {
        for (const Block* const block : {&employee.s30, &employee.s41}) {
            for (const Rubric& rubric : *block)
                apply(rubric, fiche);
        }
        if (fiche.FP_Identite_.Nom.isBlank())
            fiche.FP_Identite_.Nom = valueIn(employee.s30, "S30.G01.00.002");
        // The file has capitals alone.
        if (foldText(fiche.FP_Identite_.NomJeuneFille.text()) ==
            foldText(fiche.FP_Identite_.Nom.text()))
            fiche.FP_Identite_.NomJeuneFille.clear();
        QString key;
        PRG_X_CalculeCleNIR(fiche.FP_Secu_.Numero, key);
        fiche.FP_Secu_.Cle = fiche.FP_Secu_.Numero.isBlank() ? QString() : key;
    }

    // Who came back has a record for each of his contracts: that of the declared code, else the
    // first that this file has not filled.
    std::optional<QString> knownCode(const Employee& employee)
    {
        const QStringList codes = codesOf(employee);
        if (codes.isEmpty())
            return std::nullopt;
        const std::optional<QString> declared = declaredCode(employee);
        auto his = std::ranges::find_if(codes, [&](const QString& code) {
            return declared && code.trimmed() == declared->trimmed();
        });
        if (his == codes.end())
            his = std::ranges::find_if(
                codes, [&](const QString& code) { return !filled_.contains(code); });
        if (his == codes.end())
            his = codes.begin();
        filled_.insert(*his);
        return *his;
    }

    // Those of his number. Where the file or the record has none, his names and birth date tell.
    QStringList codesOf(const Employee& employee)
    {
        const QString nir = valueIn(employee.s30, "S30.G01.00.001");
        const auto codesWhere = [this](const auto& isHis) {
            QStringList codes;
            for (const Known& each : staff_) {
                if (isHis(each))
                    codes << each.code;
            }
            return codes;
        };
        const bool provisional = isProvisional(nir);
        const QStringList numbered =
            codesWhere([&](const Known& each) { return !provisional && each.nir == nir; });
        if (!numbered.isEmpty())
            return numbered;
        F_RENSSAL declared;
        fill(declared, employee);
        return codesWhere([&, identity = identityOf(declared)](const Known& each) {
            return each.identity == identity && (provisional || isProvisional(each.nir));
        });
    }

    std::optional<QString> codeFor(const Employee& employee)
    {
        return parametresPaie().PP_NumAutoSal ? proposeMatricule() : declaredCode(employee);
    }

    static std::optional<QString> declaredCode(const Employee& employee)
    {
        QString code = valueIn(employee.s30, "S30.G10.05.001");
        if (code.isEmpty())
            code = valueIn(employee.s41, "S41.G01.00.019");
        SocieteCourante->DonnePAI().DefinitMasqueSaisie(NumeroMasque::Matricule,
                                                        NumeroMasque::Matricule);
        const QString formatted = MASQUE_Applique(NumeroMasque::Matricule, false, code);
        return !code.isEmpty() && MASQUE_Verifie(NumeroMasque::Matricule, formatted)
                   ? std::optional(formatted)
                   : std::nullopt;
    }

    // The file tells that he has left, but not how to pay what is still owed.
    static void noteDeparture(const Employee& employee, const QString& name, ImportDADSU& result)
    {
        const QString reason = valueIn(employee.s41, "S41.G01.00.004.001");
        constexpr auto stillThere = "098";
        if (!reason.isEmpty() && reason != stillThere)
            result.rapport << QString("      X %1 est parti le %2 : indiquez-le dans sa fiche.")
                                  .arg(name, FormateDate(
                                                 dateOf(valueIn(employee.s41, "S41.G01.00.003"))));
    }

    // --- Values

    void apply(const Rubric& rubric, F_ETA& site)
    {
        const TCustomTableRubrique* const rule = ruleOf(rubric);
        if (!rule)
            return;
        QString value = rubric.value;
        if (rubric.id.startsWith("S20.G01.00.017") || rubric.id == "S80.G01.00.007.001")
            value = rankOf(value);
        else if (rubric.id == "S80.G01.00.005")
            value = value == "01" ? "0" : "1";
        else if (rule->Type == TypeZone::Booleen)
            value = value == "01" ? "1" : "0";
        store(rubric, ETA_ResoutChamp(site, rule->PaieChamp), value);
    }

    void apply(const Rubric& rubric, F_RENSSAL& fiche)
    {
        if (takesApart(rubric, fiche))
            return;
        const TCustomTableRubrique* const rule = ruleOf(rubric);
        if (!rule)
            return;
        static const std::set<QString> ranks = {"S30.G01.00.007", "S41.G01.00.008.002",
                                                "S41.G01.00.009", "S41.G01.00.012.002"};
        QString value = rubric.value;
        if (rule->NumeroTable != 0)
            value = rankIn(rule->NumeroTable, value);
        else if (ranks.contains(rubric.id))
            value = rankOf(value);
        else if (rule->Type == TypeZone::Booleen)
            value = value == rule->ConditionsTransfert.section('|', 0, 0) ? "1" : "0";
        store(rubric,
              ResoutChampFichePersonnel(fiche, rule->PaieFichier, rule->PaieChamp)
                  .value_or(ValueRef()),
              value);
    }

    const TCustomTableRubrique* ruleOf(const Rubric& rubric) const
    {
        const TCustomTableRubrique* const rule = rules_.find(rubric.id);
        return rule && rule->PaieImport && !rubric.value.isEmpty() ? rule : nullptr;
    }

    // Of the entry that begins with that code. Who has none that we know is like most employees.
    static QString rankIn(int table, const QString& code)
    {
        constexpr int statutCategoriel = 353;
        const auto entries = codeTable(table).entries;
        const auto entry = std::ranges::find_if(
            entries, [&](const CodeTable::Entry& each) { return each.text.startsWith(code); });
        return QString::number(entry != entries.end()      ? entry->code - 1
                               : table == statutCategoriel ? entries.back().code - 1
                                                           : 0);
    }

    // The rubrics that are not the plain value of one field.
    bool takesApart(const Rubric& rubric, F_RENSSAL& fiche)
    {
        const QString& id = rubric.id;
        const QString& value = rubric.value;
        if (value.isEmpty())
            return true;
        if (id.startsWith("S41.G01.00.060."))
            fiche.FP_Etab_.LieuDifferent = 1;
        // A scheme for each risk, in place of one for them all.
        if (id >= "S41.G01.00.018.002" && id <= "S41.G01.00.018.005")
            fiche.FP_AutresDADSU_.EnRegBaseOblig = 0;
        if (id == "S30.G01.00.001") {
            if (!isProvisional(value))
                fiche.FP_Secu_.Numero = value;
        } else if (id == "S41.G01.00.005") {
            const QString main = parametresSociete().ET_Etablissement;
            fiche.FP_Etab_.Code = main;
            if (!take(fiche.FP_Etab_.Code, siteOf(value),
                      "L'établissement correspondant au code NIC n'existe pas", value))
                unknown_ << "      X Salarié affecté à l'établissement principal " + main;
            const auto site = openFile<F_ETA>();
            if (!fiche.FP_Etab_.LieuDifferent && ChercheEtablissement(site, fiche.FP_Etab_.Code))
                fiche.FP_InfosDADSU_.SiretLieuDeTrav = siretDe(*site);
        } else if (id == "S41.G01.00.054") {
            take(fiche.FP_Fiscales_.EtabAgglomerant, siteOf(value),
                 "L'établissement agglomérant correspondant au code NIC n'existe pas", value);
        } else if (id == "S41.G01.00.007.001") {
            fiche.FP_InfosDADSU_.SiretLieuDeTrav = value;
        } else if (id == "S41.G01.00.007.002") {
            fiche.FP_InfosDADSU_.SiretLieuDeTrav =
                fiche.FP_InfosDADSU_.SiretLieuDeTrav.text().left(9) + value;
        } else if (id == "S41.G01.00.012.001") {
            take(fiche.FP_Contrat_.Nature, contractOf(value),
                 "Le code nature de contrat correspondant au code DADS-U n'existe pas", value);
        } else if (id == "S41.G01.00.016") {
            take(fiche.FP_Affectation2_Convention.Convention, agreementOf(value),
                 "Code convention collective correspondant au Code DADS-U n'existe pas", value);
        } else if (id == "S41.G01.00.018.001") {
            fiche.FP_AutresDADSU_.EnRegBaseOblig = 1;
            fiche.FP_InfosDADSU_.RegimeBaseOblig = value;
        } else if (id == "S41.G01.00.020") {
            Operand& own = fiche.FP_DadsCRC_.DureeNombre;
            const double hours = hoursOf(value.toDouble());
            constexpr double lostByTheRate = 0.02;
            if (own.isCode() || std::abs(own.value() - hours) > lostByTheRate)
                own = Operand::ofValue(hours);
        } else if (id == "S41.G01.00.034") {
            fiche.FP_Fiscales_.TravailALetranger = value == "02";
            fiche.FP_Fiscales_.TravailFrontalier = value != "02";
        } else if (id == "S41.G01.00.045" || id == "S41.G01.00.046" || id == "S41.G01.00.047") {
            const int kind = id.back().digitValue() - 5;
            auto& expenses = fiche.FP_Fiscales_.EnCharge_;
            if (value == QString("FRP").mid(kind, 1)) {
                expenses.Modalite = Byte(expenses.Modalite | 1 << kind);
                expenses.FraisProf = 1;
            }
        } else {
            return false;
        }
        return true;
    }

    std::optional<QString> siteOf(const QString& nic) const
    {
        const auto site = siteByNic_.find(nic);
        return site != siteByNic_.end() ? std::optional(site->second) : std::nullopt;
    }

    // A code that the company does not have is noted, and the field keeps its value.
    bool take(auto& field, const std::optional<QString>& code, const char* otherwise,
              const QString& declared)
    {
        if (code)
            field = *code;
        else
            unknown_ << QString("      X %1 : %2").arg(otherwise, declared);
        return code.has_value();
    }

    static std::optional<QString> contractOf(const QString& declared)
    {
        for (const F_TAB& each : records(openFile<F_TAB>(), 1)) {
            if (each.TA_TypeTable == TypeTable::NatureContrat &&
                each.TA_CodeDADSU.text().left(2) == declared)
                return each.TA_Code.text();
        }
        return std::nullopt;
    }

    static std::optional<QString> agreementOf(const QString& declared)
    {
        for (const F_COL& each : records(openFile<F_COL>(), 1)) {
            if (each.CO_CodeDADSU == declared)
                return each.CO_Code.text();
        }
        return std::nullopt;
    }

    // Part-time work is declared in hundredths of a percent of the collective hours.
    double hoursOf(double rate) const { return std::round(fullTime_ * rate / 100) / 100; }

    void readFullTime(FileOwner& owner)
    {
        ContexteEvaluation contexte(owner);
        contexte.dateDePaie = contexte.finPeriode =
            SocieteCourante->DonnePAI().DonneMoisDePaie().fin;
        const double hours = CALCCST_CalculUneConstante(contexte, Operand::ofCode(u"HORAISOC"));
        fullTime_ = hours > 0 ? hours : fullTime_;
    }

    void store(const Rubric& rubric, const ValueRef& field, const QString& value)
    {
        if (field.isText()) {
            // The file has capitals without accents.
            if (foldText(field.text()) != foldText(value))
                field.setText(value);
            return;
        }
        bool number = false;
        const bool date = field.type() == ValueRef::Type::Day;
        const double typed = date ? dateOf(value) : value.toDouble(&number);
        // A date of which only a part is known: the record keeps its own.
        if (date && typed == 0 && value.contains("99"))
            return;
        if ((date ? typed == 0 : !number) || !field.setNumber(typed))
            faults_ << QString("Ligne %1 : « %2 » n'est pas une valeur de la rubrique %3.")
                           .arg(rubric.line)
                           .arg(rubric.value, rubric.id);
    }

    struct Known {
        QString code;
        QString nir;
        QString identity;
    };

    const DeclarationFile& file_;
    const TXMLTableRubrique rules_;
    std::map<QString, QString> siteByNic_;
    std::vector<Known> staff_; // before the import
    std::set<QString> filled_; // the codes of those whom the file has updated
    QStringList faults_;
    bool hiredEarlier_ = false;
    bool keepsIdentity_ = false; // of the main establishment
    QStringList unknown_;        // codes of the current employee
    double fullTime_ = 151.67;   // the legal hours
};

} // namespace

ImportDADSU importeDADSU(const QString& chemin)
{
    ImportDADSU result;
    const DeclarationFile file(chemin);
    Import import(file);
    result.rapport = file.faults.isEmpty() ? import.faults() : file.faults;
    result.refuse = !result.rapport.isEmpty();
    if (result.refuse)
        return result;
    import.askForIdentity();
    if (!file.complete)
        result.rapport << "Le fichier n'a pas de totaux : il est peut-être incomplet.";
    if (!import.run(result)) {
        SocieteCourante->ChargeParametres();
        return {.refuse = true, .rapport = {"Une écriture a été refusée : rien n'a été importé."}};
    }
    return result;
}

} // namespace ravo
