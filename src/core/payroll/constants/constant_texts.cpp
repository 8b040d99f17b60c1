#include "core/payroll/constants/constant_texts.h"

#include "core/datamodel/records/F_QUESTION.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/plan_values.h"
#include "core/runtime/calendar.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/dates.h"
#include "core/runtime/texts.h"

namespace ravo {
namespace {

constexpr int longestText = 950;
constexpr int significantDigits = 15;
constexpr int firstConnector = 50;

QString choice(int table, int value)
{
    return LibelleCodeTable(table, value + 1).trimmed();
}

class Redaction {
public:
    Redaction(const F_CST& constante, const DetailConstante& detail, StyleRedaction style)
        : c_(constante), detail_(detail), style_(style), code_(constante.CT_Code.text())
    {
    }

    QStringList lines()
    {
        switch (c_.CT_TypeCst) {
        case ConstanteCalcul:
            return {chain()};
        case ConstanteTest:
            return test();
        case ConstanteBareme:
            return scale();
        case ConstanteValeur:
            return {gives(c_.CT_Constante1)};
        case ConstanteCumul:
            return {
                "Mois de clôture = " + choice(TableConstante::Clotures, lowByte(c_.CT_Operande3)) +
                marque(c_.CT_Constante1)};
        case ConstantePredefinie:
            return {code_ + marque(c_.CT_Constante1)};
        case ConstanteSommeCumuls:
        case ConstanteSommeRubriques:
            return sum();
        case ConstanteQuestion:
            return {code_ + " " + c_.CT_Intitule.text()};
        case ConstanteDate:
            return date();
        case ConstanteReponse:
            return {answer()};
        case ConstanteEvenements:
            return withPeriod({events()});
        default:
            return {code_};
        }
    }

private:
    QString marque(const Operand& operande) const
    {
        const bool money = style_.monetaire && operande.flags & OperandeMonetaire;
        return money && canBeMonetaire(c_, operande) ? " M" : "";
    }

    QString of(const Operand& operande) const
    {
        return LibelleOperande(operande) + marque(operande);
    }

    QString gives(const Operand& operande) const { return code_ + " = " + of(operande); }

    // False once the text is too long for a tip.
    bool add(QStringList& lines, const QString& line) const
    {
        lines << line;
        if (style_.complete || lines.join('\n').size() <= longestText)
            return true;
        lines << " ... ";
        return false;
    }

    QString chain() const
    {
        QString text = code_ + " = ";
        for (const Composant& composant : composantsDe(c_, detail_))
            text += composant.mot + of(composant.operande);
        return text;
    }

    QStringList test() const
    {
        const auto condition = [this](const Operand& left, int code, const Operand& right) {
            const QString comparison = LibelleOperateur(code);
            return of(left) + (comparison.isEmpty() ? QString() : comparison + of(right));
        };
        QStringList lines{"Si " + condition(c_.CT_Constante1, c_.CT_Operande1, c_.CT_Constante2)};
        if (LibelleOperateur(c_.CT_Operande1).isEmpty())
            return lines;
        const SecondeCondition& second = detail_.condition;
        if (hasSuites(c_) && !detail_.incomplet)
            lines << LibelleOperateur(lowByte(c_.CT_Operande2) + firstConnector) +
                         condition(second.gauche, second.comparaison, second.droite);
        return lines << "Alors " + gives(c_.CT_Constante3) << "Sinon " + gives(c_.CT_Constante4);
    }

    QString scaleRow(std::size_t row) const
    {
        const std::vector<LigneBareme>& rows = detail_.bareme;
        QString text = "Si ";
        if (row > 0)
            text += of(rows[row - 1].seuil) + comparaisonComplementaire(c_.CT_Operande1);
        text += of(c_.CT_Constante2);
        if (row + 1 < rows.size())
            text += LibelleOperateur(c_.CT_Operande1) + of(rows[row].seuil);
        return text + " Alors " + gives(rows[row].valeur);
    }

    QStringList scale() const
    {
        QStringList lines;
        const std::size_t last = detail_.bareme.size() - 1;
        for (std::size_t row = 0; row < last && add(lines, scaleRow(row)); ++row) {
        }
        const bool ordered = !comparaisonComplementaire(c_.CT_Operande1).isEmpty();
        return lines << (ordered ? scaleRow(last) : "Sinon " + gives(detail_.bareme[last].valeur));
    }

    QStringList sum() const
    {
        QStringList lines;
        const auto line = [&](int operation, const QStringList& cells, int montants) {
            return add(lines, choice(TableConstante::Operations, operation) + " | " +
                                  cells.join(" | ") + " |" + LibellePeriodes(montants));
        };
        for (const F_CST_CUMUL& cumul : detail_.cumuls) {
            const QString code = cumul.CC_CodeConstanteCumulIndi.text();
            if (!line(cumul.CC_Operation,
                      {code, readConstante(code).value_or(F_CST()).CT_Intitule.text()},
                      cumul.CC_MontantsACumuler))
                break;
        }
        for (const F_CST_RUBRIQUE& rubrique : detail_.rubriques) {
            const int code = rubrique.CRB_CodeRubrique;
            if (!line(rubrique.CRB_Operation,
                      {QString::number(code), intituleDeLaRubrique(code),
                       choice(TableConstante::Elements, rubrique.CRB_Element)},
                      rubrique.CRB_MontantsACumuler))
                break;
        }
        return withPeriod(lines);
    }

    static QString day(const Operand& operande)
    {
        const auto date =
            operande.isCode() ? std::nullopt : ConvertitNombreEnDate(operande.value());
        return date ? toQDate(*date).toString("dd/MM/yyyy") : LibelleOperande(operande);
    }

    QStringList withPeriod(QStringList lines) const
    {
        if (!style_.complete)
            return lines;
        using enum PeriodeConstante;
        const auto periode = lowByte<PeriodeConstante>(c_.CT_CodeOperateur);
        const auto letter = [this](int at) { return std::max(c_.CT_Constante2.data[at] - 'A', 0); };
        QStringList words{choice(c_.CT_TypeCst == ConstanteEvenements
                                     ? TableConstante::PeriodesDesEvenements
                                     : TableConstante::Periodes,
                                 int(periode))};
        if (periode == Mois || periode == Trimestre)
            words << choice(periode == Mois ? TableConstante::Mois : TableConstante::Trimestres,
                            letter(0));
        if (periode >= Mois && periode <= Annee)
            words << choice(TableConstante::Annees, letter(1));
        if (periode == DeDateADate)
            words << "du " + day(c_.CT_Constante3) + " au " + day(c_.CT_Constante4);
        lines.prepend("Période = " + words.join(", "));
        return lines;
    }

    QStringList date() const
    {
        using enum CategorieDate;
        const auto [categorie, sousChoix] = CST_G_TypeDateVersCategorie(c_.CT_Operande1);
        QString text = "Type date = " + choice(TableConstante::CategoriesDate, int(categorie));
        if (!style_.complete)
            return {text};
        if (categorie == NombreDeJours || categorie == PlusJours || categorie == NombreDHeures)
            text += ", " + choice(categorie == NombreDHeures ? TableConstante::Heures
                                                             : TableConstante::Jours,
                                  sousChoix);
        QStringList operands;
        for (const Composant& composant : composantsDe(c_, detail_))
            operands << day(composant.operande);
        if (utiliseOperande(categorie, 4) && c_.CT_Constante4.value() == 1)
            operands << programText(categorie == Semaine ? u"CSTISO" : u"CSTFIN");
        return {text, operands.join(" ; ")};
    }

    QString answer() const
    {
        TBaseF files;
        const auto question = files.add<F_QUESTION>();
        const QString code = c_.CT_Constante1.code().text();
        PrepareCleQuestion(*question, code);
        return code + " = " +
               (found(SCHERCHER(question, 2)) ? question->QUEST_Intitule.text() : "");
    }

    QString events() const
    {
        TBaseF files;
        const auto nature = files.add<F_GHR>();
        PrepareCleNatureEvenement(*nature, natureDeLaConstante(c_));
        if (!found(SCHERCHER(nature, 1)))
            return code_;
        return "Nature  : " + nature->NE_Code.text() + " = " + nature->NE_Intitule.text();
    }

    const F_CST& c_;
    const DetailConstante& detail_;
    StyleRedaction style_;
    QString code_;
};

std::vector<Composant> composantsDuCalcul(const F_CST& c)
{
    std::vector<Composant> all{{{}, c.CT_Constante1},
                               {LibelleOperateur(c.CT_Operande1), c.CT_Constante2},
                               {LibelleOperateur(c.CT_Operande2), c.CT_Constante3},
                               {LibelleOperateur(c.CT_Operande3), c.CT_Constante4}};
    all.erase(std::remove_if(all.begin() + 1, all.end(),
                             [](const Composant& composant) { return composant.mot.isEmpty(); }),
              all.end());
    return all;
}

std::vector<Composant> composantsDuTest(const F_CST& c, const DetailConstante& detail)
{
    std::vector<Composant> all{{"si", c.CT_Constante1},
                               {LibelleOperateur(c.CT_Operande1), c.CT_Constante2}};
    if (hasSuites(c) && !detail.incomplet) {
        const SecondeCondition& second = detail.condition;
        all.push_back(
            {LibelleOperateur(lowByte(c.CT_Operande2) + firstConnector).toLower(), second.gauche});
        all.push_back({LibelleOperateur(second.comparaison), second.droite});
    }
    all.push_back({"alors", c.CT_Constante3});
    all.push_back({"sinon", c.CT_Constante4});
    return all;
}

std::vector<Composant> composantsDuBareme(const F_CST& c, const std::vector<LigneBareme>& bareme)
{
    std::vector<Composant> all{{"si", c.CT_Constante2}};
    for (std::size_t row = 0; row + 1 < bareme.size(); ++row) {
        all.push_back({LibelleOperateur(c.CT_Operande1), bareme[row].seuil});
        all.push_back({"alors", bareme[row].valeur});
    }
    all.push_back({"sinon", bareme.back().valeur});
    return all;
}

std::vector<Composant> composantsDeLaSomme(const F_CST& c, const DetailConstante& detail)
{
    std::vector<Composant> all;
    for (const F_CST_CUMUL& cumul : detail.cumuls)
        all.push_back({"cum.", Operand::ofCode(cumul.CC_CodeConstanteCumulIndi.text())});
    for (const F_CST_RUBRIQUE& rubrique : detail.rubriques)
        all.push_back({"rub.", Operand::ofValue(rubrique.CRB_CodeRubrique)});
    if (lowByte<PeriodeConstante>(c.CT_CodeOperateur) == PeriodeConstante::DeDateADate) {
        all.push_back({"du", c.CT_Constante3});
        all.push_back({"au", c.CT_Constante4});
    }
    return all;
}

std::vector<Composant> composantsDeLaDate(const F_CST& c)
{
    const CategorieDate categorie = CST_G_TypeDateVersCategorie(c.CT_Operande1).categorie;
    std::vector<Composant> all;
    int rang = 0;
    for (const Operand& operande : {c.CT_Constante1, c.CT_Constante2, c.CT_Constante3}) {
        if (utiliseOperande(categorie, ++rang))
            all.push_back({{}, operande});
    }
    return all;
}

} // namespace

QString nomDuType(int type)
{
    return choice(TableConstante::Types, type);
}

QString iconeDuType(int type)
{
    static const std::map<int, QString> icons{{ConstanteCalcul, "black_sum"},
                                              {ConstanteTest, "split"},
                                              {ConstanteBareme, "view-list-details"},
                                              {ConstanteDate, "view-calendar"}};
    return icons.contains(type) ? icons.at(type) : "mathmode";
}

QString LibelleOperande(const Operand& operande)
{
    if (operande.kind != Operand::Literal)
        return operande.code().text();
    return QString::number(operande.value(), 'g', significantDigits).replace('.', ',');
}

QString LibelleOperateur(int code)
{
    static const std::map<int, QString> texts{
        {1, " + "},   {2, " - "},   {3, " * "},   {4, " / "},  {5, " Div "},
        {6, " Mod "}, {11, " < "},  {12, " <= "}, {13, " > "}, {14, " >= "},
        {15, " = "},  {16, " <> "}, {51, "Ou "},  {52, "Et "}, {53, "Sauf "}};
    const auto text = texts.find(lowByte(code));
    return text == texts.end() ? QString() : text->second;
}

QString comparaisonComplementaire(int code)
{
    const auto comparaison = lowByte<Comparaison>(code);
    if (comparaison < Comparaison::Inferieur || comparaison > Comparaison::SuperieurOuEgal)
        return {};
    const bool strict =
        comparaison == Comparaison::Inferieur || comparaison == Comparaison::Superieur;
    return LibelleOperateur(int(comparaison) + (strict ? 1 : -1));
}

QString LibellePeriodes(int montants)
{
    QString text;
    int bit = 0;
    for (const char* periode : {" I |", " M |", " T |", " A |"}) {
        if (montants >> bit++ & 1)
            text += periode;
    }
    return text;
}

QString intituleDeLaRubrique(int code)
{
    if (code == 0)
        return programText(u"CSTRUB");
    TBaseF files;
    const auto rubrique = files.add<F_RUB>();
    PrepareCleRubrique(*rubrique, code);
    return found(SCHERCHER(rubrique, 2)) ? rubrique->RU_Intitule.text() : QString();
}

QStringList RedigeConstante(const F_CST& constante, const DetailConstante& detail,
                            StyleRedaction style)
{
    return Redaction(constante, detail, style).lines();
}

std::vector<Composant> composantsDe(const F_CST& constante, const DetailConstante& detail)
{
    switch (constante.CT_TypeCst) {
    case ConstanteCalcul:
        return composantsDuCalcul(constante);
    case ConstanteTest:
        return composantsDuTest(constante, detail);
    case ConstanteBareme:
        return composantsDuBareme(constante, detail.bareme);
    case ConstanteValeur:
        return {{{}, constante.CT_Constante1}};
    case ConstanteSommeCumuls:
    case ConstanteSommeRubriques:
    case ConstanteEvenements:
        return composantsDeLaSomme(constante, detail);
    case ConstanteDate:
        return composantsDeLaDate(constante);
    default:
        return {};
    }
}

QString ecartSuspect(const F_CST& constante, const Operand& ancienne, const Operand& nouvelle)
{
    const QString code = constante.CT_Code.text().trimmed();
    const bool isOfNobody = code == "EFFECTIF" && constante.CT_DateModification == 0 &&
                            ancienne.value() == effectifDuPlan;
    if (ancienne.isCode() || nouvelle.isCode() || isOfNobody)
        return {};
    // The rates of contributions are named for who pays them.
    constexpr double largestRate = 25;
    const bool rate = code.startsWith("TS_") || code.startsWith("TP_");
    return ecartSuspect(constante.CT_Intitule.text(), ancienne.value(), nouvelle.value(),
                        rate ? largestRate : std::numeric_limits<double>::max());
}

QString ecartSuspect(const QString& intitule, double avant, double apres, double dAbord)
{
    constexpr double usual = 5;
    if (avant == apres)
        return {};
    const bool close = avant == 0 ? apres >= 0 && apres <= dAbord
                                  : apres / avant >= 1 / usual && apres / avant <= usual;
    return close ? QString()
                 : programText(u"CSTANC").arg(intitule.trimmed(),
                                              LibelleOperande(Operand::ofValue(apres)),
                                              LibelleOperande(Operand::ofValue(avant)));
}

} // namespace ravo
