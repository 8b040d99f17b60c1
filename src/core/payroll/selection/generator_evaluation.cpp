#include "core/payroll/selection/generator_evaluation.h"

#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/forms/input_masks.h"
#include "core/payroll/constants/constant_definition.h"
#include "core/payroll/employees/criteria.h"
#include "core/payroll/employees/period_value.h"
#include "core/payroll/selection/field_dictionary.h"
#include "core/runtime/interaction.h"
#include "core/runtime/text_forms.h"

#include <cmath>

namespace ravo {
namespace {

using Borne = ConditionGA::Borne;

template <typename T>
T load(const Borne& bytes, std::size_t offset = 0)
{
    T value;
    std::memcpy(&value, bytes.data() + offset, sizeof value);
    return value;
}

// An exponent biased by 129, then 39 bits of fraction and the sign.
double loadReal48(const Borne& bytes)
{
    if (bytes[0] == 0)
        return 0;
    constexpr std::uint64_t leadingBit = 1ULL << 39;
    const std::uint64_t fraction = load<std::uint64_t>(bytes, 1) % leadingBit;
    const double magnitude = std::ldexp(double(leadingBit + fraction), bytes[0] - 129 - 39);
    return bytes[5] & 0x80 ? -magnitude : magnitude;
}

// 64 bits of mantissa, then an exponent biased by 16383 and the sign.
double loadExtended(const Borne& bytes)
{
    const int exponent = load<std::uint16_t>(bytes, 8) & 0x7FFF;
    const double magnitude = std::ldexp(double(load<std::uint64_t>(bytes)), exponent - 16383 - 63);
    return bytes[9] & 0x80 ? -magnitude : magnitude;
}

// Nothing for a type that is no number.
std::optional<double> numberOf(const Borne& bytes, TypeValeurGA type)
{
    using enum TypeValeurGA;
    switch (type) {
    case Octet:
    case Booleen:
        return bytes[0];
    case Entier:
        return load<std::int16_t>(bytes);
    case Date:
        return rangDuJour(load<std::int16_t>(bytes));
    case Mot:
        return load<std::uint16_t>(bytes);
    case EntierLong:
        return load<std::int32_t>(bytes);
    case Reel48:
        return loadReal48(bytes);
    case Simple:
        return load<float>(bytes);
    case Double:
        return load<double>(bytes);
    case Etendu:
        return loadExtended(bytes);
    default:
        return std::nullopt;
    }
}

bool isText(TypeValeurGA type)
{
    return type == TypeValeurGA::Caracteres || type == TypeValeurGA::Chaine;
}

QString textOf(const Borne& bytes, const ChampGA& champ)
{
    if (champ.type == TypeValeurGA::Chaine)
        return load<ShortString<ChampGA::maxSize>>(bytes);
    return trimmedRight(load<FixedText<ChampGA::maxSize>>(bytes).text().left(champ.taille));
}

// The input mask of a code; 0 for a field that has none.
int maskOf(const ChampGA& champ)
{
    constexpr int groupeIdentite = 31;
    if (champ.numero == 1 &&
        (champ.groupe == groupeIdentite || champ.groupe == F_SAL::table().number()))
        return masqueMatricule;
    constexpr int groupeSalaire = 35, compteAuxiliaire = 19;
    if (champ.groupe == groupeSalaire && champ.numero == compteAuxiliaire)
        return NumeroMasque::CompteAuxiliaire;
    const bool isTitle = champ.numero >= 110;
    return isTitle ? 0 : genreDAffectation(champ);
}

bool textMatches(const ConditionGA& condition, const QString& value)
{
    constexpr int comparedLength = 80;
    const auto comparable = [&](const QString& text, int width) {
        const QString folded = foldText(text);
        const int mask = maskOf(condition.champ);
        return fixedWidth(mask != 0 ? MASQUE_Applique(mask, false, folded) : folded, width);
    };
    const QString compared = comparable(value, comparedLength);
    const QString maximum =
        comparable(textOf(condition.maximum, condition.champ), ChampGA::maxSize);
    return compared >= comparable(textOf(condition.minimum, condition.champ), comparedLength) &&
           compared <= maximum.leftJustified(comparedLength, u'Z');
}

bool matches(const ConditionGA& condition, const ValeurGA& value)
{
    const TypeValeurGA type = condition.champ.type;
    if (isText(type))
        return textMatches(condition, value.texte);
    if (type == TypeValeurGA::Ensemble)
        return load<BitSet<4>>(condition.minimum).test(int(value.nombre));

    const std::optional<double> minimum = numberOf(condition.minimum, type);
    if (!minimum) {
        bip_erreur();
        return false;
    }
    const double number = type == TypeValeurGA::Simple ? float(value.nombre)
                          : type == TypeValeurGA::Date ? rangDuJour(DayNumber(value.nombre))
                                                       : value.nombre;
    return number >= *minimum && number <= *numberOf(condition.maximum, type);
}

// Ranges of one value are alternatives. Another item, constant, day or period makes another value.
bool testSameValue(const ConditionGA& one, const ConditionGA& other)
{
    // What an earlier choice of period left behind says nothing.
    const auto asked = [](OptionsGA options) {
        if (options.occurrence() == 0)
            options.setOccurrence(1);
        if (options.periode == OptionsGA::Dates)
            options.numeroPeriode = options.anneesAvant = 0;
        else
            options.debut = options.fin = 0;
        return options;
    };
    return one.champ.identifiant == other.champ.identifiant &&
           sameBytes(asked(one.options), asked(other.options));
}

// Wide numbers are kept as reals, which sort with their sign.
SortValueField sortValueField(const ChampGA& champ)
{
    using enum TypeValeurGA;
    switch (champ.type) {
    case Caracteres:
        return {FieldType::Characters, champ.taille};
    case Chaine:
        return {FieldType::String, champ.taille + 1};
    case Octet:
    case Booleen:
    case Ensemble:
        return {FieldType::Code, 1};
    case Mot:
        return {FieldType::Code, 2};
    case Entier:
    case Date:
        return {FieldType::Date, 2};
    default:
        return {FieldType::Real, 8};
    }
}

void store(const ValeurGA& value, const SortValueField& field, RecordBytes place)
{
    using Type = ValueRef::Type;
    const auto at = [&](Type type) { return ValueRef(type, place.data(), place.size()); };
    std::ranges::fill(place, 0);
    if (field.type == FieldType::Characters || field.type == FieldType::String)
        at(field.type == FieldType::String ? Type::ShortString : Type::FixedText)
            .setText(value.texte);
    else if (field.type == FieldType::Code)
        at(field.size == 1 ? Type::Byte : Type::UInt16).setNumber(value.nombre);
    else
        at(field.type == FieldType::Date ? Type::Int16 : Type::Real).setNumber(value.nombre);
}

} // namespace

std::vector<SortValueField> sortValueFields(const SelectionGA& selection)
{
    std::vector<SortValueField> fields;
    for (const TriGA& tri : selection.tris())
        fields.push_back(sortValueField(tri.champ));
    return fields;
}

bool litLeBulletin(const ChampGA& champ, const OptionsGA& options)
{
    constexpr int valeurConstante = 254;
    if (options.periode != OptionsGA::Aucune)
        return false;
    if (champ.groupe == GroupeGA::Rubriques)
        return champ.numero >= premierMontantGA;
    const auto constante = champ.groupe == GroupeGA::Constantes && champ.numero == valeurConstante
                               ? readConstante(options.code())
                               : std::nullopt;
    return constante && readsPayslip(*constante) && !carriesTotals(*constante);
}

void retireConditionsDuBulletin(SelectionGA& selection)
{
    const auto all = std::span(selection.toutesConditions).first(selection.nbConditions);
    const auto removed = std::ranges::remove_if(all, [](const ConditionGA& condition) {
        return litLeBulletin(condition.champ, condition.options);
    });
    selection.nbConditions -= Byte(removed.size());
}

// Once a payslip is closed, its amounts are those that the month's history has.
ValeurGA EvaluateurGA::value(const ChampGA& champ, const OptionsGA& options)
{
    if (!bulletinClos_)
        return fields_.value(champ, options);
    const auto [known, isNew] = duBulletin_.try_emplace(&options);
    if (isNew)
        known->second = litLeBulletin(champ, options);
    OptionsGA closed = options;
    if (known->second) {
        closed.periode = OptionsGA::Mois;
        closed.numeroPeriode = closed.anneesAvant = 0;
    }
    return fields_.value(champ, closed);
}

bool EvaluateurGA::meetsConditions()
{
    const std::span<const ConditionGA> conditions = selection_.conditions();
    for (auto first = conditions.begin(); first != conditions.end(); ++first) {
        const auto isAlternative = [&](const ConditionGA& other) {
            return testSameValue(other, *first);
        };
        if (std::any_of(conditions.begin(), first, isAlternative))
            continue;
        const ValeurGA value = this->value(first->champ, first->options);
        if (std::none_of(first, conditions.end(), [&](const ConditionGA& other) {
                return isAlternative(other) && matches(other, value);
            }))
            return false;
    }
    return true;
}

bool EvaluateurGA::EvalueSelectionGA(const F_SAL& salarie, RecordBytes valeursDeTri)
{
    fields_.setEmployee(salarie);
    bulletinClos_ = !isCalculated(salarie) && DonneEtatPaieAffiche(salarie) != EtatPaie::ACalculer;
    if (!meetsConditions())
        return false;

    // The last sort field is always the matricule, so a lone one needs no reading.
    const bool byMatriculeOnly = selection_.nbTris == 1;
    for (const TriGA& tri : selection_.tris()) {
        const SortValueField field = sortValueField(tri.champ);
        if (valeursDeTri.size() < std::size_t(field.size))
            break;
        ValeurGA value = byMatriculeOnly ? ValeurGA{0, salarie.SA_Matricule}
                                         : this->value(tri.champ, tri.options);
        if (tri.champ.type == TypeValeurGA::Date)
            value.nombre = rangDuJour(DayNumber(value.nombre));
        store(value, field, valeursDeTri.first(field.size));
        valeursDeTri = valeursDeTri.subspan(field.size);
    }
    return true;
}

bool SalarieSelectionne(const F_SAL& salarie, bool parSelectionGA, const F_SEL& criteres)
{
    if (!parSelectionGA)
        return TRIS_SalarieDansCriteres(salarie, criteres);
    const QString nom = nomSelectionGACourante();
    const auto selection = std::make_unique<SelectionGA>();
    return nom.isEmpty() ||
           (SELGA_Lit(nom, *selection) && EvaluateurGA(*selection).EvalueSelectionGA(salarie));
}

} // namespace ravo
