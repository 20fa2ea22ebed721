#pragma once
// What goods and occupations are like, in every country that is made up.

#include <array>

enum Class {
  Farm,
  Mining,
  Food,
  Light,
  Heavy,
  Energy,
  Building,
  Trade,
  Transport,
  Business,
  Public,
  Classes
};

/// What the goods of a class have in common. Shares are parts of one.
struct ClassFacts {
  const char* four;                          ///< sector in the division into four
  const char* three;                         ///< and into three
  double household, government, investment;  ///< weights in the budgets
  double exported, imported;                 ///< of output; of what is used at home
  double tariff, tax;                        ///< rates
  double labour, land;                       ///< of factor income; capital gets the rest
  double women;                              ///< of the wage bill
  double skill;                              ///< 0 plain work, 1 the most learned
  double luxury;                             ///< spending elasticity
  double margin;                             ///< trade and transport on the way to the buyer
};

inline constexpr std::array<ClassFacts, Classes> facts{{
    // four       three       house  gov  inv  exp   imp   tariff tax   lab   land  women skill lux  margin
    {"farming", "farming", 12, 0.2, 0.1, .12, .05, .10, .01, .50, .28, .45, .10, 0.6, .10},
    {"mining", "industry", .5, 0.1, 0.1, .42, .14, .03, .02, .30, .18, .08, .30, 0.9, .06},
    {"making", "industry", 25, 0.8, 0.1, .12, .08, .20, .06, .45, .00, .42, .25, 0.7, .12},
    {"making", "industry", 14, 1.0, 2.0, .30, .22, .25, .08, .58, .00, .62, .25, 1.0, .14},
    {"making", "industry", 8, 4.0, 33, .16, .46, .12, .08, .50, .00, .22, .50, 1.4, .10},
    {"making", "industry", 6, 1.0, 0.1, .06, .10, .05, .10, .28, .00, .15, .55, 1.0, .04},
    {"services", "services", 1, 3.0, 52, .01, .01, .00, .03, .62, .00, .08, .25, 1.2, .00},
    {"services", "services", 4, 0.5, 3.0, .02, .01, .00, .02, .48, .00, .48, .35, 1.1, .00},
    {"services", "services", 8, 2.0, 1.0, .14, .10, .00, .03, .48, .00, .12, .35, 1.2, .00},
    {"services", "services", 18, 12, 8.0, .05, .07, .00, .04, .48, .00, .48, .70, 1.4, .00},
    {"services", "services", 4, 75, 0.1, .01, .01, .00, .00, .88, .00, .55, .80, 1.2, .00},
}};

/// Inputs that a class buys (columns) from each class (rows), in percent of its output.
inline constexpr double inputs[Classes][Classes] = {
    // Farm Min Food Light Heavy Energy Build Trade Transp Business Public
    {8, 0, 36, 6, 0.2, 0, 1, 0.2, 0, 1, 1},
    {0.2, 4, 0.2, 1, 9, 22, 6, 0, 0, 0, 0.2},
    {4, 0.2, 8, 1, 0.2, 0, 0.2, 1, 1, 3, 2},
    {1, 1, 2, 20, 2, 1, 3, 3, 2, 2, 3},
    {7, 9, 4, 9, 24, 7, 22, 3, 11, 3, 5},
    {2, 7, 2, 4, 6, 6, 2, 3, 13, 2, 3},
    {0.5, 2, 0.2, 0.2, 0.2, 2, 2, 1, 1, 3, 3},
    {1, 1, 1, 2, 2, 1, 2, 2, 2, 1, 1},
    {1, 3, 1, 1, 2, 2, 3, 7, 8, 3, 2},
    {2, 4, 3, 4, 4, 4, 5, 11, 7, 13, 8},
    {0.1, 0.1, 0.1, 0.1, 0.1, 0.1, 0.1, 0.1, 0.1, 0.5, 1},
};

struct Good {
  const char* name;
  Class kind;
};

/// A country of n goods has the first n. When they run out they begin again, with numbers behind their names.
inline constexpr Good goodsKnown[] = {
    {"crops", Farm},         {"minerals", Mining},     {"food", Food},         {"machines", Heavy},
    {"trade", Trade},        {"transport", Transport}, {"building", Building}, {"publicserv", Public},
    {"clothing", Light},     {"power", Energy},        {"business", Business}, {"livestock", Farm},
    {"chemicals", Heavy},    {"finance", Business},    {"timber", Farm},       {"metals", Heavy},
    {"drinks", Food},        {"education", Public},    {"fish", Farm},         {"vehicles", Heavy},
    {"oil", Mining},         {"furniture", Light},     {"health", Public},     {"telecom", Business},
    {"rice", Farm},          {"fuels", Energy},        {"paper", Light},       {"hotels", Business},
    {"fruit", Farm},         {"cement", Heavy},        {"textiles", Light},    {"shipping", Transport},
    {"cotton", Farm},        {"coal", Mining},         {"meat", Food},         {"electronics", Heavy},
    {"housing", Business},   {"water", Energy},        {"sugar", Food},        {"defence", Public},
    {"coffee", Farm},        {"stone", Mining},        {"leather", Light},     {"medicines", Heavy},
    {"aviation", Transport}, {"insurance", Business},  {"dairy", Food},        {"roads", Building},
    {"vegetables", Farm},    {"ores", Mining},         {"printing", Light},    {"plastics", Heavy},
    {"post", Transport},     {"repair", Business},     {"bakery", Food},       {"glass", Heavy},
    {"maize", Farm},         {"toys", Light},          {"steel", Heavy},       {"gas", Energy},
};

struct Occupation {
  const char* name;
  double skill;
};
inline constexpr Occupation occupationsKnown[] = {
    {"labourers", .05}, {"craftspeople", .35}, {"clerks", .6}, {"professions", .95}, {"farmhands", .1},
    {"drivers", .3},    {"sellers", .4},       {"nurses", .7}, {"managers", .9},     {"technicians", .75},
};
