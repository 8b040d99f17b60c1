// Lives drawn from a seed are paid as the law says. By hand:
//     RAVO_SEED=7 test_law      draws 700 others
//     RAVO_LIVES=100 test_law   draws so many
//     RAVO_LIFE='...' test_law  lives that one, and shows each month
#include "law/differences.h"
#include "law/drawn_life.h"
#include "law/life_text.h"
#include "law/paid_lives.h"

#include <gtest/gtest.h>

namespace ravo::law {
namespace {

// They differed once.
constexpr const char* kept[] = {
    // Days of last year, learnt in a month whose pay exceeds its own ceiling.
    "permanent 2026-01-01, pays 2000 for 151.67, unpaid 2026-12-28 2027-01-10 told 13, "
    "bonus 13 4000",
    "permanent 2026-01-01, pays 2000 for 151.67, ill 2026-12-28 2027-01-27 told 13, bonus 13 4000",
    "permanent 2026-01-01, pays 5200 for 151.67, unpaid 2026-12-21 2027-01-10 told 13",
    // Absent since last year or ever, and paid something all the same.
    "permanent 2026-01-01, pays 5200 for 151.67, unpaid 2026-12-01 2027-01-31, bonus 13 9000",
    "permanent 2026-01-01, pays 2500 for 151.67, ill 2026-12-01 2027-02-12, "
    "left 2027-02-12 dismissal",
    "permanent 2026-01-01, pays 2500 for 151.67, unpaid 2026-01-01 2026-03-31, bonus 2 1000",
    // Leave that is learnt after the last payslip: of both years and an older one, in a last month
    // without any work, in the winter, beyond what he had earned, and with a bonus.
    "permanent 2026-01-01, pays 3570 for 151.67, left 2026-08-31 dismissal, keeps 15 of 50000, "
    "leave 2026-08-03 2026-08-21 told 9",
    "seasonal 2026-08-20 2026-11-22, pays 3300 for 151.67, leave 2026-11-02 2026-11-20 told 12, "
    "car 2026-11-01 2026-11-22 110",
    "fixed 2026-01-01 2026-06-30, pays 2000 for 151.67, prolonged 2026-12-31, "
    "leave 2026-02-16 2026-02-16, leave 2026-12-14 2026-12-18 told 13",
    "permanent 2026-01-31, pays 1160 for 151.67, left 2026-02-14 resignation, "
    "leave 2026-02-09 2026-02-14 told 3, car 2026-02-01 2026-02-14 160",
    "fixed 2026-01-01 2026-02-28, pays 2020 for 151.67, leave 2026-01-19 2026-01-23, "
    "leave 2026-02-16 2026-02-27 told 3, premium 2 140",
    "permanent 2026-10-22, pays 2000 for 169 week 0 8 8 8 8 7 0, left 2027-01-31 resignation, "
    "leave 2026-10-28 2026-10-28, unpaid 2027-01-15 2027-01-16 told 14",
    "permanent 2026-01-01, pays 2000 for 151.67, left 2026-01-25 resignation, "
    "keeps 14.5 of 28000",
    "permanent 2026-01-01, pays 2000 for 151.67, from 5 pays 3000 for 151.67 week 0 0 7 7 7 7 7, "
    "planned",
    "permanent 2026-01-01, pays 2000 for 169, from 8 pays 3000 for 169 week 0 8 8 8 8 7 0, planned",
    "permanent 2026-01-01, pays 2000 for 60.67 week 0 0 0 0 0 7 7, "
    "left 2026-12-31 resignation told 13, keeps 6.5 of 49000, leave 2026-12-12 2026-12-13",
    "permanent 2026-01-01, pays 2000 for 151.67, left 2026-03-31 resignation, keeps 12 of 30000, "
    "leave 2026-02-02 2026-02-04, leave 2026-02-23 2026-02-25, twice 2",
    "permanent 2026-01-01, pays 2000 for 151.67, left 2026-05-31 resignation, keeps 25 of 24000, "
    "leave 2026-04-13 2026-04-18 told 5",
    "permanent 2026-01-01, pays 2000 for 151.67, left 2026-12-31 resignation, keeps 25 of 24000, "
    "leave 2026-10-26 2026-10-31 told 11, leave 2026-11-16 2026-11-18",
    // Its days are those of the winter, since the public holiday after them is none.
    "permanent 2026-01-01, pays 2000 for 151.67, left 2027-02-28 resignation, keeps 19 of 40000, "
    "leave 2026-04-28 2026-05-03 told 5",
    "permanent hourly 2026-01-01, pays 17.5 for 60.67, accident 2026-11-27 2027-01-05, "
    "car 2026-09-01 2027-02-28 100, fund",
    "fixed hourly 2026-05-31 2026-06-01, pays 13 for 69.33 week 8 0 0 0 0 0 8",
    "fixed 2026-05-29 2026-06-02, pays 2000 for 151.67, bonus 7 100, bonus 8 200",
    "fixed 2026-05-29 2026-06-02, pays 2000 for 151.67, prolonged 2026-08-10",
    "permanent 2026-01-01, pays 2000 for 151.67, left 2026-07-31 dismissal told 8, "
    "permanent 2026-08-01, pays 2000 for 151.67 week 0 0 7 7 7 7 7, planned",
    "permanent 2026-01-01, pays 2750 for 151.67, yearly 1 470",
    "fixed 2026-02-01 2026-09-30, pays 2000 for 151.67, yearly 3 1500, yearly 8 500, yearly 10 300",
    "permanent 2026-01-01, pays 2000 for 151.67, leave 2026-10-26 2026-11-13 told 11, fund",
    "permanent 2026-01-01, pays 4580 for 151.67, leave 2026-04-20 2026-05-08, fund",
    "permanent 2026-01-01, pays 2000 for 151.67, left 2026-04-15 resignation told 5",
    "permanent 2026-10-01, pays 2000 for 151.67, left 2027-01-10 resignation told 14, "
    "permanent 2027-02-01, pays 2000 for 151.67",
    "fixed 2026-01-01 2026-10-13, pays 2000 for 151.67, prolonged 2027-02-06, "
    "accident 2026-12-30 2027-02-06 told 13",
    "permanent 2026-01-01, pays 4090 for 151.67, accident 2026-06-27 2026-08-05 told 7",
    "permanent 2026-01-01, pays 6660 for 151.67, ill 2026-02-14 2026-03-11 told 3",
    "permanent 2026-01-01, pays 7300 for 151.67, ill 2026-08-21 2026-08-21 told 9, "
    "car 2026-09-01 2027-02-24 100",
    "permanent 2026-01-01, pays 2000 for 151.67, from 11 pays 3000 for 151.67, "
    "accident 2026-10-06 2026-10-06 told 11",
    "permanent 2026-01-01, pays 2000 for 151.67, left 2026-06-30 resignation told 7, "
    "car 2026-06-01 2026-06-26 100",
    "permanent 2026-01-01, pays 2000 for 151.67 week 0 7 7 7 7 7 0, left 2026-10-16 resignation",
    "permanent 2026-06-26, pays 2000 for 60.67 week 0 0 0 0 0 7 7, left 2027-01-31 resignation",
    "permanent hourly 2026-01-01, pays 24.1 for 169, leave 2026-11-09 2026-11-09",
    "permanent hourly 2026-01-01, pays 37.9 for 151.67, unpaid 2026-06-08 2026-06-08 told 7",
    "permanent hourly 2026-01-01, pays 18.7 for 151.67, leave 2026-02-10 2026-02-10, premium 2 100",
    "permanent hourly 2026-01-21, pays 18.7 for 151.67, leave 2026-08-24 2026-08-24, "
    "premium 6 100",
    "permanent hourly 2026-01-01, pays 12.7 for 91 week 0 0 0 0 7 7 7, ill 2026-08-02 2026-08-02",
    "permanent 2026-01-01, pays 2000 for 151.67, left 2026-07-31 resignation told 8, "
    "fixed 2026-08-01 2026-10-31, pays 2000 for 151.67",
    "permanent 2026-01-01, pays 2000 for 151.67, left 2026-12-31 dismissal told 13, "
    "permanent 2027-01-01, pays 2000 for 91",
    "permanent 2026-01-01, pays 2000 for 151.67, left 2026-12-31 dismissal told 13, "
    "permanent 2027-02-01, pays 2000 for 91",
    "permanent 2026-01-19, pays 2000 for 151.67, unpaid 2026-05-04 2026-05-04 told 6, "
    "leave 2026-07-27 2026-07-27",
    "permanent 2026-01-15, pays 2000 for 151.67, left 2026-10-15 resignation, "
    "ill 2026-05-02 2026-05-27 told 6",
    "fixed 2026-01-19 2026-06-30, pays 2000 for 151.67, ill 2026-04-29 2026-04-30",
    "permanent 2026-08-18, pays 2000 for 151.67, from 9 pays 3000 for 104, "
    "unpaid 2026-08-25 2026-08-25 told 9",
    "permanent 2026-01-01, pays 2000 for 151.67, leave 2026-09-07 2026-09-16, premium 3 100, "
    "twice 9",
    "permanent 2026-01-01, pays 2000 for 151.67, leave 2026-09-07 2026-09-16, "
    "car 2026-01-01 2026-12-31 100, twice 9",
    "permanent 2026-01-01, pays 6000 for 151.67, ill 2026-09-20 2026-09-25, "
    "car 2026-01-01 2026-12-31 100, twice 9",
    "permanent 2026-01-01, pays 2000 for 151.67, left 2026-08-31 resignation, "
    "leave 2026-07-06 2026-07-18, leave 2026-08-03 2026-08-15, bonus 3 3000",
    "permanent 2026-01-01, pays 2000 for 151.67, from 4 pays 2000 for 151.67 week 0 0 0 8 9 9 9, "
    "leave 2026-03-25 2026-03-31",
    "fixed 2026-01-01 2026-03-27, pays 2000 for 151.67, unpaid 2026-02-11 2026-02-11 told 3, "
    "accident 2026-02-28 2026-03-02",
    "permanent 2026-01-01, pays 2000 for 151.67, left 2026-12-31 resignation, "
    "ill 2026-11-06 2026-11-06 told 12, unpaid 2026-11-16 2026-12-08",
    "permanent 2026-01-01, pays 920 for 60.67 week 0 0 0 0 0 7 7, left 2026-06-04 resignation, "
    "leave 2026-05-16 2026-06-03",
    "permanent 2026-01-01, pays 2000 for 151.67, left 2026-05-29 resignation told 6, "
    "leave 2026-05-25 2026-05-29",
    "permanent 2026-01-01, pays 2000 for 151.67, left 2026-05-22 resignation told 6, "
    "bonus 8 1000",
    "permanent 2026-01-12, pays 2000 for 151.67, left 2026-05-22 resignation, bonus 8 100",
    "permanent 2026-01-12, pays 2000 for 151.67, left 2026-05-22 resignation told 6",
    "permanent 2026-01-01, pays 2000 for 151.67, keeps 12 of 30000, leave 2026-07-06 2026-07-25",
    "permanent 2026-01-01, pays 2000 for 151.67, left 2026-08-31 resignation, keeps 3 of 36000",
    "fixed hourly 2026-01-01 2026-12-04, pays 15.1 for 169, ill 2026-11-15 2026-11-20",
    "fixed hourly 2026-01-01 2026-09-08, pays 20.5 for 151.67, from 6 pays 31.3 for 151.67, "
    "accident 2026-05-15 2026-05-15 told 6",
    "fixed 2026-01-01 2026-06-14, pays 2000 for 151.67, leave 2026-03-30 2026-04-17, "
    "leave 2026-06-01 2026-06-01",
    "permanent 2026-01-01, pays 2000 for 121.33, from 9 pays 3000 for 151.67, "
    "unpaid 2026-08-31 2026-09-01",
    "permanent 2026-04-01, pays 7120 for 151.67, from 5 pays 3000 for 151.67 week 0 7 7 7 7 7 0, "
    "left 2026-06-30 resignation, leave 2026-04-28 2026-05-03",
    "permanent 2026-01-01, pays 2000 for 151.67, left 2027-01-02 resignation, "
    "ill 2026-12-10 2026-12-15 told 13",
    "permanent 2026-08-18, pays 2000 for 151.67, left 2026-09-23 resignation, "
    "accident 2026-08-18 2026-09-23 told 9",
    "permanent 2026-07-16, pays 2000 for 151.67, left 2026-08-12 resignation",
    "permanent 2026-05-01, pays 2000 for 151.67, left 2026-05-23 resignation told 6",
    "permanent hourly 2026-10-05, pays 18.7 for 151.67, left 2026-10-31 resignation told 11",
    "fixed hourly 2026-01-01 2027-01-31, pays 53.5 for 169",
    "permanent 2026-01-01, pays 6390 for 151.67, accident 2026-11-14 2026-11-16, twice 11",
    "permanent 2026-01-21, pays 2390 for 151.67, from 2 pays 5400 for 169, twice 2",
    "permanent 2026-01-01, pays 2500 for 169, from 6 pays 3500 for 169, "
    "ill 2026-05-19 2026-05-20 told 6",
    "fixed 2026-01-01 2027-02-02, pays 2000 for 151.67, unpaid 2026-03-30 2026-04-03",
    "permanent 2026-01-01, pays 2000 for 151.67, leave 2026-04-13 2026-04-17, "
    "car 2026-03-01 2026-05-31 100, twice 4",
    "permanent 2026-01-01, pays 2300 for 151.67 week 0 0 7 7 7 7 7, "
    "from 13 pays 2110 for 151.67, leave 2026-12-18 2026-12-18 told 13",
    "permanent 2026-05-01, pays 2000 for 151.67, left 2026-06-30 resignation, "
    "seasonal 2027-01-01 2027-02-09, pays 2000 for 151.67, leave 2026-06-08 2026-06-12",
    "permanent 2026-01-01, pays 2000 for 151.67, left 2026-09-30 dismissal told 10, "
    "fixed 2026-10-01 2026-10-23, pays 2000 for 151.67",
    "permanent 2026-01-01, pays 2000 for 151.67, left 2026-09-30 resignation told 10, "
    "permanent 2026-10-01, pays 2000 for 151.67, ill 2026-10-12 2026-10-12",
    "permanent 2026-01-01, pays 2000 for 151.67, left 2026-12-09 resignation told 13, "
    "permanent 2027-01-01, pays 2000 for 151.67, leave 2027-01-18 2027-01-18",
    "permanent 2026-01-01, pays 2930 for 151.67, left 2027-01-14 resignation told 14, "
    "permanent 2027-02-01, pays 1320 for 151.67, ill 2027-02-10 2027-02-10",
    "permanent 2026-01-01, pays 2000 for 151.67, left 2026-10-03 dismissal told 11, "
    "fixed 2026-11-01 2026-11-30, pays 2000 for 151.67, unpaid 2026-11-27 2026-11-30",
    "permanent 2026-02-01, pays 2000 for 151.67, left 2026-07-31 resignation told 8, "
    "leave 2026-07-13 2026-07-31, bonus 6 1540",
    "fixed 2026-04-05 2026-05-31, pays 4390 for 151.67, permanent 2026-08-01, "
    "pays 7570 for 151.67, unpaid 2026-04-29 2026-04-29, yearly 5 150",
    "fixed hourly 2026-01-21 2026-02-12, pays 24.1 for 169 week 0 8 8 8 8 7 0, "
    "leave 2026-01-27 2026-02-12, yearly 1 1870",
    "seasonal 2026-01-01 2026-08-14, pays 2000 for 151.67, seniority 1 290, seniority 8 100",
    "permanent 2026-01-01, pays 2000 for 151.67, left 2026-11-30 dismissal, "
    "fixed 2026-12-01 2026-12-26, pays 2000 for 151.67 week 0 7 7 7 7 7 0",
    "permanent 2026-01-01, pays 2000 for 151.67, left 2026-06-14 resignation, "
    "keeps 0.5 of 32000, leave 2026-01-19 2026-01-30, leave 2026-04-07 2026-04-18",
    "permanent 2026-05-16, pays 2000 for 151.67 week 0 0 7 7 7 7 7, from 6 pays 3000 for 151.67, "
    "unpaid 2026-05-20 2026-05-20 told 6",
    "permanent 2026-01-01, pays 2000 for 169, from 8 pays 3000 for 151.67, "
    "unpaid 2026-07-21 2026-07-21 told 8",
    "permanent 2026-01-01, pays 2000 for 151.67, from 4 pays 3000 for 169, "
    "unpaid 2026-03-23 2026-03-23 told 4",
    "permanent hourly 2026-01-01, pays 49.3 for 169, twice 7",
    "permanent 2026-01-01, pays 5210 for 151.67, hours 10 12 8, twice 10",
    "permanent 2026-01-08, pays 2000 for 151.67, left 2026-02-12 resignation",
    "permanent 2026-07-23, pays 2000 for 121.33 week 0 0 7 7 7 7 0, left 2026-08-31 resignation, "
    "unpaid 2026-08-19 2026-08-19 half, unpaid 2026-08-29 2026-08-29",
    "permanent 2026-02-02, pays 2000 for 151.67, left 2026-04-01 resignation, "
    "unpaid 2026-02-13 2026-02-24",
    "permanent 2026-01-01, pays 4210 for 151.67, from 7 pays 3000 for 91, "
    "accident 2026-06-22 2026-06-23 told 7",
    "permanent 2026-01-17, pays 2000 for 151.67, ill 2026-04-14 2026-04-25, "
    "leave 2027-02-08 2027-02-08",
    "permanent 2026-10-01, pays 2000 for 121.33 week 0 0 7 7 7 7 0, left 2026-11-24 resignation, "
    "ill 2026-10-28 2026-11-22",
    "permanent hourly 2026-01-01, pays 19.3 for 151.67, ill 2026-01-19 2026-01-30 told 2, "
    "leave 2026-04-13 2026-04-24",
    "permanent 2026-01-01, pays 2000 for 151.67, unpaid 2026-05-07 2026-05-18 told 6, "
    "leave 2026-06-29 2026-06-29",
    "permanent 2026-01-01, pays 2000 for 151.67, left 2026-12-31 resignation, "
    "unpaid 2026-05-20 2026-06-12 told 7",
    "fixed 2026-01-01 2026-03-07, pays 2930 for 121.33 week 0 0 7 7 7 7 0, "
    "ill 2026-03-03 2026-03-07, hours 3 6",
    // The week of the change has the days off of both plannings.
    "permanent 2026-01-01, pays 2000 for 104 week 0 0 0 0 8 8 8, "
    "from 10 pays 3000 for 104 week 8 8 8 0 0 0 0, ill 2026-10-05 2026-10-05",
    "permanent 2026-01-01, pays 2000 for 104 week 0 0 0 0 8 8 8, "
    "from 10 pays 3000 for 104 week 8 8 8 0 0 0 0, left 2026-11-11 resignation",
    "permanent 2026-01-01, pays 2000 for 151.67, unpaid 2026-06-01 2026-06-05 told 8, "
    "left 2026-06-30 resignation told 8",
    // A school's week, paid for 25 hours all year.
    "permanent 2026-01-01, pays 1420 for 108.33 week 7.5 7.5 0 7.5 7.5 0 0, "
    "free 2026-02-16 2026-03-01, free 2026-04-13 2026-04-26, free 2026-07-06 2026-08-30, "
    "leave 2026-02-09 2026-02-13, unpaid 2026-07-02 2026-07-02, ill 2026-04-01 2026-04-30, "
    "ill 2026-11-09 2026-11-13, unpaid 2026-08-31 2026-08-31 told 9",
    // It learns late that he had left before the summer, after some days of absence.
    "permanent 2026-01-01, pays 1420 for 108.33 week 7.5 7.5 0 7.5 7.5 0 0, "
    "free 2026-02-16 2026-03-01, free 2026-04-13 2026-04-26, free 2026-07-06 2026-08-30, "
    "unpaid 2026-06-04 2026-06-05, unpaid 2026-06-22 2026-06-23, left 2026-06-12 resignation told "
    "8",
    // All that July has of work is leave, and so is the only day of August.
    "permanent 2026-01-01, pays 1420 for 108.33 week 7.5 7.5 0 7.5 7.5 0 0, keeps 30 of 20000, "
    "free 2026-02-16 2026-03-01, free 2026-04-13 2026-04-26, free 2026-07-06 2026-08-30, "
    "leave 2026-07-01 2026-07-04, leave 2026-08-31 2026-09-01",
    // The days off before his first day of leave are made up by those before his return.
    "permanent 2026-01-01, pays 700 for 50 week 0 0 0 7.5 7.5 0 0, keeps 30 of 12000, "
    "free 2026-07-20 2026-08-30, leave 2026-07-13 2026-07-18",
    // A month of few hours, in two payslips.
    "permanent 2026-01-01, pays 875 for 70 week 4 4 4 4 4 0 0, free 2026-02-09 2026-02-22, "
    "ill 2026-02-02 2026-02-06, twice 2",
    // Nothing is planned in August.
    "permanent 2026-01-01, pays 875 for 70 week 4 4 4 4 4 0 0, free 2026-07-06 2026-09-06, "
    "ill 2026-07-06 2026-08-16, ill 2026-08-17 2026-09-30",
    "permanent 2026-01-01, pays 875 for 70 week 4 4 4 4 4 0 0, free 2026-07-06 2026-09-06, "
    "ill 2026-07-06 2026-09-30 told 11",
    // Of three times four weeks, an unpaid day takes its own part.
    "seasonal hourly 2026-01-05 2026-03-29, pays 13 for 151.67, unpaid 2026-02-17 2026-02-17",
    // A student and a cashier work other hours than their contracts have.
    "fixed hourly 2026-01-10 2026-06-30, pays 12.3 for 86.67, hours 1 -38, hours 2 -46, "
    "hours 3 -57, hours 4 -67, hours 5 -62, hours 6 -63",
    "permanent hourly 2026-01-01, pays 13 for 104, hours 1 30, hours 2 30, hours 3 30, hours 4 30, "
    "leave 2026-05-04 2026-05-09",
    "permanent hourly 2026-01-01, pays 13 for 104, hours 1 30, hours 2 30, hours 3 30, hours 4 30, "
    "ill 2026-05-04 2026-05-29, leave 2026-06-08 2026-06-13",
    // April has the hours of the contract, but only with those that he worked more.
    "permanent hourly 2026-01-20, pays 18.1 for 104 week 6 6 0 6 6 0 0, "
    "left 2026-09-20 resignation, hours 2 29, hours 3 4, hours 4 2, hours 6 4, hours 7 4",
    // In May he works as many as his contract has, and fewer than were planned.
    "permanent hourly 2026-01-01, pays 17.5 for 104 week 0 0 0 0 8 8 8, "
    "left 2026-08-31 resignation, hours 5 -16, hours 7 -51",
    // An absence takes weeks of the hours that he had then.
    "seasonal 2026-01-01 2026-11-25, pays 2000 for 104, from 5 pays 3000 for 151.67, "
    "unpaid 2026-01-26 2026-02-06",
    "seasonal 2026-01-01 2026-11-25, pays 2000 for 104, from 5 pays 3000 for 151.67, "
    "ill 2026-01-26 2026-04-10",
    // The end of a former contract is paid in a month with overtime.
    "permanent 2026-09-23, pays 3020 for 151.67, left 2026-11-25 resignation told 12, "
    "permanent 2026-12-01, pays 2000 for 169, yearly 10 1140, yearly 11 320",
    // One day has earned a part of a day of leave.
    "seasonal 2026-01-01 2026-10-25, pays 2000 for 151.67, permanent 2026-12-31, "
    "pays 2000 for 151.67, leave 2027-01-18 2027-01-19",
    // What is taken back of the days after his departure is typed in hundredths of a day.
    "permanent 2026-01-25, pays 2000 for 151.67, left 2026-03-24 resignation told 4",
    "permanent 2026-09-21, pays 2000 for 151.67, left 2026-11-20 resignation told 12",
    "permanent 2026-09-21, pays 2000 for 151.67, left 2026-11-20 resignation told 12, "
    "unpaid 2026-11-25 2026-11-25",
    // Twenty weeks: only the first day of his absence is in his contract.
    "permanent 2026-07-01, pays 2000 for 151.67, left 2026-11-18 resignation told 13, "
    "unpaid 2026-11-18 2026-11-26",
    // He has earned 6.006 days.
    "permanent 2026-09-01, pays 3370 for 169 week 0 8 8 8 8 7 0, left 2026-11-30 resignation, "
    "ill 2026-09-19 2026-09-21, unpaid 2026-10-14 2026-10-15, unpaid 2026-11-17 2026-11-30, "
    "hours 9 11.5, hours 10 14",
    // A leave begins by one week, and ends by another that starts on a public holiday.
    "permanent 2026-01-01, pays 3210 for 151.67 week 0 0 7 7 7 7 7, from 13 pays 3000 for 151.67, "
    "leave 2026-12-23 2027-01-03",
    "permanent 2026-01-01, pays 2000 for 60.67 week 0 0 0 0 0 7 7, left 2026-12-17 resignation "
    "told 13, keeps 6.5 of 49000, leave 2026-08-08 2026-08-08, leave 2026-12-12 2026-12-13",
    // Days that are given back have the price that was paid for them.
    "permanent 2026-01-01, pays 850 for 60.67 week 0 0 0 0 0 7 7, left 2026-05-10 resignation "
    "told 6, keeps 13 of 21000, leave 2026-03-21 2026-04-01, leave 2026-05-09 2026-05-10",
    "permanent 2026-01-01, pays 2000 for 151.67, left 2026-05-12 resignation told 6, "
    "keeps 20 of 36000, leave 2026-05-04 2026-05-29",
    "permanent 2026-01-01, pays 2000 for 151.67, left 2026-05-22 resignation told 7, "
    "leave 2026-05-25 2026-06-05",
    "permanent 2026-02-01, pays 2000 for 151.67, left 2026-12-31 resignation told 13, "
    "leave 2026-12-21 2026-12-31, premium 3 100",
    "permanent hourly 2026-01-01, pays 12.1 for 151.67, left 2026-04-30 resignation told 5, "
    "leave 2026-04-20 2026-04-30",
    "permanent 2026-01-01, pays 2000 for 151.67, left 2026-11-05 resignation told 12, "
    "leave 2026-11-03 2026-11-08, premium 6 100",
    "permanent hourly 2026-01-01, pays 27.3 for 151.67, left 2026-06-25 resignation told 7, "
    "leave 2026-06-20 2026-06-26",
    "permanent 2026-01-01, pays 2000 for 151.67, left 2026-07-06 resignation told 8, "
    "leave 2026-07-02 2026-07-07, car 2026-01-01 2026-07-06 100",
    "permanent 2026-01-01, pays 2000 for 151.67, from 4 pays 3000 for 151.67, "
    "left 2026-04-04 resignation told 5, leave 2026-03-30 2026-04-11",
    "permanent 2026-04-01, pays 2000 for 151.67 week 0 0 7 7 7 7 7, "
    "left 2026-11-02 resignation told 12, leave 2026-10-20 2026-10-31, bonus 10 2060",
    "permanent 2026-01-01, pays 2000 for 151.67, left 2026-05-08 resignation told 6, "
    "leave 2026-04-04 2026-04-12, leave 2026-04-29 2026-05-09, bonus 4 1270",
    // The bonus of a former contract is no part of a day of the new one.
    "permanent 2026-01-01, pays 2000 for 151.67, left 2026-07-31 resignation, "
    "fixed 2026-08-01 2026-08-28, pays 2000 for 151.67, seniority 2 100",
    // Nor is it paid again after the month in which he came back.
    "fixed 2026-01-01 2026-08-10, pays 2000 for 151.67, fixed 2026-08-20 2026-10-31, "
    "pays 2000 for 151.67, premium 6 100",
    // Another car, and another bonus, than the year of that leave had.
    "permanent 2026-01-01, pays 2000 for 151.67, keeps 12 of 36000, car 2026-01-01 2026-01-31 100, "
    "car 2026-02-01 2026-12-31 400, leave 2026-03-02 2026-03-07",
    "permanent 2026-01-01, pays 2000 for 151.67, keeps 12 of 36000, premium 1 100, premium 3 400, "
    "leave 2026-04-20 2026-04-25",
    // A public holiday within his leave is paid, and isn't one that he didn't work.
    "permanent hourly 2026-01-01, pays 20.5 for 151.67, from 10 pays 33.7 for 151.67, "
    "left 2027-01-31 resignation, leave 2026-04-27 2026-05-01, hours 11 -112",
    "permanent hourly 2026-01-01, pays 48.1 for 151.67, from 4 pays 12.7 for 121.33, twice 6",
    // A leave on the first Sunday of a contract that began in that week.
    "permanent 2026-01-01, pays 2000 for 151.67, left 2026-02-28 resignation, "
    "seasonal 2026-04-01 2026-05-28, pays 2000 for 151.67 week 0 0 7 7 7 7 7, "
    "leave 2026-04-05 2026-04-05",
    // The holidays of his second year aren't planned yet.
    "permanent 2026-01-01, pays 860 for 52 week 6 0 0 6 0 0 0, free 2026-07-06 2026-08-30, "
    "ill 2027-01-11 2027-01-22",
    // He didn't work on the Sunday of that week any more when his leave was told.
    "fixed 2026-01-01 2026-09-02, pays 2000 for 60.67 week 0 0 0 0 0 7 7, "
    "from 4 pays 3000 for 151.67, leave 2026-03-14 2026-04-01 told 4",
    // Extra hours raise the ceiling of the month, and not that of one of its payslips.
    "permanent hourly 2026-01-01, pays 38.5 for 121.33, hours 9 27, twice 9",
    // He was said to be ill after he had left.
    "permanent 2026-01-01, pays 2000 for 151.67, left 2026-05-10 resignation told 6, "
    "ill 2026-05-18 2026-05-18",
    "permanent 2026-01-01, pays 2000 for 151.67, left 2026-08-22 resignation told 10, "
    "ill 2026-08-18 2026-09-09, bonus 7 3000",
    "permanent hourly 2026-01-01, pays 20 for 151.67, left 2026-05-22 resignation told 6, "
    "accident 2026-05-26 2026-05-29, bonus 2 3000",
    // What he sold before he had worked a day is no part of his salary.
    "permanent 2026-10-30, pays 2000 for 151.67, leave 2026-10-30 2026-11-03, commission 10 100",
    // The last month tells too what leave would have brought a salesman, and a raise since doesn't.
    "permanent 2026-01-20, pays 2600 for 151.67, left 2026-02-28 resignation told 3, "
    "commission 2 520",
    "permanent 2026-01-01, pays 2000 for 151.67, from 7 pays 3000 for 151.67, "
    "left 2026-11-30 resignation told 12, commission 9 100",
    // A leave on the last Sunday of a season doesn't go on until he is back for another.
    "seasonal 2026-01-01 2026-01-25, pays 2000 for 151.67 week 0 0 7 7 7 7 7, "
    "seasonal 2026-02-07 2026-02-28, pays 2000 for 151.67 week 0 0 7 7 7 7 7, "
    "leave 2026-01-25 2026-01-25 told 2",
    // He leaves on a public holiday, with which his leave ended: its Saturday isn't any.
    "permanent hourly 2026-01-01, pays 20 for 151.67, left 2026-05-01 resignation, "
    "leave 2026-04-27 2026-05-01",
    // The hours of his last days are as many as those that a late absence takes back.
    "fixed hourly 2026-01-01 2026-08-08, pays 16.9 for 151.67, leave 2026-07-20 2026-07-24 told 8",
    // Whole months from date to date, in parts that are more.
    "seasonal 2026-07-16 2026-11-15, pays 2000 for 151.67, unpaid 2026-09-14 2026-09-15",
    // An illness of the month that sold most is known when his leave is paid.
    "permanent 2026-01-01, pays 2600 for 151.67, keeps 20 of 24000, commission 3 460, "
    "ill 2026-03-09 2026-03-22 told 4, leave 2026-04-20 2026-04-26",
    // Commissions come once he has left: the tenth of his days was the better price, by little.
    "permanent 2026-01-01, pays 2600 for 151.67, keeps 8 of 31200, left 2026-03-31 resignation, "
    "commission 4 300",
    // He gives back days that he took before he had earned two.
    "fixed 2026-07-14 2026-09-30, pays 5940 for 151.67 week 0 0 7 7 7 7 7, "
    "leave 2026-08-26 2026-09-13, hours 7 10",
};

std::vector<Life> drawn(int seed, std::size_t count)
{
    std::vector<Life> lives;
    for (auto rank = std::uint64_t(seed) << 32; lives.size() < count; ++rank)
        lives.push_back(drawLife(rank));
    return lives;
}

std::vector<Life> asked()
{
    if (const QString life = qEnvironmentVariable("RAVO_LIFE"); !life.isEmpty())
        return {lifeOf(life)};
    const int count = qEnvironmentVariableIntValue("RAVO_LIVES");
    if (qEnvironmentVariableIsSet("RAVO_SEED"))
        return drawn(qEnvironmentVariableIntValue("RAVO_SEED"), count == 0 ? 700 : count);
    std::vector<Life> lives = drawn(2026, count == 0 ? 400 : count);
    std::ranges::transform(kept, std::back_inserter(lives), lifeOf);
    return lives;
}

// Each month and each part of its pay, where anything is paid or due.
void show(const Life& life)
{
    const PaidLife paid = pay({life}).front();
    const std::vector<Due> due = law::due(life);
    for (std::size_t month = 0; month < due.size(); ++month) {
        std::cout << "month " << month + 1;
        const auto say = [&](std::span<const Part> parts) {
            for (const auto& [name, amount] : parts) {
                const double his = paid.payslips[month].*amount;
                if (his != 0 || due[month].*amount != 0)
                    std::cout << ", " << name << ' ' << his << " for " << due[month].*amount;
            }
        };
        say(ofGross);
        say(contributions);
        std::cout << '\n';
    }
    std::cout << paid.remarks.join('\n').toStdString() << '\n';
}

TEST(DrawnLives, ArePaidAsTheLawSays)
{
    const std::vector<Life> lives = asked();
    if (lives.size() == 1)
        show(lives.front());
    std::vector<Difference> found = differences(lives);
    std::cout << found.size() << " of " << lives.size() << " lives differ\n";
    constexpr std::size_t mostToShorten = 50;
    found.resize(std::min(found.size(), mostToShorten));
    for (const Difference& difference : shortest(found))
        ADD_FAILURE() << difference.text.toStdString();
}

// Posts of 11 h 40, 7 h 20 and 7 h 50: two decimals don't hold their minutes. Their planning is
// generated or not.
std::vector<Life> onOddPosts(std::size_t count)
{
    constexpr double day = 11 + 40 / 60.0, morning = 7 + 20 / 60.0, evening = 7 + 50 / 60.0;
    const Terms posts[] = {{.hours = 151.67, .week = Week{day, 0, 0, day, 0, day, 0}},
                           {.hours = 95.33, .week = Week{0, morning, morning, 0, morning}},
                           {.hours = 135.78, .week = Week{evening, evening, 0, evening, evening}}};
    std::vector<Life> lives;
    for (std::uint64_t seed = 0; lives.size() < count; ++seed) {
        Life life = drawLife(seed);
        const bool isSimple =
            life.moreHours.empty() && !life.formerLeave &&
            std::ranges::all_of(life.contracts, [](const Contract& contract) {
                return contract.terms.size() == 1 && !contract.byTheHour && contract.free.empty();
            });
        if (!isSimple)
            continue;
        const Terms& post = posts[seed % std::size(posts)];
        for (Contract& contract : life.contracts) {
            contract.terms.front().hours = post.hours;
            contract.terms.front().week = post.week;
            contract.terms.front().drives = false;
        }
        for (const bool planned : {false, true}) {
            life.planned = planned;
            if (life.contracts.front().hiredTold == 0 || !planned)
                lives.push_back(life);
        }
    }
    return lives;
}

TEST(DrawnLives, ArePaidToTheMinute)
{
    constexpr std::size_t count = 60;
    for (const Difference& difference : shortest(differences(onOddPosts(count))))
        ADD_FAILURE() << difference.text.toStdString();
}

// Absences of his last month are learnt after his last payslip. What they change of the commissions
// that a day of leave would have brought is some cents.
std::vector<Life> learntTooLate(std::size_t count)
{
    std::vector<Life> lives;
    for (std::uint64_t seed = 0; lives.size() < count; ++seed) {
        Life life = drawLife(seed);
        const Contract& contract = life.contracts.back();
        if (!endOf(contract) || contract.leavingTold != 0 ||
            std::ranges::count(life.payments, Extra::Commission, &Payment::kind) != 0)
            continue;
        const Month last = monthOf(*endOf(contract));
        const auto isOfLastMonth = [=](const Absence& absence) {
            return monthOf(absence.days.first) == last;
        };
        const auto late = std::ranges::find_if(life.absences, isOfLastMonth);
        if (late == life.absences.end() || last >= test::ToldLives::lastMonth)
            continue;
        late->told = last + 1;
        lives.push_back(life);
    }
    return lives;
}

TEST(DrawnLives, AreSettledAfterTheirLastPayslip)
{
    const int count = qEnvironmentVariableIntValue("RAVO_LIVES");
    for (const Difference& difference :
         shortest(differences(learntTooLate(count == 0 ? 40 : count))))
        ADD_FAILURE() << difference.text.toStdString();
}

void comparePay(Life (*draw)(std::uint64_t seed))
{
    constexpr int usual = 30;
    const int count = qEnvironmentVariableIntValue("RAVO_LIVES");
    const auto seed = std::uint64_t(qEnvironmentVariableIntValue("RAVO_SEED")) << 32;
    std::vector<Life> lives;
    for (int rank = 0; rank < (count != 0 ? count : usual); ++rank)
        lives.push_back(draw(seed + rank));
    std::vector<Difference> found = differences(lives);
    std::cout << found.size() << " of " << lives.size() << " lives differ\n";
    found.resize(std::min<std::size_t>(found.size(), 50));
    for (const Difference& difference : shortest(found))
        ADD_FAILURE() << difference.text.toStdString();
}

TEST(DrawnLives, OfShortContractsArePaidAsTheLawSays)
{
    comparePay(drawShortContracts);
}

TEST(DrawnLives, OfSchoolYearsArePaidAsTheLawSays)
{
    comparePay(drawSchoolYear);
}

TEST(DrawnLives, CanBeReadAgain)
{
    for (int seed = 0; seed < 100; ++seed) {
        const QString text = textOf(drawLife(seed));
        EXPECT_EQ(textOf(lifeOf(text)), text);
    }
    EXPECT_THROW(lifeOf("permanent 2026-01-01, pays 2000 for 151.67, sings"),
                 std::invalid_argument);
}

} // namespace
} // namespace ravo::law
