import { RootView } from './RootView.tsx'
import { useRoot } from './use-root.ts'

export const App = () => <RootView root={useRoot()} />
