import { createContext, type ReactNode, useCallback, useContext, useRef } from 'react'
import { type Clock, systemClock } from '../../../shared/clock.ts'
import { useStable } from '../../state/latest.ts'
import { createStore, useOnce, useStore } from '../../state/store.ts'
import { type ConfirmAnswer, ConfirmDialog, type ConfirmOptions } from './ConfirmDialog.tsx'

const FOLLOW_UP_GRACE_MS = 500

export type Ask = (options: ConfirmOptions) => Promise<ConfirmAnswer>
export type Confirm = (options: ConfirmOptions) => Promise<boolean>

interface Question {
  id: number
  options: ConfirmOptions
  /** Presses before this time are ignored. */
  armedAt: number
  resolve(answer: ConfirmAnswer): void
}

const ConfirmContext = createContext<Ask>(async () => 'dismissed')

/** Owns the page's one confirm dialog. A new question dismisses the one that is waiting. */
export function ConfirmProvider({ children, clock = systemClock }: { children?: ReactNode; clock?: Clock }) {
  const pending = useOnce(() => createStore<Question | null>(null))
  const question = useStore(pending)
  const lastId = useRef(0)

  const ask = useStable(
    (options: ConfirmOptions) =>
      new Promise<ConfirmAnswer>((resolve) => {
        const armedAt = options.followsAnother ? clock.now() + FOLLOW_UP_GRACE_MS : 0
        pending.get()?.resolve('dismissed')
        pending.set({ id: ++lastId.current, options, armedAt, resolve })
      }),
  )

  const settle = (asked: Question, answer: ConfirmAnswer) => {
    if (answer !== 'dismissed' && clock.now() < asked.armedAt) return
    pending.update((current) => (current === asked ? null : current))
    asked.resolve(answer)
  }

  return (
    <ConfirmContext value={ask}>
      {children}
      {question && (
        <ConfirmDialog key={question.id} options={question.options} onAnswer={(answer) => settle(question, answer)} />
      )}
    </ConfirmContext>
  )
}

/** For a question whose two buttons both do something, so that closing it has to mean neither. */
export const useAsk = (): Ask => useContext(ConfirmContext)

/** Yes or no: true only when the person confirmed. */
export function useConfirm(): Confirm {
  const ask = useAsk()
  return useCallback(async (options) => (await ask(options)) === 'confirmed', [ask])
}
