import { createContext, type ReactNode, useCallback, useContext } from 'react'
import { type Clock, systemClock } from '../../../../shared/clock.ts'
import { createStore, type Store, useOnce, useStore } from '../../state/store.ts'
import { type ConfirmAnswer, ConfirmDialog, type ConfirmOptions } from './ConfirmDialog.tsx'

const FOLLOW_UP_GRACE_MS = 500

type Ask = (options: ConfirmOptions) => Promise<ConfirmAnswer>
export type Confirm = (options: ConfirmOptions) => Promise<boolean>

interface Question {
  id: number
  options: ConfirmOptions
  /** Presses before this time are ignored. */
  armedAt: number
  resolve(answer: ConfirmAnswer): void
}

function createAsker(pending: Store<Question | null>, clock: Clock) {
  let lastId = 0

  function settle(question: Question | null, answer: ConfirmAnswer) {
    if (!question || (answer !== 'dismissed' && clock.monotonic() < question.armedAt)) return
    pending.update((current) => (current === question ? null : current))
    question.resolve(answer)
  }

  const dismiss = () => settle(pending.get(), 'dismissed')

  const ask: Ask = (options) =>
    new Promise((resolve) => {
      dismiss()
      const armedAt = options.followsAnother ? clock.monotonic() + FOLLOW_UP_GRACE_MS : 0
      pending.set({ id: ++lastId, options, armedAt, resolve })
    })

  return { ask, dismiss, settle }
}

const ConfirmContext = createContext<{ ask: Ask; dismiss(): void }>({ ask: async () => 'dismissed', dismiss() {} })

/** Owns the page's one confirm dialog. A new question dismisses the one that is waiting. */
export function ConfirmProvider({ children, clock = systemClock }: { children?: ReactNode; clock?: Clock }) {
  const pending = useOnce(() => createStore<Question | null>(null))
  const asker = useOnce(() => createAsker(pending, clock))
  const question = useStore(pending)
  return (
    <ConfirmContext value={asker}>
      {children}
      {question && (
        <ConfirmDialog
          key={question.id}
          options={question.options}
          onAnswer={(answer) => asker.settle(question, answer)}
        />
      )}
    </ConfirmContext>
  )
}

/** For a question whose two buttons both do something, so that closing it has to mean neither. */
export const useAsk = (): Ask => useContext(ConfirmContext).ask

/** For sign-out: the next person must neither read nor answer the last one's question. */
export const useDismissQuestion = () => useContext(ConfirmContext).dismiss

/** Yes or no: true only when the person confirmed. */
export function useConfirm(): Confirm {
  const ask = useAsk()
  return useCallback(async (options) => (await ask(options)) === 'confirmed', [ask])
}
