// Loaded before the first frame, by itself: this file must import no code.
import type { Theme } from '../../ground/prefs/index.ts'

export const LIGHT_QUERY = '(prefers-color-scheme: light)'

function resolve(theme: Theme): 'dark' | 'light' {
  if (theme !== 'system') return theme
  return matchMedia(LIGHT_QUERY).matches ? 'light' : 'dark'
}

export function applyTheme(theme: Theme): void {
  document.documentElement.dataset.theme = resolve(theme)
  // The main process opens the next window in this colour, before there is a page to draw.
  const ground = getComputedStyle(document.documentElement).getPropertyValue('--ground').trim()
  document.querySelector('meta[name="theme-color"]')?.setAttribute('content', ground)
}
