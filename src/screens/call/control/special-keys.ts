import type { ControlInputFrame } from '../../../../shared/frames/control.ts'

interface SpecialKey {
  label: string
  keys: readonly { vk: number; ext: boolean }[]
  /** Reaches beyond one window, so the presenter refuses it on a window share. */
  shell: boolean
  note?: string
}

const key = (vk: number, ext = false) => ({ vk, ext })
const [CTRL, ALT] = [key(17), key(18)]

/** The keys that this computer would take for itself. */
export const SPECIAL_KEYS: readonly SpecialKey[] = [
  { label: 'Windows', keys: [key(91, true)], shell: true },
  { label: 'Alt + Tab', keys: [ALT, key(9)], shell: true },
  { label: 'Alt + F4', keys: [ALT, key(115)], shell: false },
  { label: 'Ctrl + Esc', keys: [CTRL, key(27)], shell: true },
  { label: 'Print Screen', keys: [key(44)], shell: true },
  {
    label: 'Ctrl + Alt + Del',
    keys: [CTRL, ALT, key(46, true)],
    shell: false,
    note: "Windows blocks this on the remote (Secure Attention Sequence) — usually won't work.",
  },
]

export const chordFrames = ({ keys }: SpecialKey): ControlInputFrame[] => [
  ...keys.map((one) => ({ t: 'key' as const, down: true, ...one })),
  ...keys.toReversed().map((one) => ({ t: 'key' as const, down: false, ...one })),
]
