#include "features/das/rules/das_zones.h"

#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/platform/code_pages.h"
#include "core/platform/switches.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/record_templates.h"
#include "core/runtime/text_forms.h"

#include <QTime>

namespace ravo {

QString DECL_UT_ChaineMajuscule(const QString& texte)
{
    constexpr QStringView accents = u"éêëèÉÈÊËâäàåÄÅáÀÂÁïîìíÎÏÌÍôöòÖóÔÒÓüûùÜúÛÙÚÇç";
    constexpr QStringView lettres = u"EEEEEEEEAAAAAAAAAAIIIIIIIIOOOOOOOOUUUUUUUUCC";
    static_assert(accents.size() == lettres.size());
    QString capitals = texte;
    for (QChar& letter : capitals) {
        const qsizetype rank = accents.indexOf(letter);
        if (rank >= 0)
            letter = lettres[rank];
        else if (letter >= 'a' && letter <= 'z')
            letter = letter.toUpper();
    }
    return capitals;
}

bool DECL_UT_QueDesChiffres(const QString& texte)
{
    return std::ranges::all_of(texte, [](QChar c) { return c >= '0' && c <= '9'; });
}

QString DECL_UT_NumeroSecu(const QString& numero)
{
    if (numero.isEmpty())
        return "00000  000000";
    QString number = fixedWidth(numero, 13);
    for (int position = 0; position < number.size(); ++position) {
        const bool department = position == 5 || position == 6;
        if (number[position] == ' ' && !department)
            number[position] = '0';
    }
    return number;
}

QString DECL_UT_NomDeNaissance(const F_RENSSAL& fiche)
{
    return nomDeNaissance(fiche.FP_Identite_).left(30);
}

QString DECL_UT_Montant(int decimales, int largeur, double montant)
{
    const double rounded = ArrondiDecimales(decimales, montant) + 0.0;
    return QString::number(rounded, 'f', decimales).remove('.').rightJustified(largeur, '0');
}

namespace {

TDateHeure today(const QTime& time)
{
    return {.date = DonneDateDuJour(),
            .heure = time.hour() * 10000 + time.minute() * 100 + time.second()};
}

} // namespace

TDateHeure DECL_UT_Maintenant()
{
    return today(QTime::currentTime());
}

TDateHeure DECL_UT_MomentDeCorrection(DayNumber date, int heure)
{
    const QTime now = QTime::currentTime();
    const TDateHeure moment = today(now);
    return moment.date == date && moment.heure == heure ? today(now.addSecs(1)) : moment;
}

QByteArray DECL_UT_EcritBlocs(const QString& fiche, int tailleBloc)
{
    const QByteArray text = toCp1252(DECL_UT_ChaineMajuscule(fiche));
    if (!diagnosticMode())
        return text;
    QByteArray lines;
    for (qsizetype start = 0; start < text.size(); start += tailleBloc)
        lines += text.mid(start, tailleBloc) + "\r\n";
    return lines;
}

int DECL_UT_Longueur(int taille, int tailleBloc)
{
    const int lines = (taille + tailleBloc - 1) / tailleBloc;
    return diagnosticMode() ? taille + 2 * lines : taille;
}

EnregistrementDAS::EnregistrementDAS(QStringView code, int blocs)
    : modele_(recordTemplate(code, blocs * tailleBloc)), blocs_(blocs)
{
    for (int bloc = 0; bloc < blocs; ++bloc)
        donnees_ += modele_.mid(bloc * tailleBloc + taillePrefixe, tailleDonnees);
}

void EnregistrementDAS::place(int position, int largeur, const QString& texte, int insertion)
{
    const int start = position - 1 + decalage_;
    if (insertion > 0) {
        donnees_.insert(start, QString(insertion, ' '));
        donnees_.chop(insertion);
        decalage_ += insertion;
    }
    placeText(donnees_, start, largeur, texte);
}

void EnregistrementDAS::placeFixe(int position, int largeur, const QString& texte)
{
    placeText(donnees_, position - 1, largeur, texte);
}

QString EnregistrementDAS::complet() const
{
    QString record;
    for (int bloc = 0; bloc < blocs_; ++bloc)
        record += modele_.mid(bloc * tailleBloc, taillePrefixe) +
                  donnees_.mid(bloc * tailleDonnees, tailleDonnees);
    return record;
}

QString EnregistrementDAS::court() const
{
    return donnees_.leftJustified(tailleCourte);
}

} // namespace ravo
