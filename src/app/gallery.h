#pragma once
#include <string>

class App;

// A scene that shows what screens and scenes are made of, each part at work: widgets, texts, a long list, a small world
// with moving things, sounds and preferences. Whoever changes the engine looks here first, and so do its play tests.
void OpenGallery(App& app, const std::string& gameData);
