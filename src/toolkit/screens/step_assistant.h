// An assistant: one window that shows a screen for each of its steps.
#pragma once

#include <memory>
#include <vector>

namespace ravo {

class TEtape {
public:
    explicit TEtape(int ecran) : ecran_(ecran) {}
    virtual ~TEtape() = default;

    virtual bool CanLeave() { return true; }
    int ecran() const { return ecran_; }

private:
    int ecran_;
};

// Its context calls these from the buttons of the screens.
class TAssistant {
public:
    explicit TAssistant(std::initializer_list<int> ecrans = {});

    void AjouteEtape(std::unique_ptr<TEtape> etape) { etapes_.push_back(std::move(etape)); }

    // Moves by so many steps, as far as there are any, and shows that step's screen.
    void Precedent(int etapes = 1) { moveBy(-etapes); }
    void Suivant(int etapes = 1) { moveBy(etapes); }
    TEtape* Courante() const { return etapes_.empty() ? nullptr : etapes_[courante_].get(); }

private:
    void moveBy(int steps);

    std::vector<std::unique_ptr<TEtape>> etapes_;
    int courante_ = 0;
};

} // namespace ravo
