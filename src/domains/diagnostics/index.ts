export { installCrashReporter } from './crash-reporter.ts'
export { DiagnosticsContext, useAudioDebugToggle, useDiagnosticsMode } from './diagnostics-mode.ts'
export { type Diagnostics, useDiagnostics } from './use-diagnostics.ts'
