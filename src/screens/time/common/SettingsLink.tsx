import { type ReactNode, useSyncExternalStore } from 'react'
import {
  type CommunitySettingsTarget,
  canOpenCommunitySettings,
  openCommunitySettings,
  subscribeCommunitySettingsOpeners,
} from '../../../domains/communities/index.ts'
import { useStable } from '../../../ground/state/latest.ts'

/** The settings anchor of the viewer's own row among the entitlements. */
export const ENTITLEMENT_SELF_JUMP = 'community.leaveEntitlements.self'

/** Undefined while the community's settings can't be opened. */
function useCommunitySettingsOpener(communityId: string) {
  const canOpen = useSyncExternalStore(subscribeCommunitySettingsOpeners, () => canOpenCommunitySettings(communityId))
  const open = useStable((target: CommunitySettingsTarget) => openCommunitySettings(communityId, target))
  return canOpen ? open : undefined
}

interface SettingsLinkProps {
  communityId: string
  target: CommunitySettingsTarget
  /** The way to the setting in words, shown where it can't be opened. */
  breadcrumb: string
  onBeforeOpen?(): void
  onReturn?(): void
  children: ReactNode
}

export function SettingsLink({ communityId, target, breadcrumb, onBeforeOpen, onReturn, children }: SettingsLinkProps) {
  const open = useCommunitySettingsOpener(communityId)
  if (!open) return breadcrumb
  const follow = () => {
    onBeforeOpen?.()
    open(onReturn ? { ...target, onReturn } : target)
  }
  return (
    <button type="button" className="link" onClick={follow}>
      {children}
    </button>
  )
}
