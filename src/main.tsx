import './design/index.css'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { App } from './app/App.tsx'
import { applyStoredAppearance } from './appearance/index.ts'
import { AppContextMenuProvider } from './context-menu/index.ts'
import { installCrashReporter } from './diagnostics/index.ts'
import { ForwardProvider } from './forwarding/index.ts'
import { LinkMenuProvider } from './messages/index.ts'
import { ConfirmProvider, ToastProvider } from './ui/feedback/index.ts'
import { ErrorBoundary } from './ui/panes/index.ts'

installCrashReporter()
applyStoredAppearance()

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
