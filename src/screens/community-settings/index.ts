import { lazyScreen } from '../../ground/state/lazy-screen.tsx'

export * from './later.ts'

export const ChannelPermissionsEditor = lazyScreen(() =>
  import('./overrides/ChannelPermissionsEditor.tsx').then((m) => m.ChannelPermissionsEditor),
)
