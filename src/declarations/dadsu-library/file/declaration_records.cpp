#include "declarations/dadsu-library/file/declaration_records.h"

#include "database/read_guard.h"
#include "declarations/dadsu/records/F_TDU_BASEBRUTE.h"
#include "declarations/dadsu/records/F_TDU_BASEPLAFONNEE.h"
#include "declarations/dadsu/records/F_TDU_BASEPREV.h"
#include "declarations/dadsu/records/F_TDU_BENEFICIAIRE.h"
#include "declarations/dadsu/records/F_TDU_CONTACT.h"
#include "declarations/dadsu/records/F_TDU_ENTETE.h"
#include "declarations/dadsu/records/F_TDU_ETABLISSEMENT.h"
#include "declarations/dadsu/records/F_TDU_EVENEMENT.h"
#include "declarations/dadsu/records/F_TDU_EXONERATION.h"
#include "declarations/dadsu/records/F_TDU_HONORAIRE.h"
#include "declarations/dadsu/records/F_TDU_ISOLEE.h"
#include "declarations/dadsu/records/F_TDU_MONTANT.h"
#include "declarations/dadsu/records/F_TDU_MOTIFPREV.h"
#include "declarations/dadsu/records/F_TDU_ORGANISME.h"
#include "declarations/dadsu/records/F_TDU_PERIODE.h"
#include "declarations/dadsu/records/F_TDU_PREAVIS.h"
#include "declarations/dadsu/records/F_TDU_PREVETAB.h"
#include "declarations/dadsu/records/F_TDU_PREVOYANCE.h"
#include "declarations/dadsu/records/F_TDU_PRIME.h"
#include "declarations/dadsu/records/F_TDU_RAPPEL.h"
#include "declarations/dadsu/records/F_TDU_RECAP.h"
#include "declarations/dadsu/records/F_TDU_SALARIE.h"
#include "runtime/dates.h"

namespace ravo {
namespace {

struct Stopped {};

class Walk {
public:
    Walk(const BaseDADSU& base, const std::function<bool(const FicheDADSU&)>& visit)
        : base_(base), visit_(visit)
    {
    }

    void declaration(int id)
    {
        const auto headings = base_.fichier<F_TDU_ENTETE>();
        PrepareCleEnteteDADSU(headings, id);
        if (!found(SCHERCHER(headings, 1)))
            throw Stopped();
        F_TDU_ENTETE heading = headings;
        who_ = "En-tête";
        show(heading, "S10");
        children(heading.IdEntete, &F_TDU_CONTACT::IdEntete, "S10");
        who_ = heading.Siege_Nom;
        show(heading, "S20");

        children(id, &F_TDU_SALARIE::TDU_Declaration, "S30",
                 [&](const F_TDU_SALARIE& employee) { periods(id, employee.NumeroSalarie); });
        children(
            id, &F_TDU_BENEFICIAIRE::TDU_Declaration, "S70",
            [&](const F_TDU_BENEFICIAIRE& beneficiary) {
                children(beneficiary.IdBeneficiaire, &F_TDU_HONORAIRE::IdBeneficiaire, "S70");
            },
            2);
        children(id, &F_TDU_ETABLISSEMENT::TDU_Declaration, "S80");
        children(id, &F_TDU_PREVETAB::TDU_Declaration);
        children(id, &F_TDU_RECAP::TDU_Declaration);
    }

private:
    void periods(int declaration, int employee)
    {
        const auto mine = [&](const auto& record) {
            return record.TDU_Declaration == declaration && record.NumeroSalarie == employee;
        };
        const auto periods = base_.fichier<F_TDU_PERIODE>();
        PrepareClePeriodeSalarieDADSU(periods, declaration, employee);
        for (F_TDU_PERIODE period : recordsFromKey(periods, 2)) {
            if (!mine(period))
                break;
            show(period, "S41");
            const int id = period.IdPeriode;
            children(id, &F_TDU_BASEBRUTE::IdPeriode, "S41");
            children(id, &F_TDU_BASEPLAFONNEE::IdPeriode, "S41");
            children(id, &F_TDU_ISOLEE::IdPeriode, "S41");
            children(id, &F_TDU_EXONERATION::IdPeriode, "S41");
            children(id, &F_TDU_ORGANISME::IdPeriode);
            children(id, &F_TDU_PRIME::IdPeriode);
            children(id, &F_TDU_MONTANT::IdPeriode);
            children(id, &F_TDU_PREAVIS::IdPeriode);
            children(id, &F_TDU_RAPPEL::IdPeriode);
            children(id, &F_TDU_PREVOYANCE::IdPeriode, "S45",
                     [&](const F_TDU_PREVOYANCE& contract) {
                         children(contract.IdContrat, &F_TDU_MOTIFPREV::IdContrat, "S45");
                         children(contract.IdContrat, &F_TDU_BASEPREV::IdContrat, "S45");
                     });
        }
        const auto absences = base_.fichier<F_TDU_EVENEMENT>();
        PrepareCleEvenementDADSU(absences, declaration, employee, 0);
        for (F_TDU_EVENEMENT absence : recordsFromKey(absences, 1)) {
            if (!mine(absence))
                break;
            show(absence, "S46");
        }
    }

    // The records whose link is that number, each followed by what `then` shows.
    template <DictionaryRecord R>
    void children(int parent, Int32 R::*link, const char* structure = "",
                  const std::type_identity_t<std::function<void(const R&)>>& then = {},
                  int index = 1)
    {
        const auto file = base_.fichier<R>();
        SVIDER(file);
        (*file).*link = parent;
        for (R record : recordsFromKey(file, index)) {
            if (record.*link != parent)
                break;
            name(record);
            show(record, structure);
            if (then)
                then(record);
        }
    }

    void name(const auto&) {}
    void name(const F_TDU_SALARIE& employee)
    {
        who_ = QString("%1 %2 %3").arg(employee.Matricule, employee.Nom, employee.Prenoms);
    }
    void name(const F_TDU_BENEFICIAIRE& b)
    {
        who_ = b.RaisonSociale.isBlank() ? b.Nom.text() : b.RaisonSociale.text();
    }
    void name(const F_TDU_ETABLISSEMENT& site) { who_ = site.NomComplet; }

    template <DictionaryRecord R>
    void show(R& record, const char* structure)
    {
        if (!visit_(
                {&R::notes(), {reinterpret_cast<Byte*>(&record), sizeof record}, structure, who_}))
            throw Stopped();
    }

    const BaseDADSU& base_;
    const std::function<bool(const FicheDADSU&)>& visit_;
    QString who_;
};

// A Real holds what is left of many additions.
constexpr double nothing = 0.005;

QString dateText(DayNumber day)
{
    return day == 0 ? QString() : toQDate(day).toString("ddMMyyyy");
}

QString valueOf(const TCustomTableRubrique& rubric, const FicheDADSU& fiche, const ValueRef& value)
{
    switch (rubric.Type) {
    case TypeZone::Date:
    case TypeZone::Date4:
        return dateText(DayNumber(value.integer()));
    case TypeZone::Booleen:
        return rubric.ConditionsTransfert.section('|', value.integer() != 0 ? 0 : 1,
                                                  value.integer() != 0 ? 0 : 1);
    case TypeZone::Signe:
        return std::lround(value.number()) < 0 ? "N" : "";
    case TypeZone::Texte:
    case TypeZone::Siret:
        break;
    default: {
        const double amount = value.number() * (rubric.IndicateurCent ? 100 : 1);
        if (!rubric.ZeroAutorise && std::abs(amount) < nothing)
            return {};
        const bool signedApart = rubric.Type == TypeZone::Montant;
        return QString::number(std::llround(signedApart ? std::abs(amount) : amount));
    }
    }
    QString text = value.text().trimmed();
    if (const auto* employee = rubric.Calcul ? fiche.en<F_TDU_SALARIE>() : nullptr)
        text = employee->JourNaissance + employee->MoisNaissance.text() +
               employee->AnneeNaissance.text();
    text = rubric.Majuscule ? text.toUpper() : text;
    const QChar filler = rubric.CaractereCadrage.isEmpty() ? ' ' : rubric.CaractereCadrage.front();
    return text.isEmpty() || rubric.Cadrage == 0 ? text
           : rubric.Cadrage == 1 ? text.leftJustified(rubric.LongueurCadrage, filler)
                                 : text.rightJustified(rubric.LongueurCadrage, filler);
}

bool isEmpty(const ValueRef& value)
{
    return value.isText() ? value.text().trimmed().isEmpty() : std::abs(value.number()) < nothing;
}

} // namespace

bool parcourtDeclaration(const BaseDADSU& base, int declaration,
                         const std::function<bool(const FicheDADSU&)>& visite)
{
    const ReadGuard reads;
    try {
        Walk(base, visite).declaration(declaration);
        return !reads.failed();
    } catch (const Stopped&) {
        return false;
    }
}

std::span<const TCustomTableRubrique* const> RubriquesDADSU::of(const FicheDADSU& fiche) const
{
    const int file = TableDescription::firstStructureNumber + fiche.table->table.structure;
    const auto [entry, added] = parFiche_.try_emplace({file, fiche.structure});
    if (added && *fiche.structure) {
        for (const TCustomTableRubrique& rubric : regles_.rubriques()) {
            if (rubric.CodeFichier == file && rubric.estPour(genre_) &&
                rubric.Identifiant.startsWith(fiche.structure))
                entry->second.push_back(&rubric);
        }
    }
    return entry->second;
}

std::vector<LigneDADSU> RubriquesDADSU::lignes(const FicheDADSU& fiche) const
{
    std::vector<LigneDADSU> lines;
    for (const TCustomTableRubrique* rubric : of(fiche)) {
        // The record's number comes before its fields.
        const auto field = std::ranges::find(fiche.table->table.fields,
                                             rubric->CodeChamp + int(sizeof(RecordPosition)),
                                             &FieldDescription::offset);
        if (field != fiche.table->table.fields.end())
            lines.push_back({rubric, valueOf(*rubric, fiche, fieldValue(fiche.donnees, *field))});
    }
    return lines;
}

QStringList RubriquesDADSU::nonDeclares(const FicheDADSU& fiche) const
{
    const int file = TableDescription::firstStructureNumber + fiche.table->table.structure;
    QStringList titles;
    for (const FieldDescription& field : fiche.table->table.fields) {
        const QString title = fiche.table->titleOf(field);
        const auto declares = [&](const TCustomTableRubrique& rubric) {
            return rubric.CodeFichier == file &&
                   rubric.CodeChamp + int(sizeof(RecordPosition)) == field.offset;
        };
        if (!title.isEmpty() && !isEmpty(fieldValue(fiche.donnees, field)) &&
            std::ranges::none_of(regles_.rubriques(), declares))
            titles << title;
    }
    return titles;
}

} // namespace ravo
