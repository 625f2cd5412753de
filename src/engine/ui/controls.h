#pragma once
#include <functional>
#include <string>
#include <vector>

#include "engine/ui/graphics.h"
#include "engine/ui/pointer.h"

// Widgets that a finger works. Listeners hear of changes by code as of changes by the finger, unless the operation says
// "quietly".

// Shows its state on the image beside it: lighter under the mouse, darker while pressed, pale when switched off. A
// control that is switched off takes no events, but still hides what is behind it.
class Control : public PointerListener {
 public:
  bool interactable = true;
  Sprite pressedSprite;  // in place of the image's own while pressed
  std::string sound = kClickSound;

  bool Interactable() const;  // with the groups around it

  bool Takes(PointerEvent::Kind kind) const override;
  void OnPointer(const PointerEvent& event) final;
  std::string_view ClickSound() const override { return Interactable() ? std::string_view(sound) : std::string_view(); }
  void OnEnable() override;
  void OnLateFrame() override;
  void Describe(Fields& fields) override;

 protected:
  virtual void Work(const PointerEvent& event) = 0;  // only while it is switched on

 private:
  void ShowState();

  Sprite ownSprite_;
  bool pressed_ = false, hovered_ = false;
};

class ButtonWidget final : public Control {
 public:
  std::function<void(const PointerEvent&)> onClick;
  std::string operation;  // a registered one, of any component here or around: called on a click, too

  void Press() { Work({}); }  // as a click does, whether it is switched on or not

  void Work(const PointerEvent& event) override;
  void Describe(Fields& fields) override;
};

class SliderWidget final : public Control {
 public:
  float minimum = 0, maximum = 1;
  bool wholeNumbers = false;
  Weak<Object> fill;    // reaches from the left end to the value
  Weak<Object> handle;  // stands at the value; hidden where the slider only shows progress
  std::function<void(float)> onChange;
  std::function<void(float)> onRelease;

  float Value() const { return value_; }
  void SetValue(float value);  // clamped
  void SetValueQuietly(float value);

  bool Takes(PointerEvent::Kind kind) const override;
  void OnEnable() override;
  void OnLateFrame() override;
  void Work(const PointerEvent& event) override;
  void Describe(Fields& fields) override;

 private:
  float value_ = 0;
};

class ToggleWidget;

// Of its toggles at most one is on.
class ToggleGroup final : public Component {
 public:
  bool canBeEmpty = false;  // a click may switch off the one that is on

 private:
  friend class ToggleWidget;
  Weak<ToggleWidget> chosen_;
};

class ToggleWidget final : public Control {
 public:
  Weak<Object> mark;  // shown while it is on
  Weak<ToggleGroup> group;
  std::function<void(bool)> onChange;

  bool On() const { return on_; }
  void SetOn(bool on);
  void SetOnQuietly(bool on);  // the one that goes off in its group does tell

  void OnEnable() override;
  void Work(const PointerEvent& event) override;
  void Describe(Fields& fields) override;

 private:
  bool on_ = false;
};

// Shows one of several texts, and after a click all of them in a list below.
class DropDownWidget final : public Control {
 public:
  Weak<TextWidget> label;
  std::function<void(int)> onChange;

  void SetOptions(std::vector<std::string> options);
  const std::vector<std::string>& Options() const { return options_; }
  int Value() const { return value_; }
  void SetValue(int option);
  void SetValueQuietly(int option);
  bool IsOpen() const { return bool(list_); }

  void OnDisable() override { Close(); }
  void OnFrame() override;
  void Work(const PointerEvent& event) override;
  void Describe(Fields& fields) override;

 private:
  void Open();
  void Close();
  bool HasFocus() const;

  std::vector<std::string> options_;
  int value_ = 0;
  Weak<Object> list_;
};

class TextFieldWidget final : public Control {
 public:
  Weak<TextWidget> label;
  std::string placeholder;
  bool password = false;
  int limit = 0;  // characters; 0: none
  std::function<void(const std::string&)> onChange;
  std::function<void(const std::string&)> onEndEdit;  // after Enter, or a touch elsewhere

  const std::string& Value() const { return value_; }
  void SetValue(std::string value);
  void Focus();
  bool Focused() const;

  void OnEnable() override;
  void OnFrame() override;
  void OnDisable() override;
  void Work(const PointerEvent& event) override;
  void Describe(Fields& fields) override;

 private:
  void Edit();
  void ShowValue();
  void EndEdit();

  std::string value_;
  size_t caret_ = 0;  // byte of the value, at the start of a character
  bool editing_ = false;
};
