// The print of the sessions. What is printed is read first, then shown line by line. The yearly
// declaration of the training expenses is computed over the same selection.
#pragma once

#include "core/payroll/employees/hidden_employees.h"
#include "core/payroll/training/declaration_2483.h"
#include "core/payroll/training/participants.h"
#include "core/payroll/training/session_selection.h"
#include "core/report-objects/report.h"
#include "core/report-objects/report_period.h"
#include "features/training/training.h"
#include "features/training/training_codes.h"
#include "toolkit/common/code_range.h"
#include "toolkit/launcher/progress.h"

namespace ravo {

class EditionDesSessions : public TObjetEdition {
public:
    explicit EditionDesSessions(const QString& statut);

private:
    enum Masque { DesSessions, AvecParticipants, DesCouts, FichesDEvaluation = 4, Exporte = 13 };
    enum Presentation { Evaluations = 3 }; // the others have the number of their mask
    // The blocks of the masks.
    enum Bloc {
        PageDeSession = 9,
        Participant = 15,
        Session = 33,
        Categorie = 35,
        Detail = 39, // any other line; `genre` says which
        DetailFinance,
        DetailSansNombre,
        Lettre = 47,
        Critere,
        Signature,
        Date,
        Cout_ = 53,
        TotalDesCouts,
        Total = 60
    };

    // What the export may leave out.
    enum Section { Lieu, Convention, Dates, Inscrits, Couts, Commentaires, NombreDeSections };
    static constexpr Byte toutesSections = (1 << NombreDeSections) - 1;

    struct Ligne {
        int bloc = Session;
        bool page = false; // starts one
        F_FORMATION session;
        QString stage, organisme, formateur, cadre, etape, domaine, theme;
        QString objectif, action, classification, convention, periode, dossier, categories;
        QString lieu, avis;
        QString complement; // the step and the framework, as far as they are asked for
        int prevus = 0;
        int inscrits = 0;
        double heures = 0;
        double jours = 0;
        double heuresAuTravail = 0; // those on working time, among the hours
        double heuresHorsTravail = 0;
        double joursHorsTravail = 0;
        MontantsDeCout couts{}; // of the session, a nature or a participant
        // Of what the session has.
        QString genre, code, intitule, financement;
        F_FORMDATESSESSIONS date;
        int nombre = 0;
    };

    // --- The screen: session_print.cpp

    void declareEtapes(const QString& statut);
    void declareOptions();
    void declareIntervalle(const QString& nom, IntervalleCodes& intervalle, NatureCode nature);
    QString seuleEtape() const;
    void declareLignes();
    bool EvenementCommande(int commande) override;
    static void consulteDeclaration();
    void computeDeclaration();
    bool actualise() const;
    static void reportNonDeclares(const std::vector<TForm2483::CoutNonDeclare>& couts);
    bool chooseItsForm() const { return !export_ && modele_ < DesCouts; }
    bool showInscrits() const { return export_ || (chooseItsForm() && participants_); }
    bool avec(Section section) const { return sections_ >> section & 1; }
    bool parDates() const { return periode_ != ModePeriode::Exercice; }

    bool takeSelection(bool declaration);
    bool composeRangs() override;
    // --- What is printed: session_lines.cpp

    bool composeLignes();
    bool prepareEvaluations();
    void decritLeChoix();
    static QString joints(const QString& etape, const QString& cadre);
    LignesDeCout coutsDe(const SessionDeFormation& session) const;
    Ligne read(const F_FORMATION& f) const;
    Ligne& add(const Ligne& session, int bloc, const QString& genre = {});
    void ajouteDetails(const Ligne& session);
    Ligne* renseigne(const Ligne& session, const QString& genre, int nature, const QString& texte);
    void addCouts(const Ligne& session, const SessionDeFormation& complete);
    void addParticipant(const Ligne& session, const F_PARTICIPANT& inscrit);
    static QString datesDe(const F_ABSENCE_PARTIC& absence);
    void finance(Ligne& ligne, const QString& financement) const;
    void horaires(Ligne& ligne, double auTravail, double heuresDehors, double joursDehors,
                  const QString& financement) const;

    SelectionSessions selection_;
    QString entreprise_, rue_, ville_, lieuEtDate_; // of the letters
    int modele_ = DesSessions;
    ModePeriode periode_ = ModePeriode::Exercice;
    int exercice_ = 0;
    Day du_, au_;
    bool parPage_ = false;
    bool participants_ = false;
    bool detail_ = false; // of each participant
    bool avecEtape_ = false;
    bool avecCadre_ = true;
    Byte sections_ = toutesSections;
    QString choix_, titreEtape_, titreCadre_, titreComplement_;
    std::array<QString, 7> etapes_;
    std::array<QString, 7> libelles_;
    std::array<bool, 7> choisies_{};
    const SalariesCaches caches_{100 * CommandeFormation::ImprimerSessions};
    int horsNiveau_ = 0; // participants who are left out
    std::vector<Ligne> lignes_;
    Ligne ligne_;
    Progression progression_{*this};
};

} // namespace ravo
