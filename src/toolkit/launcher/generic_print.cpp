#include "toolkit/launcher/generic_print.h"

namespace ravo {

namespace {

constexpr int blocEntete = 1;
constexpr int blocFiche = 2;

class EditionGenerique : public EcranGenerique<TObjetEdition> {
public:
    explicit EditionGenerique(const TContexteEditionGenerique& description)
        : EcranGenerique(description.evenement), description_(description)
    {
        const LectureFiche lecture =
            lectureDuFichier(description_.ouvre(*this), description_.index, description_.filtre);
        const auto read = [this, lecture](DemandeFiche demande) {
            if (demande != DemandeFiche::Suivante)
                headingDue_ = true;
            return lecture(demande);
        };
        onLevel(0, read, [this] {
            return std::exchange(headingDue_, false) ? Blocs{blocEntete, blocFiche}
                                                     : Blocs{blocFiche};
        });
        signal(EvenementGenerique::Creation);
    }

private:
    TContexteEditionGenerique description_;
    bool headingDue_ = false;
};

} // namespace

int LISTE_ExecuteListeGenerique(const TContexteEditionGenerique& description)
{
    return OuvreEcran(description.ecran, std::make_shared<EditionGenerique>(description),
                      {.modes = description.modes, .alwaysModal = true});
}

} // namespace ravo
