#include "core/payroll/parameters/declared_amounts.h"

#include "core/database/company/bases.h"
#include "core/database/read_guard.h"
#include "core/database/transaction.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_MONTANT.h"
#include "core/datamodel/records/F_MONTANTDEF.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/tables/das_parameters.h"
#include "core/datamodel/tables/user_amounts.h"
#include "core/forms/lists/xml_list_document.h"
#include "core/forms/lists/xml_resources.h"
#include "core/payroll/calculation/item_totals.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/formulas.h"
#include "core/platform/paths.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/interaction.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"

#include <QFile>

#include <set>

namespace ravo {
namespace {

constexpr int libelleListe = 185;

// One line of the field list; columns count from 1.
struct Field {
    enum Kind { Cumulative = 1, PresetCumuls = 2, Items = 3, Defined = 4 };
    enum Family { All = 1, PayAndNet = 2, Contributions = 3 };
    static constexpr std::size_t elements = 7;

    explicit Field(const QStringList& columns)
    {
        const auto text = [&](int column) { return columns.value(column - 1); };
        const auto number = [&](int column, int most) {
            const int value = text(column).toInt();
            return value <= most ? value : 0;
        };
        const auto ranked = [&](int column, const QStringList& words) {
            return int(words.indexOf(text(column))) + 1;
        };
        constexpr int byteMost = 255;
        constexpr int longestCode = 30;
        base = number(5, 30000);
        bit = number(6, byteMost);
        code = ConvertitCasse(text(9)).left(longestCode);
        correspondence = ConvertitCasse(text(10)).left(longestCode);
        if (correspondence.startsWith('W'))
            correspondence.clear();
        source = number(11, byteMost);
        detail = number(12, byteMost);
        itemCode = text(15).left(10);
        kind = ranked(21, {"cst", "EnsCst", "rub", "var"});
        cumul = kind == Cumulative ? number(22, 30000) : 0;
        preset = kind == PresetCumuls
                     ? int(QStringList({"C01", "C02", "C03"}).indexOf(text(22).left(3))) + 1
                     : 0;
        withContract = kind == Items && text(22).startsWith("AvecCodeContrat");
        family = kind == Items ? ranked(23, {"toutes", "bns", "cot"}) : 0;
        for (std::size_t i = 0; i < elements && kind == Items; ++i)
            marks[i] = ranked(int(24 + i), {"o", "ob", "oc"});
        belonging = text(33) == "2" ? 2 : 1;
    }

    bool kept() const
    {
        if (code.isEmpty() || correspondence.isEmpty())
            return false;
        switch (kind) {
        case Cumulative:
            return cumul != 0 && BSEL_D_ClasseCumul(cumul) != CumulHorsClasse;
        case PresetCumuls:
            return preset != 0;
        case Items:
            return family != 0 && base != 0 &&
                   std::ranges::any_of(marks, [](int mark) { return mark != 0; });
        default:
            return kind == Defined;
        }
    }

    int base;
    int bit;
    QString code;
    QString correspondence;
    int source;
    int detail;
    QString itemCode;
    int kind;
    int cumul;
    int preset;
    bool withContract;
    int family;
    std::array<int, elements> marks{};
    int belonging;
};

QString codeInTable(int table, int value)
{
    return LibelleCodeTable(table, value + 1).left(2);
}

// What an item declares by its own options, for the fields that are told apart by it.
QString codeOfItem(const F_RUB& item, const Field& field)
{
    constexpr int ofItem = 74;
    if (field.source == 101 && field.detail == 1)
        return field.itemCode;
    if (field.source != ofItem)
        return {};
    const auto renamed = [](const QString& code, const std::map<QString, QString>& names,
                            const QString& otherwise) {
        return names.contains(code) ? names.at(code) : otherwise;
    };
    switch (field.detail) {
    case 29:
        return item.RU_das_avnat < 4 ? QString("0%1").arg(item.RU_das_avnat + 1) : QString("09");
    case 117:
        return item.RU_TypeBaseBruteSpecifique;
    case 118:
        return item.RU_TypeSommesIsolees;
    case 119:
        return item.RU_TypeExoneration;
    case 120:
        return item.RU_TypeBaseBrutePlafonnee;
    case 125:
        return item.RU_NatureDeBaseDeCotisation < 2
                   ? QString("0%1").arg(item.RU_NatureDeBaseDeCotisation + 1)
                   : QString();
    case 126: {
        const QString code = codeInTable(445, item.RU_TypeDEpargneSalariale);
        return renamed(code, {{"03", "33"}, {"04", "43"}, {"05", "41"}}, code);
    }
    case 127:
        return codeInTable(446, item.RU_TypeAutresSommesExonerees);
    case 128:
        return codeInTable(507, item.RU_TypeDePrimeVersee);
    case 131:
        return renamed(codeInTable(441, item.RU_TypeDIndemnitesVerseesM),
                       {{"05", "205"}, {"06", "206"}, {"15", "215"}}, {});
    case 132:
        return codeInTable(485, item.RU_TypeDeRemunerationHS);
    case 133:
        return QString("0%1").arg(item.RU_TypeDeRappelDePaie + 1);
    case 134:
        return codeInTable(520, item.RU_TypeFinanceAvantagesPart);
    default:
        return {};
    }
}

// +1 when the item adds to the field, -1 when it subtracts, else 0.
int senseOf(const F_RUB& item, const Field& field)
{
    constexpr int earnings = 99;
    if (field.base == earnings)
        return (item.RU_type == RubriqueCotisation) == (item.RU_gain != 0) ? -1 : 1;
    static const std::map<int, Declaration> sets = {
        {21, Declaration::Das},    {24, Declaration::Das},        {25, Declaration::Das},
        {26, Declaration::Das},    {29, Declaration::Das},        {30, Declaration::Das},
        {124, Declaration::Das},   {224, Declaration::Das},       {33, Declaration::Das2},
        {35, Declaration::Divers}, {75, Declaration::Prevoyance}, {78, Declaration::Divers2},
        {83, Declaration::Dadsu},  {87, Declaration::DadsuTemps}};
    constexpr int cumulSets = 17;
    constexpr int lastBit = 31;
    if (field.bit > lastBit)
        return 0;
    if (field.base == cumulSets)
        return item.RU_AAjouter.test(field.bit) ? 1 : item.RU_ASoustraire.test(field.bit) ? -1 : 0;
    const auto set = sets.find(field.base);
    if (set == sets.end() || (set->second == Declaration::Das && field.bit > 7))
        return 0;
    const bool ofCsg = item.RU_BaseCSG == 1;
    const std::map<std::pair<int, int>, bool> conditions = {
        {{26, 6}, !item.RU_DASRisque && ofCsg}, {{30, 6}, !item.RU_DASRisque && !ofCsg},
        {{25, 0}, item.RU_DasTaux != 0},        {{24, 0}, item.RU_DasTaux == 1},
        {{124, 0}, item.RU_DasTaux == 2},       {{224, 0}, item.RU_DasTaux == 3}};
    const auto condition = conditions.find({field.base, field.bit});
    return condition == conditions.end() || condition->second
               ? sensDeclare(item, set->second, field.bit)
               : 0;
}

// The element that each mark stands for; none when the item has no such one.
std::optional<Byte> elementOf(const F_RUB& item, std::size_t position)
{
    using enum Element;
    constexpr std::array<std::optional<Element>, Field::elements> marked = {
        MontantSalarial, MontantPatronal, Base, {}, TauxSalarial, TauxPatronal, Nombre};
    const std::optional<Element> element = marked[position];
    return element && hasElement(item.RU_type, item.RU_Formule, *element)
               ? std::optional(Byte(*element))
               : std::nullopt;
}

// What an amount adds up, in whatever order its lines were written.
struct Definition {
    EnsembleCumuls plus{};
    EnsembleCumuls moins{};
    std::multiset<std::tuple<int, int, int, QString>> rubriques;

    void add(const F_MONTANTDEF& line)
    {
        if (line.MDF_TypeDeDonnee == DonneeDeMontant::Rubrique) {
            rubriques.emplace(line.MDF_CodeRubrique, line.MDF_Element, line.MDF_Operation,
                              line.MDF_CodeItem.text());
        } else {
            plus = line.MDF_EnsConstantesPlus.Ensembles;
            moins = line.MDF_EnsConstantesMoins.Ensembles;
        }
    }
    bool operator==(const Definition&) const = default;
};

struct Refused {};

void need(Status status)
{
    if (!written(status))
        throw Refused();
}

class Refresh {
public:
    // The definition of those of `kept` stays.
    explicit Refresh(const QStringList& kept)
        : kept_(kept), labels_(xmlResource(LibelleCodeC(libelleListe)))
    {
        if (!ChargeParametresDAS(das_))
            throw Refused();
        for (const F_RUB& item : records(openFile<F_RUB>(), 2))
            items_.push_back(item);
        for (const F_CST& constant : records(openFile<F_CST>(), 2)) {
            if (constant.CT_TypeCst == ConstanteCumul)
                cumuls_.insert(constant.CT_Operande1);
        }
    }

    void take(const Field& field)
    {
        takeAmount(field);
        if (kept_.contains(field.code))
            return;
        if (field.kind == Field::Items)
            addItems(field);
        else if (field.kind != Field::Defined)
            addCumuls(field);
    }

    // The codes of the amounts that had another definition.
    QStringList changed()
    {
        QStringList codes;
        for (const auto& [amount, before] : before_) {
            if (definitionOf(amount) != before.second)
                codes << before.first;
        }
        return codes;
    }

private:
    void takeAmount(const Field& field)
    {
        takeFromOtherBelonging(field);
        PrepareCleMontant(amount_, Byte(field.belonging), field.code);
        const bool known = found(SCHERCHER(amount_, 1));
        if (!known) {
            SVIDER(amount_);
            amount_->MT_CodeDAppartenance = Byte(field.belonging);
            amount_->MT_Code = field.code;
        }
        if (amount_->MT_Intitule.isBlank())
            amount_->MT_Intitule = labelOf(field.correspondence);
        amount_->MT_CodeCorrespondant = field.correspondence;
        need(known ? SMODIFIER(amount_) : SCREER(amount_));
        if (!handled_.insert(field.code).second || !known || field.kind == Field::Defined ||
            kept_.contains(field.code))
            return;
        const int amount = amount_->IdMontant;
        before_[amount] = {field.code, definitionOf(amount)};
        eachLine(amount, [this] { need(SDETRUIRE(line_)); });
    }

    Definition definitionOf(int amount)
    {
        Definition definition;
        eachLine(amount, [&] { definition.add(*line_); });
        return definition;
    }

    // An amount keeps its code, and its lines, when the list gives it another belonging.
    void takeFromOtherBelonging(const Field& field)
    {
        const Byte belonging = Byte(field.belonging);
        PrepareCleMontant(amount_, belonging, field.code);
        const bool exists = found(SCHERCHER(amount_, 1));
        PrepareCleMontant(amount_, Byte(3 - belonging), field.code);
        if (!found(SCHERCHER(amount_, 1)))
            return;
        eachLine(amount_->IdMontant, [&] {
            line_->MDF_CodeDAppartenance = belonging;
            need(exists ? SDETRUIRE(line_) : SMODIFIER(line_));
        });
        amount_->MT_CodeDAppartenance = belonging;
        need(exists ? SDETRUIRE(amount_) : SMODIFIER(amount_));
    }

    void eachLine(int amount, const std::function<void()>& change)
    {
        std::vector<RecordNumber> lines;
        PrepareCleMontantDef(line_, amount, 0, 0);
        for (const F_MONTANTDEF& each : recordsOf(line_, 3, &F_MONTANTDEF::MDF_IdMontant))
            lines.push_back(each.NoEnreg);
        for (const RecordNumber number : lines) {
            readRecord(line_, number);
            change();
        }
    }

    QString labelOf(const QString& correspondence) const
    {
        for (const QStringList& row : labels_.Lignes()) {
            if (row.value(0) == correspondence)
                return row.value(1);
        }
        return {};
    }

    void startLine(Byte kind)
    {
        SVIDER(line_);
        line_->MDF_CodeDAppartenance = amount_->MT_CodeDAppartenance;
        line_->MDF_IdMontant = amount_->IdMontant;
        line_->MDF_CodeMontant = amount_->MT_Code;
        line_->MDF_TypeDeDonnee = kind;
    }

    void addCumuls(const Field& field)
    {
        PrepareCleMontantDef(line_, amount_->IdMontant, 0, 0);
        const bool known = found(SCHERCHER(line_, 3));
        if (!known)
            startLine(DonneeDeMontant::Cumuls);
        if (field.kind == Field::Cumulative) {
            if (cumuls_.contains(field.cumul))
                BSEL_D_AjouteCumulEnsemble(line_->MDF_EnsConstantesPlus.Ensembles, field.cumul);
        } else {
            addPreset(field.preset);
        }
        need(known ? SMODIFIER(line_) : SCREER(line_));
    }

    void addPreset(int preset)
    {
        for (const int cumul : cumuls_) {
            const int classe = BSEL_D_ClasseCumul(cumul);
            if (classe == CumulHorsClasse)
                continue;
            const int rank = BSEL_D_IndiceCumul(cumul);
            const auto sign = [rank](const auto& plus, const auto& moins) {
                return std::pair(plus.test(rank), moins.test(rank));
            };
            const auto ofHours = [&](const TDefinitionHeures& hours) {
                return sign(hours.Plus, hours.Moins);
            };
            const auto [plus, moins] =
                preset == 1   ? ofHours(das_->D0_DefHeureAT_[classe])
                : preset == 2 ? ofHours(das_->D0_DefCode1200_[classe])
                : classe == 0 ? sign(das_->D0_ConstanteAAjouter, das_->D0_ConstanteASoustraire)
                              : ofHours(classe == 1 ? das_->D0_ConstanteACumulerBis_
                                                    : das_->D0_ConstanteACumulerUti_);
            if (plus)
                BSEL_D_AjouteCumulEnsemble(line_->MDF_EnsConstantesPlus.Ensembles, cumul);
            if (moins)
                BSEL_D_AjouteCumulEnsemble(line_->MDF_EnsConstantesMoins.Ensembles, cumul);
        }
    }

    void addItems(const Field& field)
    {
        constexpr auto anyCode = "XX";
        constexpr int payAndNetOnly = 2;
        for (const F_RUB& item : items_) {
            const bool contribution = item.RU_type == RubriqueCotisation;
            if ((field.family == Field::PayAndNet && contribution) ||
                (field.family == Field::Contributions && !contribution) ||
                (field.withContract && item.RU_ContratPrevoyance.isBlank()))
                continue;
            const QString code =
                field.itemCode.isEmpty() ? QString() : codeOfItem(item, field).trimmed();
            if (!field.itemCode.isEmpty() &&
                (field.itemCode == anyCode ? code.isEmpty() : code != field.itemCode))
                continue;
            const int sense = senseOf(item, field);
            for (std::size_t position = 0; sense != 0 && position < Field::elements; ++position) {
                const int mark = field.marks[position];
                const bool suits =
                    mark == 1 || (mark != 0 && (mark == payAndNetOnly) != contribution);
                const auto element = suits ? elementOf(item, position) : std::nullopt;
                if (!element)
                    continue;
                startLine(DonneeDeMontant::Rubrique);
                line_->MDF_CodeRubrique = item.RU_Rubrique;
                line_->MDF_CodeItem = code;
                line_->MDF_Operation = sense > 0;
                line_->MDF_Element = *element;
                need(SCREER(line_));
            }
        }
    }

    const QStringList kept_;
    const TGenXmlDoc labels_;
    const File<F_DAS0> das_ = openFile<F_DAS0>();
    std::vector<F_RUB> items_;
    std::set<int> cumuls_;
    std::set<QString> handled_;
    std::map<int, std::pair<QString, Definition>> before_; // by amount
    const File<F_MONTANT> amount_ = openFile<F_MONTANT>();
    const File<F_MONTANTDEF> line_ = openFile<F_MONTANTDEF>();
};

QString fieldList()
{
    const QString name = "csv/ChampsKelmPaie-N4DS.csv";
    const QString ofProduct = productPath("RSC/" + name);
    return QFile::exists(ofProduct) ? ofProduct : resolvePath(name, dataFolder());
}

// Empty when it is done, else why not. Nothing is written, and `changed` gets their codes, when
// amounts would change; without it, they do.
QString refresh(const std::vector<Field>& fields, const QStringList& kept, QStringList* changed)
{
    const ReadGuard reads;
    Transaction transaction;
    try {
        Refresh refresh(kept);
        for (const Field& field : fields)
            refresh.take(field);
        if (changed && !(*changed = refresh.changed()).isEmpty())
            return {};
    } catch (const Refused&) {
        return "Un montant n'a pas pu être écrit : rien n'a été changé.";
    }
    return !reads.failed() && transaction.commit()
               ? QString()
               : QString("Les montants n'ont pas pu être écrits : rien n'a été changé.");
}

} // namespace

QString TCreationDesVariables(const std::function<bool(const QStringList& codes)>& remplace)
{
    QFile file(fieldList());
    if (!file.open(QIODevice::ReadOnly))
        return "La liste des champs ChampsKelmPaie-N4DS.csv est illisible.";
    std::vector<Field> fields;
    while (!file.atEnd()) {
        const Field field(QString::fromUtf8(file.readLine()).remove('\r').remove('\n').split(';'));
        if (field.kept())
            fields.push_back(field);
    }
    if (fields.empty())
        return "La liste des champs ChampsKelmPaie-N4DS.csv est vide.";

    QStringList changed;
    const QString failure = refresh(fields, {}, &changed);
    if (changed.isEmpty())
        return failure;
    return refresh(fields, remplace(changed) ? QStringList() : changed, nullptr);
}

QString TCreationDesVariables()
{
    return TCreationDesVariables([](const QStringList& codes) {
        return MAIN_AfficheBoite(Boite::Question, programText(u"MONDEF").arg(codes.join(", "))) ==
               Reponse::Oui;
    });
}

} // namespace ravo
