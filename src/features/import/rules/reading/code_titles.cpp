#include "features/import/rules/reading/code_titles.h"

#include "core/database/company/bases.h"
#include "core/database/file_set.h"
#include "core/datamodel/binder/standard_binder.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_COL.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_GHR.h"
#include "core/datamodel/records/F_GHRTAB.h"
#include "core/datamodel/records/F_ORG.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/payroll/calculation/typed_numbers.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/employees/known_people.h"
#include "core/payroll/entry/given_values.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"
#include "features/import/rules/kinds/records/links.h"
#include "features/import/rules/kinds/records/lookups.h"
#include "features/import/rules/reading/workbook.h"

#include <QRegularExpression>

namespace ravo {
namespace {

template <typename Codes>
const CodeDeFiche* find(const Codes& codes, int controle)
{
    const auto at = std::ranges::find(codes, controle, &CodeDeFiche::controle);
    return at == std::end(codes) ? nullptr : &*at;
}

bool isTitre(const FieldDescription& field)
{
    return field.name.ends_with("_Intitule") || field.name.ends_with("_Nom");
}

} // namespace

// A new employee has no name yet, and a badge has none.
bool isMatricule(const DescripteurChamp& champ)
{
    constexpr int groupe = 101;
    using namespace ControleDeFiche;
    constexpr std::array autres{NouveauMatricule, Badge, BadgeDePointage};
    const int controle = champ.NoFonction;
    const Recherche* nommee = ficheNommee(controle);
    return (champ.CodeFile == groupe && champ.CodeChamp == 1 &&
            std::ranges::count(autres, controle) == 0) ||
           estUnSalarie(controle) || controle == salarieDUneReponse ||
           (nommee && nommee->table == &F_SAL::table());
}

bool estIndispensable(const DescripteurChamp& champ)
{
    return champ.NoFonction == ControleDePaie::Element ||
           champ.NoFonction == ControleDePaie::Nature;
}

std::vector<IntitulesDesCodes::Intitule>
IntitulesDesCodes::intitulesDe(const DescripteurChamp& champ) const
{
    const int controle = champ.NoFonction;
    std::vector<Intitule> all;
    if (const CodeDeFiche* unite = find(unitesDesFiches, controle)) {
        for (const F_ORG& each : records(openFile<F_ORG>(), 1)) {
            if (each.OR_Type == unite->type)
                all.push_back({each.OR_Code, {each.OR_Intitule}});
        }
    } else if (const CodeDeFiche* table = find(tablesDesFiches, controle)) {
        for (const F_TAB& each : records(openFile<F_TAB>(), 1)) {
            if (each.TA_TypeTable == table->type)
                all.push_back({each.TA_Code, {each.TA_Intitule}});
        }
    } else if (controle == ControleDeFiche::Convention) {
        for (const F_COL& each : records(openFile<F_COL>(), 1))
            all.push_back({each.CO_Code, {each.CO_Intitule, each.CO_Intitule2, each.CO_CodeDADSU}});
    } else if (controle == ControleDeFiche::Etablissement) {
        for (const F_ETA& each : records(openFile<F_ETA>(), 1))
            all.push_back({each.ET_Code, {each.ET_Intitule}});
    } else if (controle == ControleDeFiche::Modele) {
        for (const F_BMOD& each : records(openFile<F_BMOD>(), 1))
            all.push_back({QString::number(each.BM_Code), {each.BM_Intitule}});
    } else if (controle == ControleDeFiche::Planning) {
        for (const F_GHRTAB& each : records(openFile<F_GHRTAB>(), 1)) {
            if (each.GT_TypeAffectation == TableTemps::Plannings)
                all.push_back({each.GT_Code, {each.GT_Intitule}});
        }
    } else if (controle == ControleDePaie::Nature) {
        for (const F_GHR& each : records(openFile<F_GHR>(), 1))
            all.push_back({each.NE_Code, {each.NE_Intitule, each.NE_IntituleCourt}});
    } else if (controle == ControleDePaie::Motif) {
        for (const F_TAB& each : records(openFile<F_TAB>(), 1)) {
            if (each.TA_TypeTable == TypeTable::MotifAbsence)
                all.push_back({each.TA_Code, {each.TA_Intitule}});
        }
    } else if (controle == ControleDePaie::Element) {
        all = intitulesDesElements();
    } else if (isMatricule(champ)) {
        for (const F_SAL& each : records(openFile<F_SAL>(), 1)) {
            const QString nom = each.SA_Nom, prenom = each.SA_Prenom;
            all.push_back({each.SA_Matricule, {nom, nom + ' ' + prenom, prenom + ' ' + nom}});
        }
    } else if (const Recherche* nommee = ficheNommee(controle)) {
        all = intitulesDe(*nommee);
    }
    return all;
}

// The number of an item may be that of a variable, which has its title then.
std::vector<IntitulesDesCodes::Intitule> IntitulesDesCodes::intitulesDesElements() const
{
    std::vector<Intitule> all;
    QSet<QString> desRubriques;
    if (!cumul_) {
        for (const F_RUB& each : records(openFile<F_RUB>(), 1)) {
            all.push_back({QString::number(each.RU_Rubrique), {each.RU_Intitule}});
            desRubriques.insert(foldText(each.RU_Intitule.text()).trimmed());
        }
    }
    for (const F_CST& each : records(openFile<F_CST>(), 1)) {
        if (each.CT_TypeCst == ConstanteCumul && isVariableDuMois(each) &&
            !desRubriques.contains(foldText(each.CT_Intitule.text()).trimmed()))
            all.push_back({each.CT_Code.text(), {each.CT_Intitule}});
    }
    return all;
}

// Those of a table that titles its codes.
std::vector<IntitulesDesCodes::Intitule> IntitulesDesCodes::intitulesDe(const Recherche& nommee)
{
    const TableDescription& table = *nommee.table;
    const auto field = [&](std::string_view name) {
        return std::ranges::find(table.fields, name, &FieldDescription::name);
    };
    const auto code = field(nommee.cle);
    const auto titre = std::ranges::find_if(table.fields, isTitre);
    std::vector<Intitule> all;
    if (code == table.fields.end() || titre == table.fields.end())
        return all;
    FileOwner owner;
    const RecordFile file = owner.files().add(table.number());
    for (Status status = SPREMIERE(file, 1); hasRecord(status); status = SAVANCER(file, 1)) {
        const auto value = [&](const FieldDescription& each) {
            return fieldValue(file.buffer(), each);
        };
        const ValueRef own = value(*code);
        if (std::ranges::all_of(nommee.fixes, [&](const ValeurFixe& fixe) {
                return value(*field(fixe.champ)).integer() == fixe.valeur;
            }))
            all.push_back({own.isInteger() ? QString::number(own.integer()) : own.text(),
                           {value(*titre).text()}});
    }
    return all;
}

std::optional<CodeNomme> IntitulesDesCodes::codeDe(const DescripteurChamp& champ,
                                                   const QString& cellule)
{
    if (champ.NoFonction == ControleDePaie::TypeDElement) {
        const int type = cellule.toInt();
        cumul_ = type == ControleDePaie::choixCumul || type == PlaceDeValeur::Cumul;
        return std::nullopt;
    }
    const CleDeListe cle(champ.NoFonction, cumul_ && champ.NoFonction == ControleDePaie::Element);
    const auto [known, isNew] = connus_.try_emplace({cle, cellule});
    if (!isNew)
        return known->second;
    const auto [list, isFirst] = listes_.try_emplace(cle);
    const auto folded = [](const QString& code) { return foldText(code).trimmed(); };
    auto& [all, sesCodes] = list->second;
    if (isFirst) {
        all = intitulesDe(champ);
        for (const Intitule& each : all)
            sesCodes.insert(folded(each.code));
    }
    if (all.empty() || sesCodes.contains(folded(cellule)))
        return std::nullopt;
    const auto titles = [&](const Intitule& each) {
        return std::ranges::count_if(
            each.noms, [&](const QString& nom) { return designe(cellule, nom.trimmed()); });
    };
    // Whose title and short title both say it comes first.
    const auto most = titles(*std::ranges::max_element(all, {}, titles));
    const auto hasTitle = [&](const Intitule& each) { return most > 0 && titles(each) == most; };
    // "Apprentissage" for "Contrat d'apprentissage", "Maladie" for "Absence pour maladie (heures)"
    const auto endsTitle = [&](const Intitule& each) {
        static const QRegularExpression unit(" *\\(.*\\)$");
        const QRegularExpression lastWords(
            "\\b" + QRegularExpression::escape(foldText(cellule).trimmed()) + '$');
        return foldText(each.noms[0].trimmed().remove(unit)).contains(lastWords);
    };
    const auto only = [&](const auto& accepts) {
        const auto first = std::ranges::find_if(all, accepts);
        const bool isOnly =
            first != all.end() && std::find_if(first + 1, all.end(), accepts) == all.end();
        return isOnly ? std::optional(first->code.trimmed()) : std::nullopt;
    };
    const auto codes = [&](const auto& accepts) {
        constexpr int named = 4;
        QStringList siens;
        for (const Intitule& each : all) {
            if (accepts(each))
                siens << each.code.trimmed();
        }
        return siens.size() <= named ? siens.join(", ") : siens.first(named).join(", ") + "...";
    };
    std::optional<QString> titled = only(hasTitle);
    const bool isNature =
        champ.NoFonction == ControleDeFiche::Nature || champ.NoFonction == ControleDePaie::Nature;
    if (!titled && isNature && !cellule.trimmed().isEmpty())
        titled = only(endsTitle);
    const auto longest =
        std::ranges::max(all, {}, [](const Intitule& each) { return each.code.trimmed().size(); })
            .code.trimmed()
            .size();
    const bool parNumero = isMatricule(champ) && cellule.startsWith('$'); // "$12"
    const bool fits = (parNumero || cellule.size() <= std::min<qsizetype>(champ.LG, longest)) &&
                      (champ.NoFonction != ControleDeFiche::Modele || cellule.toInt() != 0);
    if (titled)
        known->second = {*titled};
    else if (most > 0)
        known->second = {{}, programText(u"IMDHOM").arg(cellule, codes(hasTitle))};
    else if (!fits)
        known->second = {{}, programText(isMatricule(champ) ? u"IMDSAL" : u"IMDNOM").arg(cellule)};
    return known->second;
}

QString autreNomDuSalarie(const QString& matricule, const QString& nom)
{
    const auto salaries = openFile<F_SAL>();
    const auto fiches = openFile<F_RENSSAL>();
    const QString code = codeDeSalarie()(matricule);
    if (code.trimmed().isEmpty() || !found(ChercheSalarie(salaries, code)))
        return {};
    PrepareCleFichePersonnel(*fiches, salaries->SA_No_Salarie);
    return !found(SCHERCHER(fiches, 1)) || porteCeNom(fiches, nom)
               ? QString()
               : texteErreur(ErreurImportation::AutreNom).arg(nomComplet(salaries).trimmed());
}

} // namespace ravo
