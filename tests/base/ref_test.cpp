#include "base/ref.h"

#include <gtest/gtest.h>

TEST(Ref, ThrowsOnlyWhereAMissingTargetIsUsed) {
  int row = 5;
  EXPECT_EQ(*Ref<int>(&row), 5);
  Ref<int> missing;
  EXPECT_FALSE(missing);
  EXPECT_THROW(*missing, MissingReference);
}
