import { aiPermissionVersion } from '../../../../shared/ai.ts'
import type { FriendRecord } from '../../../../shared/frames/index.ts'
import { aiDenyConfirm, aiStoppedText, pendingAiRequestFrom, useAiApi } from '../../../domains/ai/index.ts'
import { useConnectionApi } from '../../../ground/gateway/connection-context.ts'
import { pick } from '../../../ground/state/source.ts'
import { useConfirm, useToast } from '../../../ground/ui/feedback/index.ts'
import type { DmThreadProps } from './types.ts'

/** Whether the friend's AI may write. Each answer names the record that was shown, so it can't undo a newer one. */
export function useAiConsent({ userId, displayName }: FriendRecord): Pick<DmThreadProps, 'aiRequest' | 'onStopAi'> {
  const { aiPermissions, setAiPermission } = useAiApi(pick('aiPermissions', 'setAiPermission'))
  const features = useConnectionApi((connection) => connection.features)
  const confirm = useConfirm()
  const toast = useToast()
  if (!features.aiDms) return {}

  const request = pendingAiRequestFrom(aiPermissions, userId)
  if (request) {
    const version = aiPermissionVersion(request)
    return {
      aiRequest: {
        presenceChoice: features.aiReach === true,
        held: request.held,
        dropsAt: request.dropsAt,
        onAllow: (seePresence) => setAiPermission(userId, true, 'pending', version, seePresence),
        async onDeny() {
          if (await confirm(aiDenyConfirm(displayName, request.held)))
            setAiPermission(userId, false, 'pending', version)
        },
      },
    }
  }

  const allowed = aiPermissions?.find(({ fromUserId, state }) => fromUserId === userId && state === 'allowed')
  if (!allowed) return {}
  return {
    onStopAi(senderId) {
      setAiPermission(senderId, false, 'allowed', aiPermissionVersion(allowed))
      toast(aiStoppedText(displayName), 'info')
    },
  }
}
