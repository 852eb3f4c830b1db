/*
 * Gathers the media part's domains into one read-only list, so that whoever takes `MEDIA_DOMAINS`
 * gets their frame handlers, features and greetings together.
 */
import type { Domain } from '../core/domain.ts'
import { deviceKeyFrames } from './device-keys.ts'
import { directOnly } from './direct.ts'
import { downloads } from './downloads.ts'
import { channelEpochs } from './epochs.ts'
import { reportEvidence } from './evidence.ts'
import { rerequests } from './requests.ts'
import { uploads } from './uploads.ts'

export const MEDIA_DOMAINS: readonly Domain[] = [
  uploads,
  downloads,
  deviceKeyFrames,
  channelEpochs,
  rerequests,
  reportEvidence,
  directOnly,
]
