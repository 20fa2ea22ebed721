#pragma once

/// What something means that isn't as it should be; the graver the later.
enum class Severity { Ignore, Warn, Fatal };
