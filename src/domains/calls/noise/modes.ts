export const NS_TIERS = [
  { value: 'off', label: 'Off', hint: 'Your mic exactly as it sounds. For a quiet room or music.' },
  { value: 'standard', label: 'Standard', hint: 'Takes the edge off steady noise like a fan or hum. Almost no CPU.' },
  {
    value: 'strong',
    label: 'Strong',
    hint: 'AI cleanup for keyboards, chatter and busy rooms. Your voice always gets through.',
  },
] as const

export type NsMode = (typeof NS_TIERS)[number]['value']

const DEFAULT_NS_MODE: NsMode = 'strong'

export const isEngineMode = (mode: NsMode) => mode === 'strong'

/** The neural engine works best on sound that the device has not already filtered. */
export const wantsCaptureNs = (mode: NsMode) => mode === 'standard'

/** Older versions stored an engine's name ("deepfilter", "rnnoise", "enhanced"); those read as "strong" too. */
export const normalizeNsMode = (stored: unknown): NsMode =>
  NS_TIERS.find(({ value }) => value === stored)?.value ?? DEFAULT_NS_MODE
