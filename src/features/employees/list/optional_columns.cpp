#include "features/employees/list/optional_columns.h"

#include "core/datamodel/binder/record_columns.h"
#include "core/datamodel/binder/standard_binder.h"
#include "core/forms/decimals.h"
#include "features/employees/list/list_screen.h"

#include <set>

namespace ravo {
namespace {

constexpr int groupeSalarie = 5;
constexpr int dernierNumero = 255;

struct ColonneUsuelle {
    const char* nom;
    const char* titre;
    int groupe;
    int numero;
    bool defaut = true;
    int fonction = 0;
};

// Those of the short record, which cost nothing to show.
constexpr ColonneUsuelle usuelles[] = {
    {"SA_Matricule", "Matricule", groupeSalarie, 1},
    {"SA_Nom", "Nom", groupeSalarie, 3},
    {"SA_Prenom", "Prénom", groupeSalarie, 4},
    {"Etablissement", "Établissement", groupeAffectations, GenreCritere::Etablissement},
    {"Departement", "Département", groupeAffectations, GenreCritere::Departement},
    {"Service", "Service", groupeAffectations, GenreCritere::Service},
    {"Etat", "État", 201, 1, true, 151},
    {"Unite", "Unité", groupeAffectations, GenreCritere::Unite, false},
    {"Categorie", "Catégorie", groupeAffectations, GenreCritere::Categorie, false},
    {"ET_Etablissement", "Code de l'établissement", groupeSalarie, 9, false},
    {"OR_Departement", "Code du département", groupeSalarie, 5, false},
    {"OR_Service", "Code du service", groupeSalarie, 6, false},
    {"OR_Unite", "Code de l'unité", groupeSalarie, 7, false},
    {"OR_Categorie", "Code de la catégorie", groupeSalarie, 8, false},
    {"SA_Memo", "Mémo", groupeSalarie, 20, false, champColonnePersonnel},
};

// The code tables of the bytes worth a column; another byte would show as a meaningless number.
const std::map<QString, int> tablesOfCodes = {{"Civilité", 2},
                                              {"Situation familiale", 7},
                                              {"Mode de paiement", 65},
                                              {"Type de salaire", 1704},
                                              {"Niveau hiérarchique", 527}};

FieldKind kindOf(const ValueRef& value, const QString& title)
{
    using enum ValueRef::Type;
    switch (value.type()) {
    case ShortString:
        return FieldKind::Text;
    case Day:
        return FieldKind::Date;
    case Real:
        return FieldKind::Double;
    case Real4:
        return FieldKind::Single;
    case Int16:
        return FieldKind::SmallInt;
    case Byte:
        if (title.startsWith("Nombre d"))
            return FieldKind::Byte;
        return tablesOfCodes.contains(title) ? FieldKind::Enumeration : FieldKind::None;
    default:
        return FieldKind::None;
    }
}

TProperty column(const QString& name, const QString& title, int groupe, int numero, int fonction)
{
    TProperty property;
    property.name = name;
    property.longName = title;
    property.champ.TypeChamp = FieldKind::Text;
    property.champ.EtatChamp = FieldFlag::InList;
    property.champ.CodeFile = groupe;
    property.champ.CodeChamp = numero;
    property.champ.NoFonction = fonction;
    return property;
}

// Null for a number that binds no whole field.
const FieldDescription* fieldAt(const F_RENSSAL& fiche, const ValueRef& value)
{
    const auto offset = value.bytes().data() - reinterpret_cast<const Byte*>(&fiche);
    const auto fields = F_RENSSAL::table().fields;
    const auto field = std::ranges::find(fields, offset, &FieldDescription::offset);
    return field == fields.end() ? nullptr : &*field;
}

} // namespace

TListProperty colonnesDesSalaries()
{
    TListProperty columns;
    std::set<QString> titles;
    for (const ColonneUsuelle& usuelle : usuelles) {
        columns.push_back(
            column(usuelle.nom, usuelle.titre, usuelle.groupe, usuelle.numero, usuelle.fonction));
        columns.back().defaut = usuelle.defaut;
        titles.insert(usuelle.titre);
    }
    columns.front().obligatoire = true;
    for (const auto& [nom, titre, genre] :
         {std::tuple("F_RENSSAL.FP_ModiFiche_.date", "Fiche modifiée le", FieldKind::Date),
          {"F_RENSSAL.FP_ModiFiche_.utilisateur", "Fiche modifiée par", FieldKind::Text}}) {
        columns.push_back(column(nom, titre, 0, 0, champColonnePersonnel));
        columns.back().champ.NomDonnee = nom;
        columns.back().champ.TypeChamp = genre;
    }

    F_RENSSAL fiche;
    const auto add = [&](const FieldDescription& field, const ValueRef& value, int groupe,
                         int numero) {
        const QString title = F_RENSSAL::notes().titleOf(field);
        const FieldKind kind = kindOf(value, title);
        if (title.isEmpty() || kind == FieldKind::None || !titles.insert(title).second)
            return;
        const QString name = QString::fromUtf8(field.name);
        columns.push_back(column(name, title, groupe, numero, champColonnePersonnel));
        DescripteurChamp& champ = columns.back().champ;
        champ.TypeChamp = kind;
        champ.Decimales = int(GenreDecimales::Montants);
        champ.Signe = true;
        champ.Millier = kind == FieldKind::Double;
        champ.CodeMulti = kind == FieldKind::Enumeration ? tablesOfCodes.at(title) : 0;
        if (numero == 0)
            champ.NomDonnee = "F_RENSSAL." + name;
    };
    for (int groupe = GroupeChamps::PremierDuPersonnel; groupe <= GroupeChamps::DernierDuPersonnel;
         ++groupe) {
        for (int numero = 1; numero <= dernierNumero; ++numero) {
            const ValueRef value =
                ResoutChampFichePersonnel(fiche, groupe, numero).value_or(ValueRef());
            if (const FieldDescription* field = value ? fieldAt(fiche, value) : nullptr)
                add(*field, value, groupe, numero);
        }
    }
    // Those that have no number
    for (const RecordColumn& own : columnsOf(F_RENSSAL::table()))
        add(*own.field, fieldValue({reinterpret_cast<Byte*>(&fiche), sizeof fiche}, *own.field), 0,
            0);
    return columns;
}

} // namespace ravo
