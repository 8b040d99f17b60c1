// The pocket calculator that the editors open.
#include "core/forms/text-mode/text_editors.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/texts.h"

#include <cmath>

namespace ravo {

namespace {

constexpr double Largest = 1e12;

class Calculator {
public:
    Calculator(const SaisieGrille& entry, double value, std::array<double, 10>& memories)
        : entry_(entry), memories_(memories), value_(value)
    {
    }

    std::optional<double> run()
    {
        for (;;) {
            show();
            const ToucheGrille key = entry_.LireCalu({}, true);
            if (key == touche::Echap)
                return std::nullopt;
            if (QChar(key.caractere).toUpper() == u'A')
                return value_;
            press(QChar(key.caractere).toUpper());
        }
    }

private:
    void show()
    {
        const QString text = std::exchange(failed_, false)
                                 ? programText(u"TXTERR")
                                 : QString::number(value_, 'f', 4).replace(u'.', u',');
        entry_.ecran.AfficheTexteZone(entry_.attribut, entry_.zone, text);
    }

    void press(QChar key)
    {
        if (key == u'\b') {
            if (afterSign_)
                return;
            typed_.chop(1);
            value_ = typed_.toDouble();
            return;
        }
        const bool secondSign = std::exchange(afterSign_, QStringView(u"+-*/^").contains(key));
        if (key.isDigit() || key == u',' || key == u'.')
            return type(key);
        typed_.clear();
        switch (key.unicode()) {
        case u'+':
        case u'-':
        case u'*':
        case u'/':
        case u'^':
            // Another sign straight after the first replaces it.
            if (!secondSign)
                apply();
            former_ = value_;
            operation_ = key;
            return;
        case u'=':
        case u'\r':
            return apply();
        case u'%':
            return set(former_ * value_ / 100);
        case u'C':
            operation_ = {};
            former_ = value_ = 0;
            return;
        case u'E':
        case u'F':
            value_ = 0;
            return;
        case u'S':
            value_ = value_ == 0 ? 0 : -value_;
            return;
        case u'X':
            return set(value_ * value_);
        case u'M':
            return useMemory();
        default:
            return;
        }
    }

    void type(QChar key)
    {
        constexpr int MostDigits = 12, MostDecimals = 4;
        const qsizetype point = typed_.indexOf(u'.');
        if (!key.isDigit()) {
            if (point < 0)
                typed_ += u'.';
        } else if (point < 0 ? typed_.size() < MostDigits : typed_.size() - point <= MostDecimals) {
            typed_ += key;
        }
        value_ = typed_.toDouble();
    }

    void apply()
    {
        switch (std::exchange(operation_, {}).unicode()) {
        case u'+':
            return set(former_ + value_);
        case u'-':
            return set(former_ - value_);
        case u'*':
            return set(former_ * value_);
        case u'/':
            return set(former_ / value_);
        case u'^':
            return set(std::exp(value_ * std::log(std::abs(former_))));
        default:
            return;
        }
    }

    void set(double result)
    {
        failed_ = !std::isfinite(result) || std::abs(result) > Largest;
        value_ = failed_ ? 0 : result;
        if (failed_) {
            former_ = 0;
            operation_ = {};
        }
    }

    void useMemory()
    {
        constexpr int actions = 7624;
        const QChar action = QChar(entry_.LireCalu({}, true).caractere).toUpper();
        const qsizetype known = QStringView(u"SRE+-*/").indexOf(action);
        if (known < 0)
            return;
        entry_.ecran.AfficheTexteZone(entry_.attribut, entry_.zone,
                                      LibelleCodeTable(actions, int(known) + 1));
        const int rank = QChar(entry_.LireCalu({}, true).caractere).digitValue();
        if (rank < 0)
            return;
        double& memory = memories_[rank];
        switch (action.unicode()) {
        case u'S':
            memory = value_;
            return;
        case u'R':
            value_ = memory;
            return;
        case u'E':
            memory = 0;
            return;
        case u'+':
            memory += value_;
            return;
        case u'-':
            memory -= value_;
            return;
        case u'*':
            memory *= value_;
            return;
        case u'/':
            failed_ = value_ == 0;
            memory = failed_ ? memory : memory / value_;
            return;
        default:
            return;
        }
    }

    const SaisieGrille& entry_;
    std::array<double, 10>& memories_;
    double value_;
    double former_ = 0;
    QChar operation_;
    QString typed_;
    bool afterSign_ = false;
    bool failed_ = false;
};

} // namespace

std::optional<double> Calculatrice(const SaisieGrille& saisie, double valeur,
                                   std::array<double, 10>& memoires)
{
    return Calculator(saisie, valeur, memoires).run();
}

} // namespace ravo
