import { lazyScreen } from '../../ground/state/lazy-screen.tsx'

export const SecretContactRow = lazyScreen(() =>
  import('./contact/SecretContactRow.tsx').then((m) => m.SecretContactRow),
)
