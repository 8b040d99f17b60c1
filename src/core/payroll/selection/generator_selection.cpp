#include "core/payroll/selection/generator_selection.h"

#include "core/database/own-format/own_files.h"
#include "core/payroll/employees/criteria.h"
#include "core/platform/paths.h"
#include "core/runtime/files.h"
#include "core/runtime/interaction.h"
#include "core/runtime/program.h"
#include "core/runtime/texts.h"

#include <QFile>

namespace ravo {

std::function<bool()> ChoisitSelectionGA;

namespace {

constexpr int listCapacity = 300;
constexpr int labelEverybody = 212;
const QString selectionsFolder = QStringLiteral("GA");

std::unique_ptr<SelectionGA>& current()
{
    static std::unique_ptr<SelectionGA> selection;
    return selection;
}

bool isSound(const SelectionGA& selection)
{
    const auto fits = [](const auto& entry) { return entry.champ.taille <= ChampGA::maxSize; };
    return selection.nbConditions <= selection.toutesConditions.size() &&
           selection.nbTris <= selection.tousTris.size() &&
           std::ranges::all_of(selection.conditions(), fits) &&
           std::ranges::all_of(selection.tris(), fits);
}

bool beepUnless(bool succeeded)
{
    if (!succeeded)
        bip_erreur();
    return succeeded;
}

bool write(const QString& fileName, const SelectionGA& selection)
{
    MakeDir(selectionsFolder);
    return replaceFile(selectionsFolder + u'/' + fileName,
                       QByteArray(reinterpret_cast<const char*>(&selection), sizeof selection));
}

} // namespace

int genreDAffectation(const ChampGA& champ)
{
    constexpr int organisations = 2, etablissements = 4, presence = 33, affectation = 34;
    const int numero = champ.numero;
    if (champ.groupe == organisations && numero >= 100 && numero < 120 && numero % 10 < 4)
        return GenreCritere::Departement + numero % 10;
    if (champ.groupe == affectation && numero >= 1 && numero <= 4)
        return numero;
    if ((champ.groupe == etablissements && numero == 1) ||
        (champ.groupe == presence && numero == 11))
        return GenreCritere::Etablissement;
    return 0;
}

bool SELGA_Lit(const QString& nom, SelectionGA& selection)
{
    const auto read = std::make_unique<SelectionGA>();
    SystemFile file;
    if (!beepUnless(isPlainFileName(nom) &&
                    file.ResetF(selectionsFolder + u'/' + nom + ".SEL", SystemFile::ReadOnly) &&
                    file.readAt(0, read.get(), offsetof(SelectionGA, reserved)) && isSound(*read)))
        return false;
    selection = *read;
    return true;
}

bool SELGA_Ecrit(const QString& nom, const SelectionGA& selection)
{
    return beepUnless(isPlainFileName(nom) && write(nom + ".SEL", selection));
}

bool SELGA_EcritSelection()
{
    return write(PrefixeProgramme() + u'.' + userFileTag(), current() ? *current() : SelectionGA());
}

SelectionGA* selectionGACourante()
{
    return current().get();
}

SelectionGA& SELGA_AlloueSelection()
{
    if (!current())
        current() = std::make_unique<SelectionGA>();
    return *current();
}

void SELGA_RazSelection()
{
    if (current())
        *current() = {};
}

void SELGA_LibereSelection()
{
    current().reset();
}

SELGA_Suspend::SELGA_Suspend(bool suspend) : suspended_(suspend)
{
    if (suspended_)
        setAside_ = std::move(current());
}

SELGA_Suspend::~SELGA_Suspend()
{
    if (suspended_)
        current() = std::move(setAside_);
}

const File<F_SGA>& listeSelectionsGA()
{
    static const File<F_SGA> list;
    return list;
}

bool SELGA_OuvreListe()
{
    const File<F_SGA>& list = listeSelectionsGA();
    const QString name = PrefixeProgramme() + ".SGA";
    const bool exists = QFile::exists(productPath(name));
    if ((!exists && !opened(SCREERFICHIER(F_SGA::table(), name, listCapacity))) ||
        !opened(SOUVRIR(list, name)))
        return false;
    if (hasRecord(SPREMIERE(list, 1)))
        return true;
    list->SG_Intitule = LibelleCodeC(labelEverybody);
    return written(SCREER(list));
}

void SELGA_FermeListe()
{
    SFERMER(listeSelectionsGA());
}

QString nomSelectionGACourante()
{
    return listeSelectionsGA() ? listeSelectionsGA()->SG_Nom.text().trimmed() : QString();
}

} // namespace ravo
