#pragma once

#include "platform/result.h"

/// Why a parameter cannot be bound to its control and to the map.
enum class ParameterError {
    NoPage = 1,
    NoListSource, ///< A "@@" list names no list of its page.
    NoSubTable,
    NoControlName,
    ControlIdTooLarge, ///< Not raised while controls go by names.
    NoBits,
    NestedSubTable,
    SubTableNamesItsOwner,
    NoMask,
    MaskUnlikeBits,
    UnknownBitCount,
    MinimumAboveMaximum,
    AddressTooLarge,
    BadSubParameter,
    SubTableWithoutList,
    NoSuchControl,
    BadMirror,
    BadMirrorSource,
    CheckGridNeedsOneBit, ///< For a grid of check marks to refuse its descriptor with.
    BadStepSize,
    EmptySubTable,
    BeyondMap,
    UnsoundDescriptor,
};

/// The error in words.
Failure ParameterFailure(ParameterError error);
