#pragma once

class CLitObjGlobalServer;

/// What the document core and its scene manager tell the BOM manager, which implements it.
class CLitIBOM {
public:
    /// Its table and its own properties become objects of the document.
    virtual void RegisterWithObjectServer(CLitObjGlobalServer& server) = 0;
    /// The table stays in front of the 2D widgets.
    virtual void UpdateImageDepth() = 0;
    /// After everybody else has heard that parts came or went.
    virtual void NotifyColumnsAndSort() = 0;

protected:
    ~CLitIBOM() = default;
};
