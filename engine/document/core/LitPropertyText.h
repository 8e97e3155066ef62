#pragma once

class CLitProperty;
class QString;

/// A property's value as tables and lists show it, without a unit.
QString GetPropertyDisplayText(const CLitProperty* property);
