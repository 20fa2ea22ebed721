// Servants hand back what they have worked out and counted, and none is waited for in vain or left behind.

#include "servants/servants.h"

#include <gmock/gmock.h>
#include <signal.h>
#include <unistd.h>

#include "observed.h"
#include "registry/assertions.h"
#include "support/arithmetic.h"
#include "support/failure.h"
#include "support/log.h"
#include "support/messages.h"

using testing::HasSubstr;
using testing::Not;

namespace {

/// Runs something and gives the code of its failure; what the user was told is kept.
class ServantsTest : public testing::Test {
 protected:
  std::string failureWhile(const std::function<void()>& work) {
    std::string code;
    told = shownBy([&] { code = failureOf(work); });
    return code;
  }
  std::string told;
  int inaccurate = 0;
};

Servants::Outcome waitForEver() {
  for (;;) pause();
}

TEST_F(ServantsTest, HandBackTheirResults) {
  noteWarning("W-Early");
  kgbas1::naswn = 1;
  inaccurate = 1;
  Servants servants(inaccurate);
  Servants::Outcome second, third;
  const auto work = [this](int number) {
    say("At work on {}.", number);
    kgbas1::naswn += number;
    inaccurate += 10 * number;
    if (number == 3) noteWarning("W-Late");
    FinishedCalculation finished{{{1, 2}, {}, {static_cast<float>(number)}}, {}, number == 2};
    finished.data.values.push_back({});
    finished.data.values.push_back(std::vector<float>(1000000, 0.5F));
    return finished;
  };
  EXPECT_EQ(failureWhile([&] {
              for (const int number : {2, 3}) servants.start(number, [&, number] { return work(number); });
              third = servants.collect(3);
              second = servants.collect(2);
            }),
            "");
  ASSERT_TRUE(second && third);
  EXPECT_TRUE(second->inRange);
  EXPECT_FALSE(third->inRange);
  EXPECT_EQ(second->results, (SolutionParts{{1, 2}, {}, {2}}));
  EXPECT_EQ(third->results, (SolutionParts{{1, 2}, {}, {3}}));
  ASSERT_EQ(third->data.values.size(), 2);
  EXPECT_TRUE(third->data.values(1).empty());
  EXPECT_EQ(third->data.values(2), std::vector<float>(1000000, 0.5F));
  EXPECT_EQ(kgbas1::naswn, 1 + 2 + 3);
  EXPECT_EQ(inaccurate, 1 + 20 + 30);
  EXPECT_EQ(ovbas1::warnings, 2);
  EXPECT_EQ(ovbas1::lastWarning, "W-Late");
  EXPECT_THAT(told, Not(HasSubstr("At work")));  // this is for the LOG file
}

/// The LOG file of a run shows the first 20, whoever met them.
TEST_F(ServantsTest, CountArithmeticProblemsTogether) {
  const std::filesystem::path log = "problems.log";
  ovbas1::arithmeticproblemfatal = false;
  Servants servants(inaccurate);
  EXPECT_EQ(failureWhile([&] {
              chooseLogName(log);
              ovtlog();
              ovplog();
              for (const int number : {2, 3}) {
                servants.start(number, [] {
                  for (int i = 0; i < 15; ++i) {
                    std::feraiseexcept(FE_OVERFLOW);
                    ovaprw();
                  }
                  return FinishedCalculation{};
                });
              }
              for (const int number : {2, 3}) servants.collect(number);
            }),
            "");
  EXPECT_EQ(ovbas1::numberarithmeticproblemsfound, 30);
  EXPECT_EQ(countOf("%%WARNING. Have enc", contentOf(log)), 20);
  std::filesystem::remove(log);
}

TEST_F(ServantsTest, StopWhenOneCantFinish) {
  const std::filesystem::path log = "servants.log";
  Servants servants(inaccurate);
  EXPECT_EQ(failureWhile([&] {
              servants.start(2, waitForEver);
              servants.start(3, [this] {
                say("The system is singular.");
                ++inaccurate;
                return Servants::Outcome();
              });
              chooseLogName(log);
              ovtlog();
              ovplog();
              while (servants.check()) {
              }
              servants.stop();
            }),
            "");
  EXPECT_THAT(told, HasSubstr("telling servant doing multi-step calculation 2 to stop"));
  EXPECT_THAT(told, HasSubstr("The system is singular."));
  EXPECT_EQ(inaccurate, 1);
  EXPECT_THAT(contentOf(log), HasSubstr("[Servant running KMSTSL=2 has been told to stop by the master"));
  std::filesystem::remove(log);
}

TEST_F(ServantsTest, EndTheRunWhenTheyFail) {
  struct Case {
    std::function<void()> mishap;
    const char *code, *told;
    bool isFaultOfProgram;
  };
  for (const Case& c :
       {Case{[] {
               say("The price is zero.");
               fail("E-Division by zero");
             },
             "E-Stopping because a servant has stopped with fatal error", "(E-Division by zero)", false},
        {[] { failInternally("E-Lost count"); }, "E-Stopping because a servant has stopped with fatal error",
         "internal program error", true},
        {[] { raise(SIGKILL); }, "E-Servant job has terminated abnormally", "(The reason is: Killed.)",
         false}}) {
    for (const bool whileMasterWorks : {true, false}) {
      ovbas1::ovinternalerroroccurred = false;
      Servants servants(inaccurate);
      EXPECT_EQ(failureWhile([&] {
                  servants.start(2, waitForEver);
                  servants.start(3, [&c] {
                    c.mishap();
                    return FinishedCalculation{};
                  });
                  while (whileMasterWorks) servants.check();
                  servants.collect(3);
                }),
                c.code);
      EXPECT_THAT(told, HasSubstr(c.told));
      EXPECT_THAT(told, HasSubstr("telling servant doing multi-step calculation 2 to stop"));
      EXPECT_EQ(ovbas1::ovinternalerroroccurred, c.isFaultOfProgram);
    }
  }
}

TEST_F(ServantsTest, EndWithTheirMaster) {
  for (const int signal : {0, SIGKILL}) {
    int ends[2];
    ASSERT_EQ(pipe(ends), 0);
    ChildProcess master([&] {
      Servants servants(inaccurate);
      servants.start(2, waitForEver);
      close(ends[0]);
      [[maybe_unused]] const auto written = ::write(ends[1], "!", 1);
      if (signal == 0) return 0;  // the servants are dropped, as by a failure
      raise(signal);
      return 0;
    });
    close(ends[1]);
    alarm(60);
    char byte = 0;
    EXPECT_EQ(read(ends[0], &byte, 1), 1);
    EXPECT_EQ(read(ends[0], &byte, 1), 0);  // the end comes when no process holds the other end any more
    alarm(0);
    close(ends[0]);
  }
}

}  // namespace
