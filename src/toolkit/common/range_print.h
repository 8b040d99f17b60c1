// The base of the prints over a range of codes. The screen includes company/intervalle.xml for the
// bounds and their labels, and company/imprimer.xml for the export option.
#pragma once

#include "core/report-objects/report.h"
#include "toolkit/common/code_range.h"

namespace ravo {

class EditionIntervalle : public TObjetEdition {
protected:
    using Borne = PlageDeCodes::Code;

    static constexpr int groupeOptions = 201;

    // `codes` are all that exist, in order.
    void declareRange(std::vector<Borne> codes, PlageDeCodes::Choix choisit);
    // The codes are now these, and the range the whole of them.
    void setCodes(std::vector<Borne> codes) { plage_.setAllCodes(std::move(codes)); }
    void narrowTo(const QString& code) { plage_.limitTo(code); }
    bool inRange(const QString& code) const { return plage_.contient(code); }

    PlageDeCodes plage_;
    // What an import reads. Its mask has the fields "ligne1", "ligne2"..., of 250 characters.
    QString exportee_;
};

// Tells the user that the range holds nothing; false, for composeRangs() to answer.
bool nothingToPrint();

// A number as a code that sorts in its place.
QString numberCode(int number);

} // namespace ravo
