import './ground/design/index.css'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { App } from './app/App.tsx'
import { applyStoredAppearance } from './domains/appearance/index.ts'
import { installCrashReporter } from './domains/diagnostics/index.ts'
import { followSleep } from './ground/state/sleep.ts'
import { guardPresses, keepNumbersFromWheel, takeShortDragsForClicks } from './ground/ui/controls/index.ts'
import { ConfirmProvider, ToastProvider } from './ground/ui/feedback/index.ts'
import { handOnFocus } from './ground/ui/overlay/index.ts'
import { ErrorBoundary } from './ground/ui/panes/index.ts'
import { AppContextMenuProvider } from './widgets/context-menu/index.ts'
import { ForwardProvider } from './widgets/forwarding/index.ts'
import { LinkMenuProvider } from './widgets/messages/index.ts'

installCrashReporter()
applyStoredAppearance()
followSleep()
guardPresses()
keepNumbersFromWheel()
takeShortDragsForClicks()
handOnFocus()

const container = document.getElementById('root')
if (!container) throw new Error('the page has no root element')

// A screen that an error boundary caught is still worth a crash report.
const root = createRoot(container, { onCaughtError: (error) => reportError(error) })

// At once: the main process hands over the links it has held as soon as the page has loaded.
flushSync(() =>
  root.render(
    <ToastProvider>
      <ConfirmProvider>
        <LinkMenuProvider>
          <AppContextMenuProvider>
            <ForwardProvider>
              <ErrorBoundary>
                <App />
              </ErrorBoundary>
            </ForwardProvider>
          </AppContextMenuProvider>
        </LinkMenuProvider>
      </ConfirmProvider>
    </ToastProvider>,
  ),
)
