import { lazyScreen } from '../../ground/state/lazy-screen.tsx'

export { buildForwardDestinations } from './destinations.ts'
export { ForwardMessageModal } from './ForwardMessageModal.tsx'
export { ForwardProvider, useForwardMessage, useForwardTarget } from './ForwardProvider.tsx'
export { forwardOutRefusal } from './forward-out.ts'
export type { ForwardDestination, ForwardExtras, ForwardTarget } from './types.ts'
export { useForwardSend } from './use-forward-send.ts'

export const MemberPicker = lazyScreen(() => import('./MemberPicker.tsx').then((m) => m.MemberPicker))
