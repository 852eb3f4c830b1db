import { useEffect, useMemo, useRef } from 'react'
import { type Density, loadAppearance, saveAppearance, type Theme, useStored } from '../../ground/prefs/index.ts'
import { applyDensity } from './document.ts'
import { applyTheme, LIGHT_QUERY } from './theme.ts'

export type ThemeApi = ReturnType<typeof useTheme>

export function useTheme() {
  const [appearance, change] = useStored(loadAppearance, saveAppearance)
  const { theme, density } = appearance
  const accentSink = useRef<(accent: string) => void>(null)

  useEffect(() => {
    const apply = () => applyTheme(theme)
    apply()
    if (theme !== 'system') return
    const system = matchMedia(LIGHT_QUERY)
    system.addEventListener('change', apply)
    return () => system.removeEventListener('change', apply)
  }, [theme])

  useEffect(() => applyDensity(density), [density])

  const actions = useMemo(
    () => ({
      setTheme: (theme: Theme) => change({ theme }),
      setDensity: (density: Density) => change({ density }),
      setAvatarAccent(avatarAccent: string, broadcast = true) {
        change({ avatarAccent })
        if (broadcast) accentSink.current?.(avatarAccent)
      },
      /** The stored accent is someone else's: this person starts from the automatic one. */
      handAccentTo: (accentOwner: string) => change({ accentOwner, avatarAccent: 'default' }),
      onAvatarAccentBroadcast(sink: (accent: string) => void) {
        accentSink.current = sink
      },
    }),
    [change],
  )
  return useMemo(() => ({ ...appearance, ...actions }), [appearance, actions])
}
