// The tabs over the lists of items and of constants: all, nine memo codes, and the rest. The screen
// includes parameters/onglets-memo.xml.
#pragma once

#include <QString>

#include <array>

namespace ravo {

class ContexteStandard;

class OngletsMemo {
public:
    enum class De { Rubriques, Constantes };
    static constexpr int ecranDesCodes = 280;

    // Declares the tabs' commands, 220 to 231. `liste` must outlive this object.
    OngletsMemo(ContexteStandard& liste, De de);

    // Writes the codes on the tabs: in init(), and after a change of screen.
    void display() const;
    // Whether the selected tab shows a record of that memo code.
    bool accepte(const QString& memo) const;
    // Lets the user change the codes, for this list or for good.
    void modify();

private:
    static constexpr int nbCodes = 9;

    bool save() const;

    ContexteStandard& liste_;
    De de_;
    std::array<QString, nbCodes> codes_;
    int onglet_ = 0;
};

} // namespace ravo
