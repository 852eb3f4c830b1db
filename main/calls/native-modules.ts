import { createRequire } from 'node:module'
import { join } from 'node:path'
import type { AudioCap, InputCap } from '../../native/contract.ts'
import { errorText } from '../../shared/errors.ts'

const load = (name: string) => createRequire(import.meta.url)(join(import.meta.dirname, '..', 'native', `${name}.cjs`))

let inputCap: InputCap | null = null
let audioCap: AudioCap | null = null

/** A module that isn't available is asked again at the next call. */
export function loadInputCap(): InputCap | null {
  if (inputCap) return inputCap
  try {
    const module: InputCap = load('inputcap')
    if (module.available()) inputCap = module
  } catch (error) {
    console.warn('[inputcap] native input injection unavailable:', errorText(error))
  }
  return inputCap
}

export async function loadAudioCap(): Promise<AudioCap | null> {
  if (audioCap) return audioCap
  try {
    const module: AudioCap = load('audiocap')
    if (await module.available()) audioCap = module
  } catch (error) {
    console.warn('[audiocap] native per-app audio unavailable:', errorText(error))
  }
  return audioCap
}
