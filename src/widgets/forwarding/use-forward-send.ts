import type { ServerFeatures } from '../../../shared/frames/index.ts'
import { type MediaClient, mediaTierApplies } from '../../domains/media/index.ts'
import { loadMediaPrefs } from '../../ground/prefs/index.ts'
import { loadForForward } from './load.ts'
import type { ForwardTarget } from './types.ts'
import { type ForwardPosting, useForwardFlow } from './use-forward-flow.ts'

interface ForwardSendOptions extends ForwardPosting {
  target: ForwardTarget | null
  media: MediaClient | null
  features: ServerFeatures
}

/** The forward run over the media client and what the server offers. */
export const useForwardSend = ({ target, media, features, ...posting }: ForwardSendOptions) =>
  useForwardFlow({
    ...posting,
    subject: target,
    tiered: (destRef) => features.mediaTiers === true && mediaTierApplies(destRef, features.mediaEpochs === true),
    choice: () => loadMediaPrefs().defaultRetention,
    direct: media?.directOn === true,
    load: async (attachment, senderId) =>
      media ? loadForForward(media, features, attachment, senderId) : { outcome: 'failed' },
    upload: async (destRef, items, retention) => media?.uploadPrepared(destRef, items, retention) ?? { ok: false },
    discard: (attachments) => media?.discardUploaded(attachments),
  })
