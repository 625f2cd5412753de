/*
 * Checks that an empty Ref may exist and be tested, but throws MissingReference when it is used,
 * with the target's type and the source line named.
 */
#include "base/ref.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

TEST(Ref, ThrowsOnlyWhereAMissingTargetIsUsed) {
  int row = 5;
  EXPECT_EQ(*Ref<int>(&row), 5);
  Ref<int> missing;
  EXPECT_FALSE(missing);
  EXPECT_THROW(*missing, MissingReference);
}

struct Row {
  int id;
};

TEST(Ref, SaysWhatWasMissingAndWhere) {
  try {
    (void)Ref<const Row>()->id;
    FAIL();
  } catch (const MissingReference& error) {
    EXPECT_THAT(error.what(), testing::MatchesRegex("a missing Row was used in tests/base/ref_test.cpp:[0-9]+"));
  }
}
