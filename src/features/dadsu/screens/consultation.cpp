// What a declaration holds, employee by employee. Each value can be corrected, and is written at
// once.
#include "core/database/company/bases.h"
#include "core/datamodel/tables/table_types.h"
#include "core/forms/field_input.h"
#include "core/runtime/amounts.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "features/dadsu/rules/declaration_tree.h"
#include "features/dadsu/rules/records/F_TDU_BENEFICIAIRE.h"
#include "features/dadsu/rules/records/F_TDU_CONTACT.h"
#include "features/dadsu/rules/records/F_TDU_ENTETE.h"
#include "features/dadsu/rules/records/F_TDU_ETABLISSEMENT.h"
#include "features/dadsu/rules/records/F_TDU_HONORAIRE.h"
#include "features/dadsu/rules/records/F_TDU_ORGANISME.h"
#include "features/dadsu/rules/records/F_TDU_PERIODE.h"
#include "features/dadsu/rules/records/F_TDU_RECAP.h"
#include "features/dadsu/rules/records/F_TDU_SALARIE.h"
#include "features/dadsu/screens/dadsu_screens.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/screens/standard/standard_screen.h"
#include "toolkit/windows/open_screen.h"

#include <QLocale>

namespace ravo {
namespace {

constexpr int messageNonEcrit = 6804;
constexpr int messageValeurRefusee = 6805;
constexpr int commandeActualiser = 620;
enum Champ { Valeur = 20 };

struct Fiche {
    const TableNotes* table;
    std::vector<Byte> octets;
    QString titre;

    ValueRef valeur(const FieldDescription& champ) { return fieldValue(octets, champ); }
};

// An employee, a beneficiary... with the records that hang from him.
struct Dossier {
    QString nom;
    std::vector<Fiche> fiches;
};

PartieDADSU partOf(const FicheDADSU& fiche)
{
    if (fiche.en<F_TDU_ENTETE>() || fiche.en<F_TDU_CONTACT>())
        return PartieDADSU::EnTete;
    if (fiche.en<F_TDU_BENEFICIAIRE>() || fiche.en<F_TDU_HONORAIRE>())
        return PartieDADSU::Honoraires;
    if (fiche.en<F_TDU_ETABLISSEMENT>() || fiche.en<F_TDU_RECAP>())
        return PartieDADSU::Etablissements;
    return PartieDADSU::Salaries;
}

bool startsFile(const FicheDADSU& fiche)
{
    return fiche.en<F_TDU_ENTETE>() || fiche.en<F_TDU_SALARIE>() ||
           fiche.en<F_TDU_BENEFICIAIRE>() || fiche.en<F_TDU_ETABLISSEMENT>();
}

QString textOf(const ValueRef& value)
{
    if (value.type() == ValueRef::Type::Day)
        return value.integer() == 0 ? QString() : FormateDate(DayNumber(value.integer()));
    if (value.isText())
        return value.text().trimmed();
    if (value.isReal())
        return value.number() == 0 ? QString() : QLocale().toString(value.number(), 'f', 2);
    return value.integer() == 0 ? QString() : QString::number(value.integer());
}

// What the text says to a number or a date; nothing when it is no such value.
std::optional<double> readNumber(const ValueRef& value, const QString& text)
{
    if (text.isEmpty())
        return 0;
    const std::optional<double> number = value.type() == ValueRef::Type::Day
                                             ? std::optional<double>(parseDate(text))
                                             : parseNumber(text);
    return number && value.canHold(*number) ? number : std::nullopt;
}

// Null, or why the text is no such value.
const char* refusal(const ValueRef& value, const QString& text)
{
    if (value.isText())
        return text.size() > value.capacity() ? "Ce texte est trop long." : nullptr;
    if (value.type() != ValueRef::Type::Day && mayHaveThousands(text))
        return "Ce nombre se lit de deux façons : écrivez 1250 ou 1,25.";
    if (readNumber(value, text))
        return nullptr;
    return value.type() == ValueRef::Type::Day ? "Une date s'écrit 31/12/2026."
                                               : "Ce n'est pas un nombre.";
}

void setValue(const ValueRef& value, const QString& text)
{
    if (value.isText())
        value.setText(text);
    else
        value.setNumber(readNumber(value, text).value_or(0));
}

// What a declared code means: it begins a text of a code table, or is in a list of the company.
struct SensDuCode {
    const TableDescription& (*table)();
    std::string_view champ;
    int codes;
    int type = 0;
};
const SensDuCode sensDesCodes[] = {
    {F_TDU_ENTETE::table, "Nature", 399},
    {F_TDU_ENTETE::table, "TypeDeclaration", 400},
    {F_TDU_PERIODE::table, "MotifDebut", 0, TypeTable::MotifPeriode},
    {F_TDU_PERIODE::table, "MotifFin", 0, TypeTable::MotifPeriode},
    {F_TDU_PERIODE::table, "Employeurs", 426},
    {F_TDU_PERIODE::table, "Decalage", 394},
    {F_TDU_PERIODE::table, "Activite", 354},
    {F_TDU_PERIODE::table, "StatutProfessionnel", 0, TypeTable::StatutProfessionnel},
    {F_TDU_PERIODE::table, "StatutCategoriel", 353},
    {F_TDU_PERIODE::table, "RegimeBase", 0, TypeTable::RegimeBase},
    {F_TDU_PERIODE::table, "UniteTemps", 395},
    {F_TDU_PERIODE::table, "EmploisMultiples", 426},
    {F_TDU_PERIODE::table, "CategorieConvention", 467},
    {F_TDU_PERIODE::table, "SituationAdministrative", 356},
    {F_TDU_PERIODE::table, "ModaliteRemuneration", 363},
    {F_TDU_PERIODE::table, "Parente", 503},
    {F_TDU_ORGANISME::table, "Organisme", 0, TypeTable::OrganismeDestinataire},
    {F_TDU_HONORAIRE::table, "Code", NaturesHonoraires},
};

QString meaningOf(const TableDescription& table, const FieldDescription& field, const QString& code)
{
    for (const SensDuCode& each : sensDesCodes) {
        if (&each.table() != &table || table.field(each.champ) != &field || code.isEmpty())
            continue;
        return each.codes == 0 ? titreDuCodeDADSU(each.type, code)
                               : libelleDuCodeDADSU(each.codes, code).section(" - ", 1);
    }
    return {};
}

class ConsultationDADSU : public ContexteStandard {
public:
    ConsultationDADSU(int declaration, PartieDADSU partie)
        : base_(GSOC_CheminBase()),
          champs_(MemoryRows::declare(
              *this, 3, [this] { return int(fields_.size()); },
              [this](int row) {
                  libelle_ = record()->table->titleOf(*fields_[row]);
                  valeur_ = textOf(record()->valeur(*fields_[row]));
                  sens_ = meaningOf(record()->table->table, *fields_[row], valeur_);
              }))
    {
        follow(MemoryRows::declare(*this, 1, dossiers_,
                                   [this](const Dossier& each) { nom_ = each.nom; }),
               dossier_, [this] { fiche_ = 0; });
        follow(MemoryRows::declare(
                   *this, 2, [this] { return file() ? int(file()->fiches.size()) : 0; },
                   [this](int row) { titre_ = file()->fiches[row].titre; }),
               fiche_);
        FIN_STD_DeclareCommande(commandeActualiser, [] { return ScreenAnswer::Redisplay; });
        bind("nom", nom_);
        bind("fiche", titre_);
        bind("libelle", libelle_);
        bind("valeur", valeur_);
        bind("sens", sens_);
        onValidate(Valeur, [this](FieldCall& call) { return change(call); });
        champs_.beforeFill = [this] { listFields(); };
        walkVisibleDeclaration(base_, declaration, [&](const FicheDADSU& fiche) {
            // The heading comes a second time for the company's own rubrics.
            if (partOf(fiche) != partie || (fiche.en<F_TDU_ENTETE>() && !dossiers_.empty()))
                return;
            if (startsFile(fiche) || dossiers_.empty())
                dossiers_.push_back({fiche.qui, {}});
            dossiers_.back().fiches.push_back(
                {fiche.table, {fiche.donnees.begin(), fiche.donnees.end()}, titleOf(fiche)});
        });
        if (partie == PartieDADSU::Salaries) // who come by their names at birth
            std::ranges::sort(dossiers_, {}, &Dossier::nom);
    }

private:
    // "Période d'activité : 01/01/2026 - 31/05/2026"
    static QString titleOf(const FicheDADSU& fiche)
    {
        const TableDescription& table = fiche.table->table;
        const auto value = [&](const char* name) {
            const FieldDescription* const field = table.field(name);
            return field ? textOf(fieldValue(fiche.donnees, *field)) : QString();
        };
        QStringList details;
        for (const char* const name : {"Code", "Reference", "Organisme", "Debut", "Fin"}) {
            const QString text = value(name);
            if (text.isEmpty())
                continue;
            const QString meaning = meaningOf(table, *table.field(name), text);
            details << (meaning.isEmpty() ? text : meaning);
        }
        const QString title = QString::fromUtf8(table.title);
        return details.isEmpty() ? title : title + " : " + details.join(" - ");
    }

    // The lists after this one show what hangs from its selected row.
    void follow(MemoryRows& rows, int& selected, const std::function<void()>& changed = {})
    {
        rows.beforeFill = [&rows, &selected] { rows.select(selected); };
        rows.onSelection = [this, &rows, &selected, changed] {
            if (!rows.hasCurrent() || std::exchange(selected, rows.current()) == rows.current())
                return;
            if (changed)
                changed();
            FIN_STD_EnvoieCommande(ecran(), {Command::Screen, commandeActualiser});
        };
    }

    Dossier* file() { return dossier_ < std::ssize(dossiers_) ? &dossiers_[dossier_] : nullptr; }
    Fiche* record()
    {
        return file() && fiche_ < std::ssize(file()->fiches) ? &file()->fiches[fiche_] : nullptr;
    }

    void listFields()
    {
        fields_.clear();
        if (!record())
            return;
        for (const FieldDescription& field : record()->table->table.fields) {
            if (!record()->table->titleOf(field).isEmpty())
                fields_.push_back(&field);
        }
    }

    Answer change(FieldCall& call)
    {
        if (!call.changed())
            return Answer::Yes;
        const FieldDescription& field = *fields_[champs_.current()];
        const QString text = call.value.text().trimmed();
        if (const char* const reason = refusal(record()->valeur(field), text)) {
            MAIN_AfficheMessage(Boite::Information, messageValeurRefusee, reason);
            return Answer::No;
        }
        // Read again, since another user may have changed the rest of it.
        RecordFile stored;
        openTable(&base_.bases(), stored, record()->table->table);
        const RecordNumber number =
            *reinterpret_cast<const RecordPosition*>(record()->octets.data());
        if (found(readRecord(stored, number))) {
            setValue(fieldValue(stored.buffer(), field), text);
            // No payslip explains the amount any more.
            if (field.type == FieldType::Real && &stored.table() == &F_TDU_SALARIE::table())
                stored.as<F_TDU_SALARIE>()->ADeclarerANouveau = 1;
        }
        if (!found(stored.status()) || !written(SMODIFIER(stored))) {
            MAIN_AfficheMessage(Boite::Information, messageNonEcrit);
            return Answer::No;
        }
        record()->octets = {stored.buffer().begin(), stored.buffer().end()};
        return Answer::YesRedisplay;
    }

    const BaseDADSU base_;
    std::vector<Dossier> dossiers_;
    std::vector<const FieldDescription*> fields_;
    QString nom_;
    QString titre_;
    QString libelle_;
    QString valeur_;
    QString sens_;
    int dossier_ = 0; // the selected rows
    int fiche_ = 0;
    MemoryRows& champs_;
};

} // namespace

void consulteDADSU(int declaration, PartieDADSU partie)
{
    OuvreEcran(EcranDADSU::Consultation, std::make_shared<ConsultationDADSU>(declaration, partie),
               {.alwaysModal = true});
}

} // namespace ravo
