import { SecretDeviceNudges } from './SecretDeviceNudges.tsx'
import { SecretNoticeToasts } from './SecretNoticeToasts.tsx'
import type { NudgeProps } from './targets.ts'

/** Everything that secret chats tell a signed-in person unasked. Draws nothing. */
export const SecretNudges = ({ selfId, openSettings }: NudgeProps & { selfId: string }) => (
  <>
    <SecretNoticeToasts openSettings={openSettings} />
    <SecretDeviceNudges selfId={selfId} openSettings={openSettings} />
  </>
)
