#include "base/ref.h"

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

TEST(Ref, SaysWhatWasMissing) {
  try {
    Ref<const Row>()->id;
    FAIL();
  } catch (const MissingReference& error) {
    EXPECT_STREQ(error.what(), "a missing Row was used");
  }
}
