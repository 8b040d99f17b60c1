// The lines that a window edits beside its record. A save merges them by their key: a line that
// others added, changed or removed meanwhile stays so, unless the user changed it too.
#pragma once

#include "core/database/record_edit.h"
#include "core/runtime/texts.h"

#include <algorithm>

namespace ravo {

template <DictionaryRecord R>
class LinesEdit : public EditedPart {
public:
    struct Nature {
        std::function<std::vector<R>()> read; // those of the record, as stored now
        std::function<bool(const R&, const R&)> same;
        std::function<QString(const R&)> name;
    };

    explicit LinesEdit(Nature nature) : nature_(std::move(nature)) {}

    void load() { rows = read_ = nature_.read(); }
    bool modified() const { return rows != read_; }
    const std::vector<R>& before() const { return read_; }

    bool isAsRead() override { return nature_.read() == read_; }

    Clashes merge() override
    {
        Clashes clashes;
        const std::vector<R> stored = nature_.read();
        std::vector<R> before = std::exchange(read_, stored);
        std::vector<R> mine = std::exchange(rows, {});
        for (const R& theirs : stored) {
            const std::optional<R> old = take(before, theirs);
            const std::optional<R> own = take(mine, theirs);
            if (own)
                addMerged(theirs, old.value_or(R()), *own, clashes);
            else if (!old)
                rows.push_back(theirs);
            else if (!sameContent(*old, theirs))
                clashes.push_back({.title = nature_.name(theirs),
                                   .mine = programText(u"LIGRET"),
                                   .theirs = programText(u"LIGCHA"),
                                   .takeTheirs = [this, theirs] { rows.push_back(theirs); }});
        }
        for (const R& own : mine) {
            const std::optional<R> old = take(before, own);
            if (old && sameContent(*old, own))
                continue;
            rows.push_back(own);
            if (old)
                clashes.push_back({.title = nature_.name(own),
                                   .mine = programText(u"LIGCHA"),
                                   .theirs = programText(u"LIGRET"),
                                   .takeTheirs = [this, own] { take(rows, own); }});
        }
        return clashes;
    }

    std::vector<R> rows; // as edited

private:
    static bool sameContent(R a, const R& b)
    {
        a.NoEnreg = b.NoEnreg;
        return a == b;
    }

    // Several lines may have one key: each is taken once.
    std::optional<R> take(std::vector<R>& lines, const R& like) const
    {
        const auto line = std::ranges::find_if(
            lines, [&](const R& candidate) { return nature_.same(candidate, like); });
        if (line == lines.end())
            return std::nullopt;
        const R taken = *line;
        lines.erase(line);
        return taken;
    }

    void addMerged(const R& theirs, R old, R own, Clashes& clashes)
    {
        RecordEdit edit(&R::table(), recordBytes(old));
        edit.load(recordBytes(old));
        old = own;
        const Clashes both = edit.merge(recordBytes(const_cast<R&>(theirs)));
        old.NoEnreg = theirs.NoEnreg;
        rows.push_back(old);
        if (!both.empty())
            clashes.push_back({.title = nature_.name(theirs),
                               .mine = both.front().mine,
                               .theirs = both.front().theirs,
                               .takeTheirs = [this, theirs] {
                                   take(rows, theirs);
                                   rows.push_back(theirs);
                               }});
    }

    Nature nature_;
    std::vector<R> read_;
};

// Anything else that a window reads and writes with its record, as one value.
template <typename T>
class WholeEdit : public EditedPart {
public:
    WholeEdit(QString title, T& edited, T& before, std::function<T()> read)
        : title_(std::move(title)), edited_(edited), before_(before), read_(std::move(read))
    {
    }

    bool isAsRead() override { return read_() == before_; }

    Clashes merge() override
    {
        const T stored = read_();
        const bool mine = edited_ != before_;
        if (stored == before_)
            return {};
        before_ = stored;
        if (!mine)
            edited_ = stored;
        if (edited_ == stored)
            return {};
        return {{.title = title_,
                 .mine = programText(u"LIGICI"),
                 .theirs = programText(u"LIGAIL"),
                 .takeTheirs = [this] { edited_ = before_; }}};
    }

private:
    const QString title_;
    T& edited_;
    T& before_;
    const std::function<T()> read_;
};

} // namespace ravo
