import { lazyScreen } from '../../ground/state/lazy-screen.tsx'

export * from './dialogs.ts'

export const CommunitySidebarHost = lazyScreen(() =>
  import('./sidebar/CommunitySidebarHost.tsx').then((m) => m.CommunitySidebarHost),
)

export const CommunityMainHost = lazyScreen(() =>
  import('./channel/CommunityMainHost.tsx').then((m) => m.CommunityMainHost),
)
