import { ErrorBoundary } from '../ground/ui/panes/index.ts'
import { RootView } from './RootView.tsx'
import { AppFrame } from './shell/Frame.tsx'
import { TitleBar } from './shell/title-bar/TitleBar.tsx'
import { useRoot } from './use-root.ts'

/** The title bar stands outside the root: after a failure, the frameless window can still be moved and closed. */
export const App = () => (
  <AppFrame>
    <TitleBar />
    <ErrorBoundary>
      <RunningRoot />
    </ErrorBoundary>
  </AppFrame>
)

const RunningRoot = () => <RootView root={useRoot()} />
