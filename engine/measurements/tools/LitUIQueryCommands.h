#pragma once

#include "engine/views/LitUICommands.h"

class CLitQuery;
class CLitQueryManager;
enum class MeasurementMode : std::int32_t;

/// The commands of a 3D view window that concern its tools. Without a document they do nothing.
class CLitUIQueryCommands : public CLitUICommands {
public:
    using CLitUICommands::CLitUICommands;

    /// May be null.
    CLitQuery* GetActiveTool() const;
    /// It replaces the active one.
    void StartTool(const LitRef<CLitQuery>& tool);
    void StopTool();
    /// Starts the tool that turns the selected magnetic lines, or stops it.
    void ToggleMagnetLineAlignment();

    /// That of the active tool with the keys that are held, else the one that new tools get.
    MeasurementMode GetMeasurementMode() const;
    /// Also ends the active tool.
    void ToggleMeasurementMode(MeasurementMode mode);

    /// The overall dimensions of the selected parts; without any, of all that are shown.
    void AddDimensions();

private:
    CLitQueryManager* GetQueries() const;
};
