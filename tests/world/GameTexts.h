#pragma once

#include <string>

// The texts without which no world can be made or loaded, as a catalogue file.
inline std::string MakeGameTexts() {
    std::string texts =
        "ARRAY \"Navigable CA Indices\" 1\n\"6\"\nARRAY \"World Friendly Name\" 1\n\"place\"\n"
        "ARRAY \"Pointer Information\" 3\n\"2 1 1\" \"2 3\" \"hand\"\n"
        "ARRAY \"Agent Categories\" 0\nARRAY \"Agent Classifiers\" 0\n";
    for (const char* tag : {"Action Script To Neuron Mappings", "Decision Offsets to Expected Agent Script"}) {
        texts += "ARRAY \"" + std::string(tag) + "\" 14\n";
        for (int i = 0; i < 14; ++i) texts += "\"" + std::to_string(i) + "\"\n";
    }
    return texts;
}
