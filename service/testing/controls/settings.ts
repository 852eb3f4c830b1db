import type { ServerFeatures } from '../../../shared/frames/index.ts'
import { isTooOld } from '../../accounts/connection.ts'
import type { Context } from '../../core/context.ts'

export const settingsControls = (ctx: Context) => ({
  /** Closes the connections that are now too old, or no longer too old, as a new deployment would. */
  setMinVersion(minVersion: string | null) {
    const before = [...ctx.peers].map((peer) => ({ peer, wasTooOld: isTooOld(ctx, peer) }))
    ctx.settings.minVersion = minVersion
    for (const { peer, wasTooOld } of before) if (isTooOld(ctx, peer) !== wasTooOld) peer.close()
  },
  /** Merges the changes into the current flags, and sends the result to everyone who is signed in. */
  setFeatures(changes: ServerFeatures) {
    const features = { ...ctx.settings.features, ...changes }
    ctx.settings.features = features
    for (const { caller } of ctx.peers) caller?.send({ type: 'features-update', features })
  },
  requireVerification(required: boolean) {
    ctx.settings.requireVerification = required
  },
})
