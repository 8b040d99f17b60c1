#include "core/payroll/selection/field_dictionary.h"

#include "core/database/own-format/own_files.h"
#include "core/datamodel/binder/standard_binder.h"
#include "core/datamodel/histories/history_kinds.h"
#include "core/datamodel/histories/kept_fields.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/dictionary.h"
#include "core/datamodel/tables/table_types.h"
#include "core/forms/lists/column_definitions.h"
#include "core/payroll/constants/plan_text.h"
#include "core/payroll/selection/generator_fields.h"
#include "core/platform/paths.h"
#include "core/runtime/exceptions.h"
#include "core/runtime/program.h"

#include <set>

namespace ravo {

namespace {

constexpr int capacity = 700;
constexpr int longestField = 254;
constexpr char retired = '?';

QString fileName()
{
    return PrefixeProgramme() + ".CRT";
}

struct Format {
    TypeValeurGA type;
    int size;
    int decimals = 0;
};

constexpr Format yesOrNo{TypeValeurGA::Booleen, 3};
constexpr Format choice{TypeValeurGA::Ensemble, 25};
constexpr Format wholeNumber{TypeValeurGA::EntierLong, 8};
constexpr Format amount{TypeValeurGA::Double, 12, 2};
constexpr Format date{TypeValeurGA::Date, 10};

// Nothing for a value that cannot be compared nor printed.
std::optional<Format> formatOf(const ValueRef& value)
{
    using enum ValueRef::Type;
    switch (value.type()) {
    case ShortString:
        return Format{TypeValeurGA::Chaine, value.capacity()};
    case FixedText:
        return Format{TypeValeurGA::Caracteres, value.capacity()};
    case Byte:
        return Format{TypeValeurGA::Octet, 3};
    case Int16:
    case UInt16:
    case Int32:
        return wholeNumber;
    case Real4:
    case Real:
        return amount;
    case Day:
        return date;
    default:
        return std::nullopt;
    }
}

// One more than the kind of history that keeps a field of the personnel record.
int historyOf(const NamedField& named)
{
    if (named.table != &F_RENSSAL::table())
        return 0;
    const std::size_t offset = named.field->offset;
    for (int type = 0; type <= TypeHistorique::BTP; ++type) {
        for (const KeptField& kept : keptFields(type)) {
            if (offset >= kept.inPersonnel && offset < kept.inPersonnel + kept.size)
                return type + 1;
        }
    }
    return 0;
}

void setFormat(F_CRT& entry, const Format& format)
{
    entry.CR_Type = Byte(format.type);
    entry.CR_Taille = std::min(format.size, longestField);
    entry.CR_Decimales = format.decimals;
}

void takeFromSchema(F_CRT& entry, const NamedField& named)
{
    if (entry.CR_Titre.isEmpty())
        entry.CR_Titre = titleOf(named);
    std::vector<Byte> record(named.table->bufferSize);
    if (const auto format = formatOf(fieldValue(record, *named.field)))
        setFormat(entry, *format);
}

void readClause(F_CRT& entry, const PlanClause& clause)
{
    const auto takes = [&](const Format& format) {
        clause.expectWords(0, 0);
        setFormat(entry, format);
    };
    if (clause.keyword == "dans") {
        entry.CR_Parent = clause.integer(0, 1, SourceGA::Racine);
    } else if (clause.keyword == "table") {
        setFormat(entry, choice);
        entry.CR_Table = clause.integer(0, 1, 9999);
    } else if (clause.keyword == "texte") {
        setFormat(entry, {TypeValeurGA::Chaine, clause.integer(0, 1, longestField)});
    } else if (clause.keyword == "nombre") {
        takes(wholeNumber);
    } else if (clause.keyword == "montant") {
        takes(amount);
    } else if (clause.keyword == "date") {
        takes(date);
    } else if (clause.keyword == "oui-non") {
        takes(yesOrNo);
    } else if (clause.keyword == "ligne") {
        entry.CR_Ligne = clause.integer(0, 1, 9);
    } else if (clause.keyword == "genre") {
        entry.CR_Type = clause.integer(0, 1, 255);
    } else if (clause.keyword == "retire") {
        entry.CR_Etat = retired;
    } else {
        clause.refuseKeyword();
    }
}

void readField(F_CRT& entry, const PlanEntry& source)
{
    const QStringList numbers = source.code.split(u'.');
    if (numbers.front().toInt() != 0) {
        entry.CR_Groupe = PlanClause{source.place, "groupe", numbers}.integer(0, 1, 255);
        entry.CR_Numero = PlanClause{source.place, "champ", numbers}.integer(1, 1, 255);
        return;
    }
    const NamedField& named = namedField(source.code);
    if (named.groupe == 0)
        source.refuse("ce champ n'existe pas, ou n'a pas de numéro");
    entry.CR_Groupe = named.groupe;
    entry.CR_Numero = named.numero;
    entry.CR_Historique = historyOf(named);
    takeFromSchema(entry, named);
}

std::vector<F_CRT> readSource()
{
    std::vector<F_CRT> entries;
    std::set<std::pair<int, int>> fields;
    int group = SourceGA::Racine;
    for (const PlanEntry& source : readPlanFile(dataFolder() + "generator/fields.txt")) {
        F_CRT entry;
        entry.CR_Titre = source.titleWithin(decltype(entry.CR_Titre)::capacity);
        const int opened = source.code.toInt();
        if (opened == 0) {
            entry.CR_Parent = group;
            readField(entry, source);
        }
        for (const PlanClause& clause : source.clauses)
            readClause(entry, clause);
        if (opened != 0)
            group = opened;
        entry.CR_Code = opened != 0 ? Byte(opened) : entry.CR_Parent;
        entry.CR_Rang = int(entries.size()) + 1;
        if (entry.CR_Titre.isEmpty())
            source.refuse("il lui faut un intitulé");
        if (opened == 0 && entry.CR_Type == 0)
            source.refuse("il lui faut un type");
        if (opened == 0 && !fields.insert({entry.CR_Groupe, entry.CR_Numero}).second)
            source.refuse("ce champ y est déjà");
        entries.push_back(entry);
    }
    return entries;
}

std::vector<F_CRT>& entries()
{
    static std::vector<F_CRT> loaded;
    return loaded;
}

FieldKind kindOf(const F_CRT& entry)
{
    const auto type = TypeValeurGA(entry.CR_Type);
    return type == TypeValeurGA::Reel48 ? FieldKind::Double : FieldKind(type);
}

DefinedColumn columnOf(const F_CRT& entry)
{
    DefinedColumn column{.champ = {}, .title = entry.CR_Titre};
    column.champ.CodeFile = entry.CR_Groupe;
    column.champ.CodeChamp = entry.CR_Numero;
    column.champ.TypeChamp = kindOf(entry);
    column.champ.LG = entry.CR_Taille;
    column.champ.CodeMulti = entry.CR_Table;
    column.champ.Decimales = entry.CR_Decimales;
    column.champ.Signe = column.champ.Millier = entry.CR_Decimales != 0;
    return column;
}

std::optional<DefinedColumn> columnOf(const F_CRT* entry)
{
    return entry ? std::optional(columnOf(*entry)) : std::nullopt;
}

} // namespace

bool hasSeveralFiches(int groupe)
{
    static const std::set<int> groups{7, 13, 14, 22, 23, 27, 38, 54};
    return groups.contains(groupe);
}

int tableDuCout(const F_CRT& champ)
{
    constexpr int firstOfNature = 3, lastOfNature = 6, ofGroups = 10;
    const int numero = champ.CR_Numero;
    if (champ.CR_Groupe != GroupeGA::CoutsDeFormation)
        return 0;
    if (numero >= firstOfNature && numero <= lastOfNature)
        return TypeTableGRH::NatureCout;
    return numero >= firstOfNature + ofGroups && numero <= lastOfNature + ofGroups
               ? int(TypeTableGRH::RegroupementNatures)
               : 0;
}

bool hasPeriode(const F_CRT& champ)
{
    constexpr int valeurConstante = 254;
    return (champ.CR_Groupe == GroupeGA::Rubriques && champ.CR_Numero >= premierMontantGA) ||
           (champ.CR_Groupe == GroupeGA::Constantes && champ.CR_Numero == valeurConstante) ||
           (champ.CR_Groupe == GroupeGA::CoutsDeFormation && champ.CR_Code == champ.CR_Groupe);
}

bool isSolde(const F_CRT& champ)
{
    return (champ.CR_Groupe == GroupeGA::Conges && champ.CR_Numero <= GroupeGA::dernierSolde) ||
           (champ.CR_Groupe == GroupeGA::Affectation &&
            champ.CR_Numero == GroupeGA::formationRestante);
}

void installDictionnaireGA()
{
    const File<F_CRT> file;
    bool done = opened(SCREERFICHIER(F_CRT::table(), fileName(), capacity)) &&
                opened(SOUVRIR(file, fileName()));
    for (const F_CRT& entry : readSource()) {
        if (done) {
            *file = entry;
            done = written(SCREER(file));
        }
    }
    if (!done)
        throw Error("Impossible d'écrire " + productPath(fileName()) + '.');
}

bool loadDictionnaireGA()
{
    entries().clear();
    const File<F_CRT> file;
    if (!opened(SOUVRIR(file, fileName())))
        return false;
    for (const F_CRT& entry : records(file, 1))
        entries().push_back(entry);
    std::ranges::sort(entries(), {},
                      [](const F_CRT& entry) { return RecordNumber(entry.NoEnreg); });

    fieldDictionary().byNumber = [](int groupe, int numero) {
        return columnOf(entreeDictionnaire(groupe, numero));
    };
    fieldDictionary().byCode = [](int groupe, const QString& code) {
        return columnOf(entreeDictionnaire(groupe, code.toInt()));
    };
    HistoriqueDuChampGA = [](int identifiant) -> std::optional<int> {
        const F_CRT* entry = entreeDictionnaire(RecordNumber(identifiant));
        return entry && entry->CR_Historique != 0 ? std::optional(entry->CR_Historique - 1)
                                                  : std::nullopt;
    };
    return true;
}

const std::vector<F_CRT>& dictionnaireGA()
{
    return entries();
}

const F_CRT* entreeDictionnaire(RecordNumber numero)
{
    const auto entry = std::ranges::lower_bound(
        entries(), numero, {}, [](const F_CRT& each) { return RecordNumber(each.NoEnreg); });
    return entry != entries().end() && entry->NoEnreg == numero ? &*entry : nullptr;
}

const F_CRT* entreeDictionnaire(int groupe, int numero)
{
    const auto entry = std::ranges::find_if(entries(), [=](const F_CRT& each) {
        return each.CR_Groupe == groupe && each.CR_Numero == numero && !isGroupe(each);
    });
    return entry == entries().end() ? nullptr : &*entry;
}

DefinedColumn colonneDuChamp(const NamedField& champ)
{
    if (const F_CRT* entry = entreeDictionnaire(champ.groupe, champ.numero))
        return columnOf(*entry);
    F_CRT entry;
    takeFromSchema(entry, champ);
    return columnOf(entry);
}

std::vector<const F_CRT*> contenuDuGroupe(int groupe, int ligne)
{
    std::vector<const F_CRT*> content;
    for (const F_CRT& entry : entries()) {
        const bool offered = entry.CR_Ligne == 0 || entry.CR_Ligne == ligne;
        if (entry.CR_Parent == groupe && offered && entry.CR_Etat != retired)
            content.push_back(&entry);
    }
    return content;
}

int ligneDuChamp(const F_CRT& champ)
{
    const auto groupe = std::ranges::find_if(entries(), [&](const F_CRT& each) {
        return isGroupe(each) && each.CR_Code == champ.CR_Parent;
    });
    return groupe == entries().end() ? 0 : int(groupe->CR_Ligne);
}

ChampGA champDe(const F_CRT& entree)
{
    ChampGA champ;
    champ.identifiant = int(RecordNumber(entree.NoEnreg));
    champ.groupe = entree.CR_Groupe;
    champ.numero = entree.CR_Numero;
    champ.type = TypeValeurGA(entree.CR_Type);
    champ.taille = std::min<int>(entree.CR_Taille, ChampGA::maxSize);
    return champ;
}

} // namespace ravo
