/*
 * Creates two typed `laterScreen` slots for notice components; both accept `openSettings`, and the
 * second also requires `selfId`.
 */
import { laterScreen } from '../../ground/state/later.ts'
import type { SettingsTarget } from '../settings/index.ts'

interface NoticeProps {
  openSettings?(target: SettingsTarget): void
}

export const SecretNoticeToasts = laterScreen<NoticeProps>()
export const SecretDeviceNudges = laterScreen<NoticeProps & { selfId: string }>()
