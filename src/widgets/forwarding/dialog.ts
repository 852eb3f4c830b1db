import { laterScreen } from '../../ground/state/later.ts'
import type { ForwardDestination, ForwardState, ForwardTarget } from './types.ts'

export const ForwardMessageModal = laterScreen<{
  target: ForwardTarget
  destinations: readonly ForwardDestination[]
  carriesMedia: boolean
  sending: ForwardState
  onConfirm(destination: ForwardDestination): void
  onRetry(): void
  onSendWithout(): void
  onCancel(): void
}>()
