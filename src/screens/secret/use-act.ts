import { useState } from 'react'
import { errorText } from '../../../shared/errors.ts'
import { secretHostErrorText, secretRefusalText } from '../../domains/secret/index.ts'

export interface ActMessage {
  text: string
  tone?: 'error'
}

/** May return the text that tells how it went. */
type Action = () => Promise<unknown>
export type RunAct = (action: Action) => Promise<void>

/** Runs a screen's actions: busy meanwhile, then the action's text or its failure as the message. */
export function useAct() {
  const [busy, setBusy] = useState(false)
  const [message, setMessage] = useState<ActMessage | null>(null)

  const act: RunAct = async (action) => {
    setBusy(true)
    setMessage(null)
    try {
      const text = await action()
      if (text && typeof text === 'string') setMessage({ text })
    } catch (error) {
      setMessage({ text: secretHostErrorText(errorText(error)), tone: 'error' })
    }
    setBusy(false)
  }
  return { busy, message, setMessage, act }
}

export const outcomeText = (outcome: string, done?: string) => (outcome === 'ok' ? done : secretRefusalText(outcome))

/** A No in the vault's own question needs no comment. */
export const unlessDeclined = (outcome: string, done: string) =>
  outcome === 'declined' ? undefined : outcomeText(outcome, done)
