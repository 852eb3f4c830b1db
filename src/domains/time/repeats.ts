import type { ClientFrame } from '../../../shared/frames/index.ts'
import { TIME_REFUSALS } from '../../../shared/time/refusals.ts'
import { transitionRefusal } from '../../../shared/time/requests.ts'

const ALREADY = {
  approved: transitionRefusal('approved', 'approve'),
  declined: transitionRefusal('declined', 'decline'),
  cancelled: transitionRefusal('cancelled', 'cancel'),
}

/** Whether `refusal` says that what the frame asks for is already so. */
export function isDone(frame: ClientFrame, refusal: string): boolean {
  switch (frame.type) {
    case 'leave-request-decide':
    case 'schedule-change-decide':
      return refusal === (frame.approve ? ALREADY.approved : ALREADY.declined)
    case 'leave-request-cancel':
    case 'schedule-request-cancel':
      return refusal === ALREADY.cancelled
    case 'sick-report':
      return refusal === TIME_REFUSALS.sickAlreadyOpen(frame.fromDay)
    // Screens offer these only to those who may do them, so nothing else is refused.
    case 'leave-request-reverse':
    case 'sick-recovered':
      return true
    default:
      return false
  }
}
