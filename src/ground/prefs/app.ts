import { SK } from './keys.ts'
import { flag, listOf, mapOf, type Reader, recordOf, text } from './readers.ts'
import { mergeStored, readStored, writeStored } from './storage.ts'

/** Used to find a saved device again when its id has changed. `shared` marks a label that several devices carry. */
export interface DeviceTrait {
  id: string
  label: string
  shared?: boolean
}

export interface AppPrefs {
  /** Empty or absent when none is saved. */
  server?: string
  /** Device ids: empty or absent for the system's default. */
  micId?: string
  camId?: string
  speakerId?: string
  deviceTraits?: Record<'mic' | 'cam' | 'speaker', DeviceTrait[]>
  nsMode?: string
}

const MAX_DEVICE_TRAITS = 4

const deviceTrait: Reader<DeviceTrait | undefined> = (stored) => {
  const { id, label, shared } = recordOf({ id: text, label: text, shared: flag(false) })(stored)
  if (id === undefined || label === undefined) return undefined
  return shared ? { id, label, shared } : { id, label }
}
const deviceTraits: Reader<DeviceTrait[]> = (stored) => listOf(deviceTrait)(stored).slice(0, MAX_DEVICE_TRAITS)

const appPrefs = recordOf<AppPrefs>({
  server: text,
  micId: text,
  camId: text,
  speakerId: text,
  deviceTraits: recordOf({ mic: deviceTraits, cam: deviceTraits, speaker: deviceTraits }),
  nsMode: text,
})

export const loadPrefs = () => readStored(SK.prefs, appPrefs)
export const savePrefs = (changes: Partial<AppPrefs>) => mergeStored(SK.prefs, changes)

export interface AppBehaviorPrefs {
  closeToTray: boolean
  trayHintShown: boolean
  backgroundResponsive: boolean
  loginDefaultApplied: boolean
}

const appBehavior = recordOf<AppBehaviorPrefs>({
  closeToTray: flag(true),
  trayHintShown: flag(false),
  backgroundResponsive: flag(true),
  loginDefaultApplied: flag(false),
})

export const loadAppBehavior = () => readStored(SK.appBehavior, appBehavior)
export const saveAppBehavior = (changes: Partial<AppBehaviorPrefs>) => mergeStored(SK.appBehavior, changes)

export interface DiagnosticsPrefs {
  autoUpload: boolean
}

export const loadDiagnostics = () => readStored(SK.diagnostics, recordOf<DiagnosticsPrefs>({ autoUpload: flag(false) }))
export const saveDiagnostics = (changes: Partial<DiagnosticsPrefs>) => mergeStored(SK.diagnostics, changes)

export interface PresencePrefs {
  autoBusyInCall: boolean
}

export const loadPresencePrefs = () =>
  readStored(SK.presencePrefs, recordOf<PresencePrefs>({ autoBusyInCall: flag(false) }))
export const savePresencePrefs = (prefs: PresencePrefs) => writeStored(SK.presencePrefs, prefs)

export interface WhatsNewState {
  /** The version whose notes were last seen; absent on a fresh install. */
  lastSeen?: string
  autoShow: boolean
}

export const loadWhatsNewState = () =>
  readStored(SK.whatsNew, recordOf<WhatsNewState>({ lastSeen: text, autoShow: flag(true) }))
export const saveWhatsNewState = (changes: Partial<WhatsNewState>) => mergeStored(SK.whatsNew, changes)

export const isOnboarded = (userId: string): boolean => readStored(SK.onboarded, mapOf(flag(false)))[userId] === true
export const markOnboarded = (userId: string) => mergeStored(SK.onboarded, { [userId]: true })
