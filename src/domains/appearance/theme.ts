// Loaded before the first frame, by itself: this file must import no code.
import type { Theme } from '../../ground/prefs/index.ts'

export const LIGHT_QUERY = '(prefers-color-scheme: light)'

function resolve(theme: Theme): 'dark' | 'light' {
  if (theme !== 'system') return theme
  return matchMedia(LIGHT_QUERY).matches ? 'light' : 'dark'
}

export function applyTheme(theme: Theme): void {
  const root = document.documentElement
  const resolved = resolve(theme)
  const colour = document.querySelector<HTMLMetaElement>('meta[name="theme-color"]')
  if (root.dataset.theme === resolved && colour?.content) return
  root.dataset.theme = resolved
  // The main process opens the next window in this colour, before there is a page to draw.
  if (colour) colour.content = getComputedStyle(root).getPropertyValue('--ground').trim()
}
