#pragma once

#include <QString>

/// The two builds of the station. The basic one has no receiver link and no outside services.
enum class Edition { Basic, Plus };

inline QString EditionName(Edition edition)
{
    return edition == Edition::Plus ? "Zorvan3+" : "Zorvan3";
}
