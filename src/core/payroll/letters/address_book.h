// The address books of the product folder. One book is open at a time, and no other workstation has
// it meanwhile.
//
//     CarnetAdresses carnet;
//     if (carnet.openFree())
//         for (const FADR& adresse : records(carnet.adresses(), 1)) ...
#pragma once

#include "core/database/record_file.h"
#include "core/session/records/FADR.h"
#include "core/session/records/FCRN.h"

#include <optional>

namespace ravo {

class CarnetAdresses {
public:
    CarnetAdresses();
    ~CarnetAdresses();
    CarnetAdresses(const CarnetAdresses&) = delete;

    // With a cursor of the caller's own.
    static bool openCatalogue(const File<FCRN>& catalogue);

    // The first that nobody else has open. The first book is made when there is none.
    bool openFree();
    // False when another user has it; the one that was open stays.
    bool open(const FCRN& carnet);

    const FCRN& ouvert() const { return ouvert_; }
    const File<FADR>& adresses() const { return adresses_; }

    // Adds all of them to the open book, or none.
    [[nodiscard]] bool add(const std::vector<FADR>& nouvelles);
    // Those of another book; none when another user has it.
    std::optional<std::vector<FADR>> adressesDe(const FCRN& carnet);

    // Under the next free name.
    [[nodiscard]] bool create(const QString& titre);
    [[nodiscard]] bool renomme(const FCRN& carnet, const QString& titre);
    // Refused for the open book, and for one that another user has open.
    [[nodiscard]] bool remove(const FCRN& carnet);

private:
    struct Prise; // a book's lock, with a cursor of its own

    const File<FCRN> catalogue_;
    const File<FADR> adresses_;
    FCRN ouvert_;
    std::unique_ptr<Prise> prise_;
};

} // namespace ravo
