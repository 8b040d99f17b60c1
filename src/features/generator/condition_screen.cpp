#include "features/generator/condition_screen.h"

#include "core/payroll/selection/generator_evaluation.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/system_record.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"
#include "features/generator/field_options.h"
#include "toolkit/launcher/criteria_screen.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/windows/open_screen.h"

#include <QLocale>

#include <cmath>

namespace ravo {

namespace {

enum Ecran { Condition = 421, Tri = 423 };
enum Famille { Texte = 1, Entier = 2, Reel = 3, Date = 4, Choix = 5 };
constexpr int champBorne = 50;
constexpr int champDebut = 51;
constexpr int messageSansSujet = 7601;
constexpr int messageSansChoix = 7602;
constexpr int tableOuiNon = 7604;
constexpr int mostChoices = 32;

using Borne = ConditionGA::Borne;

bool isText(TypeValeurGA type)
{
    return type == TypeValeurGA::Chaine || type == TypeValeurGA::Caracteres;
}

bool isChoice(TypeValeurGA type)
{
    return type == TypeValeurGA::Ensemble || type == TypeValeurGA::Booleen;
}

ValueRef valueOf(Borne& borne, const ChampGA& champ)
{
    using enum ValueRef::Type;
    const auto at = [&](ValueRef::Type type, std::size_t size) {
        return ValueRef(type, borne.data(), size);
    };
    switch (champ.type) {
    case TypeValeurGA::Chaine:
        return at(ShortString, ChampGA::maxSize + 1);
    case TypeValeurGA::Caracteres:
        return at(FixedText, champ.taille);
    case TypeValeurGA::Octet:
    case TypeValeurGA::Booleen:
        return at(ValueRef::Type::Byte, 1);
    case TypeValeurGA::Entier:
        return at(Int16, 2);
    case TypeValeurGA::Mot:
        return at(UInt16, 2);
    case TypeValeurGA::EntierLong:
        return at(Int32, 4);
    case TypeValeurGA::Simple:
        return at(Real4, 4);
    case TypeValeurGA::Double:
        return at(Real, 8);
    case TypeValeurGA::Date:
        return at(Day, 2);
    case TypeValeurGA::Ensemble:
        return at(Bytes, 4);
    default:
        return {};
    }
}

int familyOf(TypeValeurGA type)
{
    if (isText(type))
        return Texte;
    if (isChoice(type))
        return Choix;
    if (type == TypeValeurGA::Date)
        return Date;
    return type == TypeValeurGA::Double || type == TypeValeurGA::Simple ? Reel : Entier;
}

struct Possibilite {
    QString libelle;
    Byte cochee = 0;
};

// The choices of an enumeration, by value.
std::vector<std::pair<int, QString>> choicesOf(const F_CRT& champ)
{
    std::vector<std::pair<int, QString>> choices;
    const bool enumeration = TypeValeurGA(champ.CR_Type) == TypeValeurGA::Ensemble;
    for (const auto& entry : codeTable(enumeration ? int(champ.CR_Table) : tableOuiNon).entries) {
        if (entry.code <= mostChoices)
            choices.emplace_back(
                entry.code - 1,
                LibelleCodeTable(enumeration ? int(champ.CR_Table) : tableOuiNon, entry.code));
    }
    return choices;
}

bool accepts(ConditionGA condition, int value)
{
    if (condition.champ.type == TypeValeurGA::Ensemble)
        return valueOf(condition.minimum, condition.champ).testBit(value);
    return value >= condition.minimum[0] && value <= condition.maximum[0];
}

class SaisieCondition : public ContexteStandard {
public:
    SaisieCondition(const F_CRT& champ, const ConditionGA& initial)
        : condition(initial), champ_(champ), options(*this, champ, condition.options)
    {
        titre_ = champ.CR_Titre;
        bind("titre", titre_);
        bind("borneInf", valueOf(condition.minimum, condition.champ));
        bind("borneSup", valueOf(condition.maximum, condition.champ));
        onValidate(champBorne, [this](FieldCall& call) { return chooseCode(call); });
        if (condition.champ.type == TypeValeurGA::Date)
            declareDates();
        if (isChoice(condition.champ.type))
            declareChoices();
        FIN_STD_DeclareCommande(Commande::Valider, [this] { return validate(); });
    }

    JeuModes familles() const
    {
        JeuModes shown{0, familyOf(condition.champ.type)};
        shown |= options.familles();
        return shown;
    }

    ConditionGA condition;

private:
    void declareChoices()
    {
        for (const auto& [value, label] : choicesOf(champ_)) {
            valeurs_.push_back(value);
            choix_.push_back({label, accepts(condition, value)});
        }
        rows_ = &MemoryRows::declare(
            *this, 1, [this] { return int(choix_.size()); }, [](int) {});
        bindGroup(200, [this](int numero) {
            Possibilite& row = choix_[std::min<std::size_t>(rows_->current(), choix_.size() - 1)];
            return numero == 1 ? ValueRef(row.cochee) : ValueRef(row.libelle);
        });
    }

    // A new condition proposes to end today. Whoever types since when wants those to come too, and
    // gets the proposal back when he takes it away again.
    void declareDates()
    {
        const ValueRef debut = valueOf(condition.minimum, condition.champ);
        const ValueRef fin = valueOf(condition.maximum, condition.champ);
        const double aujourdhui = DonneDateDeTravail();
        const bool nouvelle = debut.number() == 0 && fin.number() == aujourdhui;
        if (debut.number() == PremierJour && fin.number() != DateSansFin)
            debut.setNumber(0);
        onValidate(champDebut, [=, this](FieldCall& call) {
            const bool donne = call.value.number() != 0;
            if (!nouvelle || !call.changed() || donne == finRetiree_ ||
                fin.number() != (donne ? aujourdhui : 0))
                return Answer::Yes;
            finRetiree_ = donne;
            fin.setNumber(donne ? 0 : aujourdhui);
            return Answer::YesRedisplay;
        });
    }

    Answer chooseCode(FieldCall& call)
    {
        const int genre = genreDAffectation(condition.champ);
        if (!call.zoom())
            return Answer::Yes;
        QString code = call.value.text();
        if (genre == 0 || !chooseBorne(genre, code))
            return Answer::No;
        call.value.setText(code);
        return Answer::YesRedisplay;
    }

    bool storeChoices()
    {
        std::vector<int> ticked;
        for (std::size_t row = 0; row < choix_.size(); ++row) {
            if (choix_[row].cochee)
                ticked.push_back(valeurs_[row]);
        }
        if (ticked.empty())
            return false;
        if (condition.champ.type == TypeValeurGA::Booleen) {
            condition.minimum[0] = Byte(ticked.front());
            condition.maximum[0] = Byte(ticked.back());
            return true;
        }
        condition.minimum = {};
        for (const int value : ticked)
            valueOf(condition.minimum, condition.champ).setBit(value, true);
        condition.maximum = condition.minimum;
        return true;
    }

    // One empty bound is no limit, and leaves out the empty values; two empty ones ask for them.
    bool inOrder()
    {
        const ValueRef lower = valueOf(condition.minimum, condition.champ);
        const ValueRef upper = valueOf(condition.maximum, condition.champ);
        if (condition.champ.type == TypeValeurGA::Date && upper.number() == 0 &&
            lower.number() != 0)
            upper.setNumber(DateSansFin);
        else if (condition.champ.type == TypeValeurGA::Date && lower.number() == 0 &&
                 upper.number() != 0)
            lower.setNumber(PremierJour);
        if (isText(condition.champ.type) && isBlank(upper.text()) && !isBlank(lower.text()))
            condition.maximum = conditionOuverte(champ_).maximum;
        if (condition.champ.type == TypeValeurGA::Date)
            return rangDuJour(DayNumber(lower.number())) <= rangDuJour(DayNumber(upper.number()));
        return isText(condition.champ.type) ? foldText(lower.text()) <= foldText(upper.text())
                                            : lower.number() <= upper.number();
    }

    ScreenAnswer validate()
    {
        int refusal = 0;
        if (!options.complet())
            refusal = messageSansSujet;
        else if (isChoice(condition.champ.type))
            refusal = storeChoices() ? 0 : messageSansChoix;
        else if (!inOrder())
            refusal = MessageStandard::IntervalleInverse;
        if (refusal == 0)
            return ScreenAnswer::Close;
        MAIN_AfficheMessage(Boite::Information, refusal);
        return ScreenAnswer::Stay;
    }

    const F_CRT& champ_;
    bool finRetiree_ = false;
    QString titre_;
    std::vector<int> valeurs_;
    std::vector<Possibilite> choix_;
    MemoryRows* rows_ = nullptr;

public:
    SaisieOptionsGA options;
};

class SaisieTri : public ContexteStandard {
public:
    SaisieTri(const F_CRT& champ, const TriGA& initial)
        : tri(initial), options(*this, champ, tri.options), titre_(champ.CR_Titre)
    {
        bind("titre", titre_);
        bind("saut", tri.saut);
        bind("rupture", tri.rupture);
        enabledIf(tri.saut, [this] { return tri.rupture != 0; });
        onValidate(tri.rupture, [this](FieldCall& call) {
            if (call.value.integer() == 0)
                tri.saut = 0;
            return Answer::YesRedisplay;
        });
        FIN_STD_DeclareCommande(Commande::Valider, [this] {
            if (options.complet())
                return ScreenAnswer::Close;
            MAIN_AfficheMessage(Boite::Information, messageSansSujet);
            return ScreenAnswer::Stay;
        });
    }

    TriGA tri;
    SaisieOptionsGA options;

private:
    QString titre_;
};

} // namespace

ConditionGA conditionOuverte(const F_CRT& champ)
{
    ConditionGA condition;
    condition.champ = champDe(champ);
    const ValueRef upper = valueOf(condition.maximum, condition.champ);
    switch (condition.champ.type) {
    case TypeValeurGA::Chaine:
    case TypeValeurGA::Caracteres:
        upper.setText(QString(condition.champ.taille, u'Z'));
        break;
    case TypeValeurGA::Ensemble:
        condition.minimum.fill(0xFF);
        condition.maximum.fill(0xFF);
        break;
    case TypeValeurGA::Booleen:
        upper.setNumber(1);
        break;
    case TypeValeurGA::Date:
        upper.setNumber(DonneDateDeTravail());
        break;
    default:
        for (const double largest : {99999999.99, 99999999.0, 65535.0, 32767.0, 255.0}) {
            if ((upper.isReal() || largest == std::floor(largest)) && upper.setNumber(largest))
                break;
        }
        break;
    }
    return condition;
}

QString decritValeurs(const F_CRT& champ, const ConditionGA& condition)
{
    ConditionGA shown = condition;
    const TypeValeurGA type = condition.champ.type;
    if (isChoice(type)) {
        QStringList accepted;
        const auto choices = choicesOf(champ);
        for (const auto& [value, label] : choices) {
            if (accepts(condition, value))
                accepted << label;
        }
        return accepted.size() == std::ssize(choices) ? programText(u"GATOUT")
                                                      : accepted.join(programText(u"GAOU"));
    }
    const auto text = [&](ConditionGA::Borne& bound) {
        const ValueRef value = valueOf(bound, condition.champ);
        if (isText(type))
            return value.text();
        if (type == TypeValeurGA::Date)
            return FormateDate(DayNumber(value.number()));
        return QLocale(QLocale::French).toString(value.number(), 'f', champ.CR_Decimales);
    };
    if (type == TypeValeurGA::Date && valueOf(shown.maximum, shown.champ).number() == DateSansFin)
        return programText(u"GADEP").arg(text(shown.minimum));
    const double debut =
        type == TypeValeurGA::Date ? valueOf(shown.minimum, shown.champ).number() : 1;
    if (debut == 0 && valueOf(shown.maximum, shown.champ).number() == 0)
        return programText(u"GASAND");
    if (debut == 0 || debut == PremierJour)
        return programText(debut == 0 ? u"GAJUSV" : u"GAJUS").arg(text(shown.maximum));
    return programText(u"GADEA").arg(text(shown.minimum), text(shown.maximum));
}

bool enterCondition(const F_CRT& champ, ConditionGA& condition)
{
    const auto saisie = std::make_shared<SaisieCondition>(champ, condition);
    if (OuvreEcran(Condition, saisie, {.modes = saisie->familles(), .alwaysModal = true}) !=
        Commande::Valider)
        return false;
    condition = saisie->condition;
    return true;
}

bool enterTri(const F_CRT& champ, TriGA& tri)
{
    const auto saisie = std::make_shared<SaisieTri>(champ, tri);
    JeuModes shown{0};
    shown |= saisie->options.familles();
    if (OuvreEcran(Tri, saisie, {.modes = shown, .alwaysModal = true}) != Commande::Valider)
        return false;
    tri = saisie->tri;
    return true;
}

} // namespace ravo
