// The blob that a recovery key opens. Any login of the account may ask for it: a restore starts on an unlisted device.
import { attemptLimit } from '../../core/attempts.ts'
import type { Context } from '../../core/context.ts'
import { on } from '../../core/domain.ts'
import { storedTable } from '../../store/table.ts'
import type { Head } from '../identities.ts'
import { secretChatsOn } from '../switches.ts'

const blobs = storedTable<{ blob: string; updatedAt: number }>('secret-recovery-blobs')
const requests = attemptLimit(10)

export function moveBlob(ctx: Context, { userId, recovery }: Head, blob: string | undefined): void {
  if (!recovery) blobs(ctx).delete(userId)
  else if (blob) blobs(ctx).set(userId, { blob, updatedAt: ctx.clock.now() })
}

export const RECOVERY_FRAMES = [
  on('secret-recovery-req', {}, (ctx, { userId, sessionId, send }) => {
    if (!secretChatsOn(ctx)) send({ type: 'secret-recovery', refused: 'disabled' })
    else if (!requests.allows(ctx, sessionId)) send({ type: 'secret-recovery', refused: 'rate-limited' })
    else send({ type: 'secret-recovery', ...blobs(ctx).get(userId) })
  }),
]
