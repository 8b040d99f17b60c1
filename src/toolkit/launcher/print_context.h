// The base of a screen whose command 1 prints: a dialog of options over one report.
//
//     struct EditionBanques : ContexteImpression {
//         File<F_BANQUE> banque = files().add<F_BANQUE>();
//         EditionBanques()
//         {
//             InitEdition({.groupe = 22, .fichier = banque});   // the message I22A names the mask
//             bindGroup(3, [this](int n) { return BANQUE_Champ(*banque, n); });
//             onLevel(0, lectureDuFichier(banque, 1));
//         }
//     };
//
// The mask's fields find their values and handlers as the screen's own do. Command 1's test
// procedure may refuse the print, or prepare it: IMPRESS_FixeDestination, FixeNumeroMasqueEdition.
#pragma once

#include "core/printing/print_job.h"
#include "toolkit/screens/standard/standard_context.h"

namespace ravo {

struct ParametresEdition {
    int groupe = 0;       // of the messages "I<groupe><letter>": "MASK", or "MASK;Q<data request>"
    int numeroMasque = 0; // 0 for the letter A
    // In SQL mode, the stored request that loads this file.
    int requete = 0;
    RecordFile fichier = {};
    // Asked before the context's own bindings.
    FieldBinder champs = {};
};

// Runs the test procedure of a print's command, which may gather what is to be printed. False when
// it refuses, or when one of its reads failed.
bool preparesPrint(const EntreeCommande& entry, CommandCall& call);

using FiltreFiche = std::function<bool()>;

// Goes to the first record that the filter accepts, or to the next one.
bool ChercheFicheFiltree(const RecordFile& fichier, int index, bool premiere,
                         const FiltreFiche& filtre = {});

// The record callback of a level that prints a file in the order of an index.
LectureFiche lectureDuFichier(RecordFile fichier, int index, FiltreFiche filtre = {});

// The same for rows in memory, which outlive the print; `show` puts one where the mask reads it.
template <typename Row, typename Show>
LectureFiche lectureDuTableau(const std::vector<Row>& rows, Show show)
{
    return [&rows, show, next = std::size_t(0)](DemandeFiche demande) mutable {
        if (demande == DemandeFiche::NouvellePage)
            return ReponseFiche::Prete;
        if (demande == DemandeFiche::Premiere)
            next = 0;
        if (next >= rows.size())
            return ReponseFiche::Fin;
        show(rows[next++]);
        return ReponseFiche::Prete;
    };
}

class ContexteImpression : public ContexteStandard {
public:
    void InitEdition(ParametresEdition parametres);

    // The callbacks of a level, installed afresh for each print of this screen. Without a block
    // callback every block prints.
    void onLevel(int niveau, LectureFiche lecture, ChoixBlocs choix = {});

    void FixeNumeroMasqueEdition(int numero) { parametres_.numeroMasque = numero; }
    // Loads a file through the data request of the mask being printed.
    void ChargeDonneesEdition(const RecordFile& fichier);

    ResultatEdition resultatEdition() const { return resultat_; }

protected:
    // What command 1 does once its test procedure has agreed.
    ResultatEdition lanceEdition();

private:
    ScreenAnswer print();

    ParametresEdition parametres_;
    std::map<int, NiveauEdition> levels_;
    int requeteDonnees_ = 0;
    ResultatEdition resultat_ = ResultatEdition::NonLancee;
};

} // namespace ravo
