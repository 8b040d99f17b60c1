// The base of the prints over a range of codes. The screen includes company/intervalle.xml for the
// bounds and their labels, and company/imprimer.xml for the export option.
#pragma once

#include "reports/framework/print_context.h"

#include <array>
#include <optional>

namespace ravo {

class EditionIntervalle : public ContexteImpression {
protected:
    struct Borne {
        QString code;
        QString libelle;
    };

    static constexpr int groupeOptions = 201;

    // `codes` are all that exist, in order; the range starts as the whole of them. `choisit` runs
    // their list from the second code on, and stores the chosen one in the first.
    void declareRange(std::vector<Borne> codes,
                      std::function<bool(QString& code, const QString& depart)> choisit);
    // The codes are now these, and the range the whole of them.
    void setCodes(std::vector<Borne> codes);
    void narrowTo(const QString& code);
    bool inRange(const QString& code) const;

    // The order of the codes.
    virtual bool before(const QString& a, const QString& b) const;
    // Chooses the mask; false, once the user is told, refuses the print.
    virtual bool prepare() { return true; }

    bool export_ = false;
    // "A_", which is no code, stands for the first or the last of those that begin with "A".
    bool bornesAbregees_ = false;

private:
    Answer takeBound(FieldCall& call, bool first);
    void setRange(Borne de, Borne a);
    std::optional<Borne> find(const QString& code) const;
    std::optional<Borne> findAbridged(const QString& typed, bool first) const;

    std::vector<Borne> codes_;
    std::function<bool(QString&, const QString&)> choisit_;
    Borne de_;
    Borne a_;
    std::array<QString, 2> shown_; // their codes, without the blanks that justify them
};

// Tells the user that the range holds nothing; false, for prepare() to answer.
bool nothingToPrint();

// As the keys of a file sort them.
bool codeBefore(const QString& a, const QString& b);
// A number as a code that sorts in its place.
QString numberCode(int number);

} // namespace ravo
