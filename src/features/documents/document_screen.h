// The screen on which an employee's document is checked, corrected, kept and printed, and the small
// ones that come before it: they ask for the dates that it starts from, and whether the document
// that was kept is taken as it is, worked out again, or replaced.
#pragma once

#include "core/payroll/documents/employee_document.h"
#include "core/report-objects/report.h"
#include "features/documents/employee_prints.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/standard/standard_context.h"

#include <list>

namespace ravo {

struct EcransDocument {
    int document = 0;
    int nouveau = 0;  // asks for the dates of a new one; 0: there is nothing to ask
    int conserve = 0; // the same when there is one already
};

class EcranDocument : public ContexteStandard {
public:
    explicit EcranDocument(const F_SAL& salarie);

    // False when the user gives up.
    bool commence(const EcransDocument& ecrans);
    // "print as saved", with no question.
    void commenceConserve();
    // Prints the documents of these employees in one go: as they were kept, and those that lack.
    void printSerie(std::vector<int> salaries, const SerieDeDocuments& serie, int reservation);
    // On the form for a stoppage that goes on, if it has one.
    virtual void prolonge() {}
    // Of a departure by that day, if it is about one and isn't kept.
    virtual void setAuPlusTard(DayNumber /*jour*/) {}

    virtual DocumentSalarie& document() = 0;

    ValueRef resolve(const DescripteurChamp& champ) override;

protected:
    enum Champ { Signataire = 11, Avertissement = 20, MoisPaye = 21, SansAvertissement = 22 };

    // What the document cannot do without, in French; empty when nothing is missing.
    virtual QString dateManquante() const { return {}; }
    virtual int masque() const = 0;
    virtual QString numeroDAssure() const;
    // His number is needed there.
    virtual bool nommeLAssure() const { return true; }
    // Computes what the mask shows beside the image.
    virtual void prepareMasque() {}
    // What its reader needs and nobody has typed, in French. It may be printed without.
    virtual QStringList manques() const { return {}; }
    // Once the user has agreed to keep it; false keeps him on the screen.
    virtual bool check() { return true; }
    virtual bool seConserve() const { return true; }
    // The blocks of each part of a long document: a table breaks where the page ends, and not where
    // it would leave room for all that follows. None: the mask prints in one go.
    virtual std::vector<Blocs> parties() const { return {}; }
    virtual bool isModified() const = 0;
    virtual void keep() = 0;
    // The same once it was loaded or worked out.
    virtual void begin() = 0;
    // As DocumentSalarie::incompletAvant(), with what is typed on the screen.
    virtual DayNumber encoreIncompletAvant() = 0;
    // The document as it then was, beside his payslips: what is typed on the screen is known.
    virtual ControleDePaie controle() = 0;
    // The form for a stoppage that goes on has no amounts.
    virtual bool ditLaPaie() const { return true; }
    // On the dates that it starts from: one that is typed again holds, whatever his record says.
    void noteSaisie(const FieldCall& call);

    template <typename Zones>
    void declareSignataire(Zones& zones, ShortString<10>& contact);
    // For the mask: "du 01/03/2026 au 31/03/2026", nothing without a date.
    void bindPeriode(const QString& nom, const Day& debut, const Day& fin);
    // A table, edited in place: `colonnes` answers the values of a line.
    template <typename Lines, typename Colonnes>
    void declareTable(int numero, Lines& lines, Colonnes colonnes);

    // False when nothing was written; the user has been told.
    bool save();
    virtual Check prepareImpression(CommandCall& call);
    bool acceptManques() const;
    void chooseMasque();
    // With "/ASP", into a file that has the empty lines of the tables too. Neither the work
    // certificate nor the hiring declaration has one.
    bool enFichier() const;
    // The lines of a table that the mask shows.
    template <typename Lines, typename Line, typename IsEmpty>
    void keepLignes(const Lines& lines, std::vector<Line>& shown, IsEmpty isEmpty) const
    {
        shown.clear();
        std::ranges::copy_if(lines, std::back_inserter(shown),
                             [&](const Line& line) { return enFichier() || !isEmpty(line); });
    }

    DossierSalarie dossier_;
    TObjetEdition edition_{*this};

private:
    // Whether the document names whoever signs it; otherwise the user is asked for him.
    bool isSigned();
    // Until the company names its person in charge, it is who signs first: others propose him.
    void retientLeSignataire();
    void declareCommands();
    // Once the months that it asks for are typed.
    void retireLaDemandeDesMois();
    // What its user is to know: the sentences that stand above it.
    QStringList doutes(bool kept);
    // Where his payslips say something else than the one that was kept.
    QStringList perime();
    // Whatever changed while it was on the screen is said before it is printed.
    bool acceptPerime();
    bool acceptPerimes();
    // Of the series, the one of that employee, as it was kept or newly prepared. False without any.
    bool loadDeLaSerie(int numero);
    bool keepNouveaux();
    ScreenAnswer print();
    int documentSuivant(DemandeFiche demande);

    void prepare();
    void setMasque();

    QString avertissement_;
    QString moisDemandes_; // the sentence of it that asks for months
    QString numero_;
    std::function<QStringList()> signe_;      // by whom: his names, then his title
    std::function<void(F_PSC&)> responsable_; // makes him the company's
    QString signataire_;
    std::function<QString()> lieu_; // where
    QString faitA_;
    struct PeriodeEcrite {
        const Day& debut;
        const Day& fin;
        QString texte;
    };
    std::list<PeriodeEcrite> periodes_;
    bool aConserver_ = false; // worked out, and not kept yet
    bool dateSaisie_ = false;
    std::vector<int> serie_; // employees; none: the document on the screen
    std::vector<DayNumber> departs_;
    std::set<int> dus_;
    int reservation_ = 0;
    std::vector<int> nouveaux_; // of the series, those whose document isn't kept yet
    std::size_t rang_ = 0;
    std::size_t partie_ = 0;
};

template <typename D>
class EcranDuDocument : public EcranDocument {
public:
    explicit EcranDuDocument(const F_SAL& salarie) : EcranDocument(salarie)
    {
        if constexpr (requires { decltype(D::image)::table(); })
            bindRecord(document_.image);
    }

    D& document() override { return document_; }

protected:
    bool isModified() const override { return !(document_.image == gardee_); }
    void keep() override { gardee_ = document_.image; }
    void begin() override
    {
        lue_ = document_.image;
        keep();
    }
    DayNumber encoreIncompletAvant() override
    {
        if (!(document_.image == examinee_)) {
            examinee_ = document_.image;
            D essai(document_);
            essai.compute(false);
            incompletAvant_ = essai.incompletAvant();
        }
        return incompletAvant_;
    }
    ControleDePaie controle() override
    {
        std::swap(document_.image, lue_);
        const ControleDePaie result = document_.controle();
        std::swap(document_.image, lue_);
        return result;
    }

    D document_{dossier_};

private:
    decltype(D::image) gardee_{}, lue_{}, examinee_{};
    DayNumber incompletAvant_ = 0; // of `examinee_`
};

std::optional<F_CONTACT> readContact(const QString& code);

// "Mme MARCHAND Sophie DELORME": a woman's name at birth comes first.
QString identiteComplete(const F_RENSSAL& fiche);

template <typename Zones>
void EcranDocument::declareSignataire(Zones& zones, ShortString<10>& contact)
{
    signe_ = [&zones] {
        return QStringList{
            (zones.NomSoussigne.text() + ' ' + zones.PrenomSoussigne.text()).simplified(),
            zones.QualiteSoussigne.text().trimmed()};
    };
    responsable_ = [&zones, &contact](F_PSC& societe) {
        societe.PS_NomResponsable = zones.NomSoussigne;
        societe.PS_Responsable = zones.PrenomSoussigne;
        societe.PS_QualiteResponsable = zones.QualiteSoussigne;
        societe.PS_CodeContactResponsable = contact;
    };
    lieu_ = [&zones] { return zones.LieuAttestation.text().trimmed(); };
    enabledIf(Signataire, [&contact] { return contact.isEmpty(); });
    onValidate(contact, [&zones](FieldCall& call) {
        const Answer answer = controlCode(call, NatureCode::Contact);
        if (!accepts(answer) || !call.changed())
            return answer;
        if (const std::optional<F_CONTACT> chosen = readContact(call.value.text()))
            signeParContact(zones, *chosen);
        return Answer::YesRedisplay;
    });
}

template <typename Lines, typename Colonnes>
void EcranDocument::declareTable(int numero, Lines& lines, Colonnes colonnes)
{
    constexpr int premierGroupe = 230;
    MemoryRows& rows = MemoryRows::declare(
        *this, numero, [&lines] { return int(lines.size()); }, [](int) {});
    bindGroup(premierGroupe + numero, [&rows, &lines, colonnes](int colonne) {
        return colonnes(lines[rows.current()])[colonne - 1];
    });
}

} // namespace ravo
