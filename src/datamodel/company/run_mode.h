// Whether somebody is watching. Unattended runs skip messages and intermediate saves.
#pragma once

namespace ravo {

enum class ModeExecution { Interactif = 0, Lot = 1, ReponseAutomatique = 2 };

ModeExecution modeExecution();
void setModeExecution(ModeExecution mode);

inline bool EstModeTraitementLot()
{
    return modeExecution() != ModeExecution::Interactif;
}

// Field checks then take their own answer instead of asking.
inline bool EstModeReponseAutomatique()
{
    return modeExecution() == ModeExecution::ReponseAutomatique;
}

// Sets the mode for its own lifetime.
class ModeExecutionScope {
public:
    explicit ModeExecutionScope(ModeExecution mode) { setModeExecution(mode); }
    ~ModeExecutionScope() { setModeExecution(previous_); }
    ModeExecutionScope(const ModeExecutionScope&) = delete;

private:
    ModeExecution previous_ = modeExecution();
};

} // namespace ravo
