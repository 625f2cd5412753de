#include "ui/framework/lists.h"

#include <gmock/gmock.h>

#include "test_app.h"

namespace {
using testing::ElementsAre;
using testing::Lt;

struct Cell final : Component, Widgets {
  Text text{*this, "text"};
  void OnCreate() override { BindWidgets(GetObject()); }
};
REGISTER_COMPONENT(Cell);

struct Page final : Component, Widgets {
  GridList<Cell> bag{*this, "bag", {100, 80}, 10};
  MeasuredList<Cell> chat{*this, "chat"};
  void OnCreate() override { BindWidgets(GetObject()); }
};

class ListsTest : public testing::Test {
 protected:
  ListsTest() {
    page.bag.GetObject().SetSize({460, 170});
    page.chat.GetObject().SetSize({400, 200});
  }

  Page& MakePage() {
    Object& object = app.scenes.New("page");
    object.SetSize({1600, 900});
    return object.Add<Page>();
  }
  std::vector<std::string> Texts(ListWidget& list) {
    app.Steps(1);
    std::vector<std::string> texts;
    for (Object* row : list.VisibleRows()) {
      for (Cell* cell : row->GetInChildren<Cell>()) texts.push_back(cell->text->text);
    }
    return texts;
  }

  TestApp app;
  Page& page = MakePage();
};

TEST_F(ListsTest, AGridHasAsManyCellsInARowAsFitAndFewerInTheLast) {
  const auto fill = [](Cell& cell, int i) { cell.text.Set(std::to_string(i)); };
  page.bag.Show(10, fill);
  EXPECT_EQ(page.bag.Columns(), 4);
  EXPECT_EQ(page.bag->RowCount(), 3);
  page.bag->JumpTo(2);
  EXPECT_THAT(Texts(*page.bag), ElementsAre("4", "5", "6", "7", "8", "9"));
  page.bag.Renew(9, fill);
  EXPECT_THAT(Texts(*page.bag), ElementsAre("4", "5", "6", "7", "8")) << "the list stays where it was";
}

TEST_F(ListsTest, RowsAreAsHighAsTheirTexts) {
  std::vector<std::string> lines(8, "short");
  lines[1] = "one\ntwo\nthree\nfour";
  const auto fill = [&](Cell& cell, int i) { cell.text.Set(lines[std::size_t(i)]); };
  page.chat.Show(8, fill);
  app.Steps(1);
  const auto height = [&](std::size_t row) { return page.chat->VisibleRows().at(row)->Size().y; };
  EXPECT_THAT(height(0), Lt(height(1)));

  // One that was written earlier can arrive later.
  lines.insert(lines.begin(), "the first");
  page.chat.Renew(9, fill, 0);
  app.Steps(1);
  EXPECT_THAT(height(1), Lt(height(2)));
  EXPECT_FLOAT_EQ(height(0), height(1));
}

// Wherever a line breaks, it is measured in the width in which it is shown, also the first time.
TEST_F(ListsTest, TextsThatJustFitDontReachIntoTheNextRow) {
  page.chat.GetObject().SetSize({400, 20000});
  page.chat.Show(60,
                 [](Cell& cell, int i) { cell.text.Set(std::string(std::size_t(i), 'i') + " word word word word"); });
  app.Steps(1);
  for (const Object* row : page.chat->VisibleRows()) {
    EXPECT_FLOAT_EQ(PreferredSize(*row, row->Size().x).y, row->Size().y) << row->Find("text")->Get<TextWidget>()->text;
  }
}
}  // namespace
