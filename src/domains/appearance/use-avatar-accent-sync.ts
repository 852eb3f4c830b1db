import { useEffect, useLayoutEffect } from 'react'
import type { UserRecord } from '../../../shared/frames/index.ts'
import { loadAppearance } from '../../ground/prefs/index.ts'
import { resolveAvatarGrad } from '../../ground/ui/identity/index.ts'
import { applyVar } from './document.ts'
import type { ThemeApi } from './use-theme.ts'

interface AccentSyncOptions {
  self: UserRecord | null
  theme: ThemeApi
  setGatewayAccent(accent: string): void
}

/** Keeps the accent of the account and that of this computer in step, without echoing the server's back to it. */
export function useAvatarAccentSync({ self, theme, setGatewayAccent }: AccentSyncOptions): void {
  const { avatarAccent, setAvatarAccent, handAccentTo, onAvatarAccentBroadcast } = theme
  const selfId = self?.id
  const serverAccent = self?.avatarAccent

  useEffect(() => onAvatarAccentBroadcast(setGatewayAccent), [onAvatarAccentBroadcast, setGatewayAccent])

  useLayoutEffect(() => {
    if (!selfId) return
    if (loadAppearance().accentOwner !== selfId) handAccentTo(selfId)
    if (serverAccent) setAvatarAccent(serverAccent, false)
  }, [selfId, serverAccent, handAccentTo, setAvatarAccent])

  useLayoutEffect(() => {
    if (selfId) applyVar('--avatar-accent', resolveAvatarGrad(avatarAccent, selfId))
  }, [selfId, avatarAccent])
}
