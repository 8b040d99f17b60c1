// The lines that users have typed in the input grids and not validated yet: files of the program's
// own format in the company's folder. They are converted beside, and take their names with the
// company.
#pragma once

#include <QStringList>

namespace ravo {

class GrillesEnCopie {
public:
    GrillesEnCopie() = default;
    ~GrillesEnCopie();
    GrillesEnCopie(const GrillesEnCopie&) = delete;

    [[nodiscard]] bool prepare();
    [[nodiscard]] bool keep();

private:
    QStringList paths_;
};

} // namespace ravo
