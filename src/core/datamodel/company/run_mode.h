// Whether somebody is watching. Unattended runs skip messages and intermediate saves.
#pragma once

namespace ravo {

enum class ModeTraitement { Interactif = 0, Lot = 1, ReponseAutomatique = 2 };

ModeTraitement modeTraitement();
void setModeTraitement(ModeTraitement mode);

inline bool EstModeTraitementLot()
{
    return modeTraitement() != ModeTraitement::Interactif;
}

// Field checks then take their own answer instead of asking.
inline bool EstModeReponseAutomatique()
{
    return modeTraitement() == ModeTraitement::ReponseAutomatique;
}

// Sets the mode for its own lifetime.
class ModeTraitementScope {
public:
    explicit ModeTraitementScope(ModeTraitement mode) { setModeTraitement(mode); }
    ~ModeTraitementScope() { setModeTraitement(previous_); }
    ModeTraitementScope(const ModeTraitementScope&) = delete;

private:
    ModeTraitement previous_ = modeTraitement();
};

} // namespace ravo
