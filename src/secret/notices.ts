import type { SettingsTarget } from '../settings/index.ts'
import { laterScreen } from '../state/later.ts'

interface NoticeProps {
  openSettings?(target: SettingsTarget): void
}

export const SecretNoticeToasts = laterScreen<NoticeProps>()
export const SecretDeviceNudges = laterScreen<NoticeProps & { selfId: string }>()
