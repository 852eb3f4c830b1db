import type { SecretPlatform } from '../../../../shared/secret/platform.ts'
import { certifiedOf, type SecretSyncState } from './state.ts'

export interface VerifiedDevice {
  sdId: string
  label: string
  platform: SecretPlatform
  addedEpoch: number
  lastClaimAt: number | null
  online: boolean
}

export type SecretDeviceStep = 'setting-up' | 'checking' | 'approve' | 'displaced' | 'set-up'

/** The devices of the verified chain, with what the server says about each. The server can't add or hide one. */
export const verifiedDevices = (state: SecretSyncState): VerifiedDevice[] =>
  (certifiedOf(state)?.devices ?? []).map(({ sdId, label, platform }) => {
    const told = state.status?.devices.find((device) => device.sdId === sdId)
    const { addedEpoch = 0, lastClaimAt = null, online = false } = told ?? {}
    return { sdId, label, platform, addedEpoch, lastClaimAt, online }
  })

/** What this install must do before it can read secret chats; null when it can. */
export function secretDeviceStep({ vault, settingUp, status }: SecretSyncState): SecretDeviceStep | null {
  if (vault?.kind === 'certified') return null
  if (settingUp) return 'setting-up'
  if (!status) return 'checking'
  if (status.hasIdentity) return 'approve'
  return vault?.kind === 'device' && vault.displaced ? 'displaced' : 'set-up'
}

/** The account keeps its history for new devices, and can have a recovery key. */
export const isSecretV2Head = (state: SecretSyncState): boolean => Boolean(state.v2Switch && certifiedOf(state)?.v2)
