#pragma once

class ConsoleInterface;
class Hub;
class Journal;
class MessageProcessor;
class OperatorInterface;
class ReferenceData;
class StationState;

/// What every part of the running station works on. The runtime owns all of it and outlives the parts.
struct StationContext {
    StationState& state;
    ReferenceData& data;
    Journal& journal;
    MessageProcessor& processor;
    OperatorInterface& ui;
    ConsoleInterface& console;
    Hub& hub;
};
