#include "core/payroll/letters/address_book.h"

#include "core/database/own-format/own_files.h"
#include "core/platform/paths.h"
#include "core/runtime/files.h"
#include "core/runtime/program.h"

#include <QFile>

namespace ravo {
namespace {

constexpr int catalogueCapacity = 100;
constexpr int bookCapacity = 200;
constexpr int highestNumber = 100;
const QString firstName = "CARNET0";

QString catalogueName()
{
    return PrefixeProgramme() + ".CRN";
}

QString fileOf(const QString& book)
{
    return book + ".ADR";
}

bool openBook(const File<FADR>& file, const QString& book)
{
    const QString name = fileOf(book);
    return (QFile::exists(productPath(name)) ||
            opened(SCREERFICHIER(FADR::table(), name, bookCapacity))) &&
           opened(SOUVRIRREPARER(file, name));
}

} // namespace

struct CarnetAdresses::Prise {
    explicit Prise(const FCRN& carnet)
    {
        if (openCatalogue(catalogue) && found(readRecord(catalogue, carnet.NoEnreg)))
            lock.emplace(catalogue);
    }
    explicit operator bool() const { return lock && *lock; }

    File<FCRN> catalogue;
    std::optional<RecordLock> lock;
};

bool CarnetAdresses::openCatalogue(const File<FCRN>& catalogue)
{
    return opened(SOUVRIRREPARER(catalogue, catalogueName()));
}

CarnetAdresses::CarnetAdresses()
{
    if (!QFile::exists(productPath(catalogueName())) &&
        opened(SCREERFICHIER(FCRN::table(), catalogueName(), catalogueCapacity)) &&
        openCatalogue(catalogue_)) {
        catalogue_->CR_Nom = firstName;
        if (!written(SCREER(catalogue_))) {
            SFERMER(catalogue_);
            DeleteF(catalogueName());
        }
    }
    if (!catalogue_)
        openCatalogue(catalogue_);
}

CarnetAdresses::~CarnetAdresses() = default;

bool CarnetAdresses::openFree()
{
    if (!catalogue_)
        return false;
    for (const FCRN& carnet : records(catalogue_, 1)) {
        if (open(FCRN(carnet)))
            return true;
    }
    return false;
}

bool CarnetAdresses::open(const FCRN& carnet)
{
    auto prise = std::make_unique<Prise>(carnet);
    if (!*prise)
        return false;
    SFERMER(adresses_);
    if (!openBook(adresses_, carnet.CR_Nom)) {
        openBook(adresses_, ouvert_.CR_Nom);
        return false;
    }
    ouvert_ = carnet;
    prise_ = std::move(prise);
    return true;
}

// The new book is made aside, and takes the place of the old one once it is whole.
bool CarnetAdresses::add(const std::vector<FADR>& nouvelles)
{
    const QString name = fileOf(ouvert_.CR_Nom);
    const QString aside = ouvert_.CR_Nom.text() + ".TMP";
    SFERMER(adresses_);
    bool done = VARINST_CopieFichier(name, aside);
    if (done) {
        const File<FADR> copy;
        done = opened(SOUVRIRREPARER(copy, aside));
        for (const FADR& adresse : nouvelles) {
            if (!done)
                break;
            *copy = adresse;
            copy->NoEnreg = {};
            done = VARINST_CreeAvecExtension(copy);
        }
        SFERMER(copy);
    }
    done = done && RenameF(aside, name, true);
    if (!done)
        DeleteF(aside);
    return openBook(adresses_, ouvert_.CR_Nom) && done;
}

std::optional<std::vector<FADR>> CarnetAdresses::adressesDe(const FCRN& carnet)
{
    const Prise prise(carnet);
    const File<FADR> file;
    if (!prise || !openBook(file, carnet.CR_Nom))
        return std::nullopt;
    std::vector<FADR> found;
    for (const FADR& adresse : records(file, 1))
        found.push_back(adresse);
    return found;
}

bool CarnetAdresses::create(const QString& titre)
{
    for (int number = 0; number <= highestNumber; ++number) {
        const QString name = firstName.chopped(1) + QString::number(number);
        catalogue_->CR_Nom = name;
        if (found(SCHERCHER(catalogue_, 1)))
            continue;
        *catalogue_ = {};
        catalogue_->CR_Nom = name;
        catalogue_->CR_Titre = titre;
        if (!opened(SCREERFICHIER(FADR::table(), fileOf(name), bookCapacity)))
            return false;
        if (VARINST_CreeAvecExtension(catalogue_))
            return true;
        DeleteF(fileOf(name));
        return false;
    }
    return false;
}

bool CarnetAdresses::renomme(const FCRN& carnet, const QString& titre)
{
    if (!found(readRecord(catalogue_, carnet.NoEnreg)))
        return false;
    catalogue_->CR_Titre = titre;
    if (!written(SMODIFIER(catalogue_)))
        return false;
    if (ouvert_.NoEnreg == carnet.NoEnreg)
        ouvert_.CR_Titre = titre;
    return true;
}

bool CarnetAdresses::remove(const FCRN& carnet)
{
    if (carnet.NoEnreg == ouvert_.NoEnreg)
        return false;
    const Prise prise(carnet);
    // Without its row the book is gone; its file may outlive it.
    if (!prise || !found(readRecord(catalogue_, carnet.NoEnreg)) || !written(SDETRUIRE(catalogue_)))
        return false;
    DeleteF(fileOf(carnet.CR_Nom));
    return true;
}

} // namespace ravo
