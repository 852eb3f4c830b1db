// An operating system for tests: it keeps what is on the screen, and lets a test lock it or click.
import type { Desktop, Look, ToastEvents } from './desktop.ts'

export function testDesktop() {
  const state = { foreground: false, locked: false, inputHeld: false, refuses: false, flashes: 0, raised: 0 }
  // Keeps the order of showing, so the last entry is the newest toast.
  const screen = new Set<Look & ToastEvents>()

  const desktop: Desktop = {
    showToast(look, events) {
      if (state.refuses) throw new Error('refused')
      const toast = { ...look, ...events }
      screen.add(toast)
      // Doesn't call onClose, which is kept for toasts that the program didn't close itself. A
      // test calls onClose by hand to play a time-out.
      return { close: () => void screen.delete(toast) }
    },
    isSupported: () => true,
    isForeground: () => state.foreground,
    isScreenLocked: () => state.locked,
    inputHeld: () => state.inputHeld,
    askForAttention: () => void state.flashes++,
    showAndFocus: () => void state.raised++,
  }

  function newest() {
    const toast = [...screen].at(-1)
    if (!toast) throw new Error('nothing is on the screen')
    return toast
  }

  function click() {
    const toast = newest()
    // The presenter only forgets a clicked toast and doesn't close it, so it has to leave the
    // screen here.
    screen.delete(toast)
    toast.onClick()
  }

  return { desktop, state, newest, click, showing: () => [...screen].map(({ title, body }) => `${title} | ${body}`) }
}
