#include "core/session/generator_memos.h"

#include "core/database/own-format/own_files.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/program.h"

#include <cstring>

namespace ravo {
namespace {

constexpr int capacity = 100;

// What the content of a record starts with.
using TextesCourts = std::array<ShortString<5>, 9>;
using Niveaux = std::array<ShortString<20>, 16>;

template <typename Texts>
void rename(int table, int code, const MEMOSGA& memo)
{
    Texts texts;
    std::memcpy(static_cast<void*>(&texts), &memo.MG_Contenu, sizeof texts);
    ChargeTableCodes(table);
    for (const auto& text : texts)
        FixeLibelleCodeTable(table, code++, text);
}

MEMOSGA defaultMemo(GenreMemo genre)
{
    MEMOSGA memo;
    memo.MG_Genre = Byte(genre);
    if (genre == GenreMemo::Niveaux) {
        Niveaux niveaux;
        for (int niveau = 0; niveau < std::ssize(niveaux); ++niveau)
            niveaux[niveau] = QString::number(niveau);
        std::memcpy(static_cast<void*>(&memo.MG_Contenu), &niveaux, sizeof niveaux);
    }
    return memo;
}

// The record of the older layout goes only once its content is safe under its new kind.
bool complete(const File<MEMOSGA>& memos)
{
    const std::optional<MEMOSGA> ancien =
        UTILGA_PositionneMemosGA(memos, GenreMemo::Ancien) ? std::optional(*memos) : std::nullopt;
    for (const GenreMemo genre : {GenreMemo::Reglages, GenreMemo::Niveaux, GenreMemo::Complement}) {
        if (UTILGA_PositionneMemosGA(memos, genre))
            continue;
        *memos = defaultMemo(genre);
        if (ancien && genre == GenreMemo::Reglages)
            memos->MG_Contenu = ancien->MG_Contenu;
        if (!written(SCREER(memos)))
            return false;
    }
    return !UTILGA_PositionneMemosGA(memos, GenreMemo::Ancien) || written(SDETRUIRE(memos));
}

} // namespace

File<MEMOSGA> UTILGA_OuvreMemosGA(GenreMemo genre)
{
    const QString name = PrefixeProgramme() + ".mga";
    const File<MEMOSGA> memos;
    const bool open = opened(SOUVRIRREPARER(memos, name)) ||
                      (opened(SCREERFICHIER(MEMOSGA::table(), name, capacity)) &&
                       opened(SOUVRIRREPARER(memos, name)));
    return open && complete(memos) && UTILGA_PositionneMemosGA(memos, genre) ? memos
                                                                             : File<MEMOSGA>();
}

bool UTILGA_PositionneMemosGA(const File<MEMOSGA>& memos, GenreMemo genre)
{
    memos->MG_Genre = Byte(genre);
    return found(SCHERCHER(memos, 1));
}

void UTILGA_LibellesTable495(const MEMOSGA& reglages)
{
    rename<TextesCourts>(495, 3, reglages);
}

void UTILGA_LibellesTable30(const MEMOSGA& niveaux)
{
    rename<Niveaux>(30, 1, niveaux);
}

} // namespace ravo
