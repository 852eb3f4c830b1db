// What the form of a day and the form of the usual week have in common.
import { useRef, useState } from 'react'
import type { WorkLimit } from '../../../../shared/frames/index.ts'
import { useConnectionApi } from '../../../ground/gateway/connection-context.ts'
import { useNonceWrite } from '../../communities/index.ts'

const WORK_FORM_OFFLINE = 'You are offline — Save works again once you are back online.'

interface PlaceFormOptions<Draft> {
  frameType: 'work-location-set' | 'work-pattern-set'
  /** What the server holds now. The draft follows it until it is edited or sent. */
  seed: Draft
  same(a: Draft, b: Draft): boolean
  applied: readonly string[] | undefined
  /** A write without an answer may still have landed, and only a new read tells. */
  readAgain(sent: Draft): void
}

export function usePlaceForm<Draft>({ frameType, seed, same, applied, readAgain }: PlaceFormOptions<Draft>) {
  const offline = useConnectionApi((api) => !api.authed)
  const [edited, setEdited] = useState<{ draft: Draft; baseline: Draft } | null>(null)
  const { draft, baseline } = edited ?? { draft: seed, baseline: seed }
  const sent = useRef(seed)
  const flight = useNonceWrite({
    applied,
    onApplied: () => setEdited({ draft, baseline: sent.current }),
    onTimeout: () => readAgain(sent.current),
  })
  const dirty = !same(draft, baseline)
  const idle = !offline && !flight.busy

  function edit(next: Draft) {
    setEdited({ draft: next, baseline })
    flight.clearError()
  }

  /** `landsAs` becomes the baseline when the write lands. */
  function send(landsAs: Draft, write: (nonce: string) => void) {
    if (!idle) return
    sent.current = landsAs
    setEdited((held) => held ?? { draft, baseline })
    flight.start(frameType, write)
  }

  function statusWith(blocked: string | null, notice?: string | false): string {
    if (offline) return WORK_FORM_OFFLINE
    if (blocked && dirty) return blocked
    return notice || (flight.done > 0 && !dirty && !flight.busy ? 'Saved.' : '')
  }
  return { draft, dirty, idle, flight, edit, send, statusWith }
}

/** A blocking limit holds a change back with its first issue. Any other only warns, of all of them. */
export const limitVerdict = (limit: WorkLimit | null | undefined, issues: readonly string[]) =>
  limit?.block ? { block: issues[0] ?? null, warning: null } : { block: null, warning: issues.join(' ') || null }
