import type { HelloFrame } from '../../../shared/frames/index.ts'
import type { GatewayAdapter } from './adapter.ts'

export interface SecretCapabilities {
  secretChats: boolean
  secretV2: boolean
  secretText: boolean
}

/** What had to be asked of the host. */
interface HostAnswers {
  appVersion: string | null
  sessionToken: string | null
  deviceLabel: string | null
}

/** A field that doesn't apply is `undefined`, which leaves it out of the frame: the server gets no null or false. */
export const helloFrame = (adapter: GatewayAdapter, answers: HostAnswers, secret: SecretCapabilities): HelloFrame => ({
  type: 'hello',
  token: adapter.joinToken || undefined,
  appVersion: answers.appVersion || undefined,
  appBuild: adapter.getAppBuild?.(),
  mediaKinds: adapter.mediaKinds && [...adapter.mediaKinds],
  sessionToken: answers.sessionToken || undefined,
  deviceLabel: answers.deviceLabel || undefined,
  presence: adapter.getPresence?.(),
  platform: adapter.platform,
  rotateTokens: adapter.onSessionToken && true,
  privateReplies: true,
  timeNotices: true,
  sickSteps: true,
  leaveCancels: true,
  sickReportNotices: true,
  leaveExpiryNotices: true,
  longText: adapter.drawsLongText || undefined,
  secretChats: secret.secretChats || undefined,
  secretV2: secret.secretV2 || undefined,
  secretText: secret.secretText || undefined,
  aiDms: true,
  aiDeclines: true,
})
