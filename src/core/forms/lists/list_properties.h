// The optional columns of a list, among which the user chooses (see data/xml/README.md).
#pragma once

#include "core/forms/field_descriptor.h"

#include <QStringList>

#include <functional>
#include <vector>

namespace ravo {

constexpr int maxListColumns = 100;

struct TProperty {
    QString name; // identifies it in the user's settings
    QString longName;
    QString typeName;
    int order = 0; // rank among all the properties of the list
    bool obligatoire = false;
    bool defaut = false;
    DescripteurChamp champ; // `colonne` is its width
};

using TListProperty = std::vector<TProperty>;

// These, then those of the definitions "LISTES\<name>.XML", in order, but for a value that an
// earlier one shows. A file that is missing or malformed gives none.
TListProperty readListProperties(const QStringList& names, TListProperty all = {});
// A definition that the program works out, such as from the schema. A file of that name prevails.
void declareListProperties(const QString& name, std::function<TListProperty()> definition);

// The two sides of a choice of columns. The moves answer false when they are refused.
class ChoixColonnes {
public:
    // Starts with the mandatory and default properties.
    explicit ChoixColonnes(TListProperty all);

    // Those of `names` that still exist, in that order, instead of the present choice.
    void restore(const QStringList& names);
    void reset();

    bool add(int available);
    void addAll();
    bool remove(int chosen);
    void removeAll();
    bool swap(int chosen, int other);

    const TListProperty& available() const { return available_; }
    const TListProperty& chosen() const { return chosen_; }

private:
    void addIf(const std::function<bool(const TProperty&)>& wanted);
    void giveBack(int chosen);

    TListProperty available_;
    TListProperty chosen_;
};

} // namespace ravo
