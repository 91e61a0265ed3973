/*
 * Gives a test an empty folder as the data path, fills it through Write, and afterwards removes it
 * and sets the former path again.
 */
#pragma once

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <string>
#include <string_view>

#include "engine/World.h"
#include "engine/base/Application.h"

namespace engine {

/// An assets folder of its own.
class Content : public testing::Test {
 protected:
  Content() {
    Application::SetDataPath(folder_);
    std::filesystem::remove_all(folder_);
  }
  ~Content() override {
    std::filesystem::remove_all(folder_);
    Application::SetDataPath(before_);
  }
  void Write(const std::string& path, std::string_view text) {
    const std::filesystem::path file = std::filesystem::path(folder_) / path;
    std::filesystem::create_directories(file.parent_path());
    std::ofstream(file) << text;
  }

  World world_;

 private:
  // Read before the constructor's body changes it.
  const std::string before_ = Application::dataPath();
  // The process number keeps tests that run side by side out of each other's files.
  const std::string folder_ = testing::TempDir() + "content" + std::to_string(getpid());
};

}  // namespace engine
