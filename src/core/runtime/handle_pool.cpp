#include "core/runtime/handle_pool.h"

#include "core/platform/paths.h"
#include "core/runtime/file_names.h"

#include <cerrno>
#include <deque>
#include <map>

namespace ravo {
namespace {

struct Entry {
    SystemFile file;
    QString name;
};

std::map<int, Entry> openFiles;
std::deque<int> freeNumbers; // oldest first

int enter(const QString& name, const QString& path, SystemFile::Access access)
{
    if (std::ssize(openFiles) == TailleTableHandles) {
        FixeResultatFichier(EMFILE);
        return 0;
    }
    Entry entry{{}, DOS_OteBlancsNom(name)};
    if (!entry.file.ResetF(path, access))
        return 0;
    int number = int(openFiles.size()) + 1;
    if (!freeNumbers.empty()) {
        number = freeNumbers.front();
        freeNumbers.pop_front();
    }
    openFiles.emplace(number, std::move(entry));
    return number;
}

template <typename Operation>
auto onFile(int number, Operation operation)
{
    const auto found = openFiles.find(number);
    using Result = decltype(operation(found->second.file));
    return found == openFiles.end() ? Result() : operation(found->second.file);
}

} // namespace

int DISQUE_Ouvre(const QString& name)
{
    return enter(name, DOS_OteBlancsNom(name), SystemFile::ReadWrite);
}

int DISQUE_OuvreLecture(const QString& name)
{
    return enter(name, DOS_OteBlancsNom(name), SystemFile::ReadOnly);
}

int DISQUE_OuvreNomExact(const QString& name)
{
    return enter(name, resolvePath(name, RepertoireCourant()), SystemFile::ReadWrite);
}

bool DISQUE_Ferme(int number)
{
    const bool closed = onFile(number, [](SystemFile& file) { return file.CloseF(); });
    if (openFiles.erase(number))
        freeNumbers.push_back(number);
    return closed;
}

qint64 DISQUE_Lit(int number, void* buffer, qint64 count)
{
    return onFile(number, [&](SystemFile& file) { return file.GetF(buffer, count); });
}

bool DISQUE_Ecrit(int number, const void* buffer, qint64 count)
{
    return onFile(number, [&](SystemFile& file) { return file.PutF(buffer, count); });
}

bool DISQUE_Positionne(int number, qint64 offset)
{
    return onFile(number, [&](SystemFile& file) { return file.SeekF(offset); });
}

qint64 DISQUE_Position(int number)
{
    return onFile(number, [](SystemFile& file) { return file.position(); });
}

qint64 DISQUE_Taille(int number)
{
    return onFile(number, [](SystemFile& file) {
        const qint64 size = file.size();
        return file.SeekF(size) ? size : 0;
    });
}

bool DISQUE_Valide(int number)
{
    return onFile(number, [](SystemFile& file) { return file.sync(); });
}

QString DISQUE_NomFichier(int number)
{
    const auto found = openFiles.find(number);
    return found == openFiles.end() ? QString() : found->second.name;
}

bool DISQUE_Verrouille(int number, qint64 offset, qint64 length)
{
    return onFile(number, [&](SystemFile& file) { return file.lock(offset, length); });
}

bool DISQUE_Deverrouille(int number, qint64 offset, qint64 length)
{
    return onFile(number, [&](SystemFile& file) { return file.unlock(offset, length); });
}

bool DISQUE_TestVerrou(int number)
{
    return DISQUE_Verrouille(number, 0, 1) && DISQUE_Deverrouille(number, 0, 1);
}

bool DISQUE_Cree(const QString& name)
{
    return CreateF(DOS_OteBlancsNom(name));
}

bool DISQUE_Detruit(const QString& name)
{
    return DeleteF(DOS_OteBlancsNom(name));
}

bool DISQUE_Renomme(const QString& from, const QString& to, bool replace)
{
    return RenameF(from, DOS_OteBlancsNom(to), replace);
}

} // namespace ravo
