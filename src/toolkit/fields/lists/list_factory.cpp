// Which control a field of type 15 gets.
#include "core/forms/lists/column_definitions.h"
#include "core/runtime/exceptions.h"
#include "toolkit/fields/lists/list_field.h"
#include "toolkit/fields/lists/tree_field.h"
#include "toolkit/windows/screen_window.h"

namespace ravo {

namespace {

// Values of TypeDeListe. The others all give the same list, whose length sets no limit.
enum ListKind { VariableColumns = 5, Tree = 10, MenuTree = 13, TabTree = 14, PageTree = 15 };

// `Fichier` is the number of the definition that gives the list its columns.
TEditChamps* createDefinedList(TMyMDIChild& ecran, const ScreenItem& item)
{
    const int numero = item.champ.Fichier;
    const auto columns = item.number("TypeDeListe") == VariableColumns
                             ? ChargeColonnesVariables(numero)
                             : ChargeParametrage(numero);
    if (!columns)
        throw Error(QString("La définition de liste %1 est introuvable ou vide.").arg(numero));
    auto* list = new TList2(ecran, item);
    for (const DefinedColumn& column : *columns)
        list->AjouteColonne(column.champ, column.title);
    return list;
}

TEditChamps* createList(TMyMDIChild& ecran, const ScreenItem& item)
{
    using Source = TTreeVChampFTxt::Source;
    switch (item.number("TypeDeListe")) {
    case Tree:
        return new TTreeVChamp(ecran, item);
    case MenuTree:
        return new TTreeVChampFTxt(ecran, item, Source::Menu);
    case TabTree:
        return new TTreeVChampFTxt(ecran, item, Source::Onglet);
    case PageTree:
        return new TTreeVChampFTxt(ecran, item, Source::Scroll);
    default:
        return item.champ.Fichier != 0 ? createDefinedList(ecran, item) : new TList2(ecran, item);
    }
}

} // namespace

void registerListFields()
{
    const FieldFactory grids = SAISVARS_FixeFabriqueType(FieldKind::List, {});
    SAISVARS_FixeFabriqueType(FieldKind::List, [grids](TMyMDIChild& ecran, const ScreenItem& item) {
        return grids && item.champ.has(FieldFlag::Grid) ? grids(ecran, item)
                                                        : createList(ecran, item);
    });
}

void FixeOptionListeChamp(int numero, int option)
{
    TMyMDIChild* ecran = TMyMDIChild::current();
    TEditChamps* field = ecran ? ecran->ChampListe(numero) : nullptr;
    if (auto* list = dynamic_cast<TList2*>(field))
        list->FixeActivation(commandOfOption(option));
    else if (auto* tree = dynamic_cast<TTreeVChamp*>(field))
        tree->FixeActivation(commandOfOption(option));
}

} // namespace ravo
