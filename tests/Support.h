#pragma once

#include <string>

// A folder of its own for a test, gone with the object. Its path ends without a separator.
class TestFolder {
  public:
    TestFolder();
    ~TestFolder();
    TestFolder(const TestFolder&) = delete;
    TestFolder& operator=(const TestFolder&) = delete;

    const std::string& Path() const { return path; }
    std::string operator/(const std::string& name) const { return path + "/" + name; }
    // Writes a file, with the folders above it; gives its path.
    std::string Write(const std::string& name, const std::string& bytes) const;
    std::string Read(const std::string& name) const;

  private:
    std::string path;
};

// A file or folder of the repository.
std::string GetSourcePath(const std::string& name);

// Fills theCatalogue with the engine's own messages.
void LoadEngineCatalogue(const std::string& language = "en");

// Fills theZELKDescription with the words of the language, so that scripts can be compiled and run.
void LoadLanguage();

// A setting of the user for as long as the object lives.
class UserSetting {
  public:
    UserSetting(const std::string& key, const std::string& value);
    ~UserSetting();
    UserSetting(const UserSetting&) = delete;
    UserSetting& operator=(const UserSetting&) = delete;

  private:
    std::string key;
};
