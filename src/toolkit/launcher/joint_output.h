// One output for a report that several companies print one after the other: the user chooses where
// it goes once, and the pages of them all make one document.
#pragma once

#include "core/printing/output/spool_bundle.h"
#include "core/printing/print_hooks.h"
#include "core/runtime/interaction.h"

namespace ravo {

// While it lives, the jobs that ask for a destination print into it.
class SortieCommune {
public:
    // Without one document, each company's pages go to that output by themselves: the run must know
    // what became of them.
    explicit SortieCommune(bool unSeulDocument = true);
    ~SortieCommune();
    SortieCommune(const SortieCommune&) = delete;

    // Prints, shows or writes what the companies have printed.
    void livre();

    // Whether the user gave up when he was asked.
    bool annulee() const { return annule_; }

private:
    bool choose(OutputChoice& choix);
    bool open(OutputChoice& choix);
    Livraison::Genre recueille(SpooledDocument document);
    void livrePages();

    const bool unSeulDocument_;
    const PrintHooks hooks_;
    UserInteraction& user_ = interaction(); // the run itself asks nothing
    std::optional<OutputChoice> choisi_;
    bool annule_ = false;
    SpoolFile spool_;
    std::optional<LiasseDeSpools> pages_;
    std::optional<SpooledDocument> document_; // that of the first company, with its title
};

} // namespace ravo
