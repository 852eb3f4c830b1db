import { useMemo, useRef, useState } from 'react'
import { useOnce } from '../../../ground/state/store.ts'
import type { AskDraft } from './ask-draft.ts'
import type { AskStart } from './use-ask-leave.ts'

/** Opens and closes the sheet that asks for time off, and keeps its draft while the member visits the settings. */
export function useAskSheet() {
  const [start, setStart] = useState<AskStart | null>(null)
  const kept = useRef<{ day?: string; parked?: AskDraft }>({})

  const actions = useOnce(() => {
    /** On a day, or else on the parked draft. Either way that draft is then forgotten. */
    function open(day?: string) {
      setStart(day ? { initialFrom: day } : { initialDraft: kept.current.parked })
      kept.current = { day }
    }
    return {
      open,
      close: () => setStart(null),
      park(parked: AskDraft) {
        kept.current = { ...kept.current, parked }
      },
      reopen: () => open(kept.current.parked ? undefined : kept.current.day),
    }
  })
  return useMemo(() => ({ ...actions, start, isOpen: start !== null }), [actions, start])
}

export type AskSheet = ReturnType<typeof useAskSheet>
