#include "toolkit/launcher/run_report.h"

#include "core/datamodel/employee/full_name.h"
#include "core/forms/screen_context.h"
#include "core/payroll/constants/owner_files.h"
#include "core/runtime/plurals.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"

namespace ravo {

namespace {

constexpr int groupeCompteRendu = 209;
constexpr int mostNamesInABox = 8;
constexpr int conclusionGoesOn = 13; // its next lines, which no rule parts from the first
// That of a calculation's journal, which the page has room for.
constexpr int longestLine = 132;
constexpr int longestConclusion = 100; // in bold
// What a line of a result has room for, beside the name.
constexpr int longestResult = 72;

int blocDuResultat(const QString& texte)
{
    const qsizetype lines = enLignes(texte, longestResult).size();
    return lines == 1   ? BlocCompteRendu::Resultat
           : lines == 2 ? BlocCompteRendu::ResultatSurDeuxLignes
                        : BlocCompteRendu::ResultatSurTroisLignes;
}

} // namespace

QStringList enLignes(const QString& texte, int longueur, const QString& retrait)
{
    if (texte.size() <= longueur)
        return {texte};
    QStringList lines{QString()};
    for (QString word : avecEspacesInsecables(texte).split(' ')) {
        word.replace(QChar::Nbsp, ' ');
        if (lines.last().size() + word.size() >= longueur)
            lines << retrait;
        else if (!lines.last().trimmed().isEmpty())
            lines.last() += ' ';
        lines.last() += word;
    }
    return lines;
}

QString listeAbregee(const QStringList& lignes, const QString& separateur)
{
    QStringList shown = lignes.mid(0, mostNamesInABox);
    const auto others = lignes.size() - shown.size();
    if (others > 0 && separateur != "\n")
        return shown.join(separateur) + accordeEnNombre(programText(u"LOTSUI").arg(others));
    if (others > 0)
        shown << programText(u"LOTETC").arg(others);
    return shown.join(separateur);
}

CompteRendu::CompteRendu(ContexteEcran& contexte) : contexte_(contexte)
{
    contexte.bind(groupeCompteRendu, 1, texte_);
    contexte.bind("matriculeDuResultat", matricule_);
    contexte.bind("nomDuResultat", nom_);
}

ResultatEdition CompteRendu::open(const QString& masque)
{
    masque_ = masque;
    blocs_ = {};
    named_ = 0;
    ending_ = false;
    const auto read = [this](DemandeFiche demande) {
        if (demande != DemandeFiche::Suivante)
            return ReponseFiche::Prete;
        return ending_ ? ReponseFiche::Fin : ReponseFiche::Prete + ReponseFiche::Suspend;
    };
    return resume({.levels = {{0, {read, [this] { return blocs_; }}}}});
}

ResultatEdition CompteRendu::finish()
{
    if (!travail_)
        return ResultatEdition::NonLancee;
    blocs_ = {};
    ending_ = true;
    return resume();
}

bool CompteRendu::ligne(const Blocs& blocs, const QString& texte)
{
    if (!travail_)
        return false;
    blocs_ = blocs;
    texte_ = texte;
    return resume() == ResultatEdition::Faite;
}

bool CompteRendu::paragraphe(int bloc, const QString& texte)
{
    const bool concludes = bloc == BlocCompteRendu::Conclusion;
    bool printed = true;
    for (const QString& part : texte.split('\n')) {
        int next = bloc;
        for (const QString& each :
             enLignes(part, concludes ? longestConclusion : longestLine, "  ")) {
            printed &= ligne({next}, each);
            next = concludes ? conclusionGoesOn : bloc;
        }
    }
    return printed;
}

void CompteRendu::nameHim()
{
    const int salarie = ownerFile<F_SAL>(contexte_)->SA_No_Salarie;
    if (std::exchange(named_, salarie) == salarie)
        return;
    withJournal_ = false;
    ligne({BlocCompteRendu::Salarie});
}

bool CompteRendu::detail(const QString& texte)
{
    nameHim();
    return paragraphe(BlocCompteRendu::Detail, texte);
}

bool CompteRendu::journal(const QString& texte)
{
    nameHim();
    withJournal_ = true;
    return paragraphe(BlocCompteRendu::Journal, texte);
}

bool CompteRendu::conclusion(const QString& texte)
{
    return paragraphe(BlocCompteRendu::Conclusion, texte);
}

bool CompteRendu::resultat(const QString& texte)
{
    const F_SAL& salarie = *ownerFile<F_SAL>(contexte_);
    const bool standsAbove = std::exchange(named_, 0) == salarie.SA_No_Salarie && !withJournal_;
    matricule_ = standsAbove ? QString() : salarie.SA_Matricule.text();
    nom_ = standsAbove ? QString() : nomComplet(salarie);
    return ligne({blocDuResultat(texte)}, texte);
}

ResultatEdition CompteRendu::resume(JobOptions options)
{
    return IMPRESS_LanceEdition(
        travail_, masque_,
        [this](const DescripteurChamp& champ) { return contexte_.resolve(champ); },
        std::move(options));
}

} // namespace ravo
