import { useEffect, useState } from 'react'
import type { MentionEntry } from '../../../../shared/frames/index.ts'
import { findMentionSpans, sameMentions } from '../../../../shared/markup/mentions.ts'
import { lastSubmitOf } from '../../../domains/drafts/index.ts'
import { useStable } from '../../../ground/state/latest.ts'
import type { MessageBubbleProps } from '../types.ts'

/** Where one edit starts from. */
export interface Seed {
  text: string
  /** What had become of the text when the box was closed unsaved. */
  typed?: string
  mentions: MentionEntry[]
  /** The version that the text belongs to: an edit made elsewhere since then must not be overwritten unseen. */
  base: number
  /** The text is that of a refused edit, and this is the reason. */
  refusal?: string
}

export type RowEdit = ReturnType<typeof useRowEdit>

function differs(seed: Seed, body: string, mentions: MentionEntry[]): boolean {
  if (seed.refusal !== undefined || body !== seed.text) return true
  const seeded = findMentionSpans(seed.text, seed.mentions).map(({ entry }) => entry)
  return !sameMentions(mentions, seeded)
}

/** A row's edit mode. It opens again, with the same words, when the server refuses them. */
export function useRowEdit(props: MessageBubbleProps) {
  const { m, editRejected } = props
  const [ownMode, setOwnMode] = useState(false)
  const [opening, setOpening] = useState({ key: 0, byItself: false })
  const lastSubmit = lastSubmitOf(m.id)

  function setMode(editing: boolean, byItself = false) {
    setOwnMode(editing)
    setOpening(({ key }) => ({ key: byItself ? key + 1 : key, byItself }))
    props.onEditingChange?.(m.id, editing, byItself)
  }

  const reopenIfRefused = useStable(() => {
    if (lastSubmit.get()?.refusal !== undefined) setMode(true, true)
  })
  const takeRefusal = useStable((refusal: string) => {
    props.onClearEditRejection?.(m.id)
    const [refused, newer] = [lastSubmit.get(), props.unsavedEdits?.get(m.id)]
    if (!refused) return
    props.unsavedEdits?.delete(m.id)
    const text = newer?.typed ? `${refused.text}\n${newer.typed}` : refused.text
    lastSubmit.set({ ...refused, text, mentions: [...refused.mentions, ...(newer?.mentions ?? [])], refusal })
    reopenIfRefused()
  })
  useEffect(() => reopenIfRefused(), [reopenIfRefused])
  useEffect(() => {
    if (editRejected !== undefined) takeRefusal(editRejected)
  }, [editRejected, takeRefusal])

  function close() {
    lastSubmit.change({ refusal: undefined })
    setMode(false)
  }

  return {
    editing: props.editing ?? ownMode,
    /** Its key changes when an open box must start anew. */
    opening,
    open: () => setMode(true),
    close,
    /**
     * Refused words win, since they hold what was typed after them; then unsaved ones, and then the message. Null while the
     * full text of a long message is missing.
     */
    seed(): Seed | null {
      const base = m.editedAt ?? 0
      const last = lastSubmit.get()
      if (last?.refusal !== undefined) return { ...last, base: last.base ?? base }
      const unsaved = props.unsavedEdits?.get(m.id)
      if (unsaved) return unsaved
      const { mentions = [] } = m
      if (m.fullLen === undefined) return { text: m.body, mentions, base }
      const { fullText, fullVersion } = props
      return typeof fullText === 'string' ? { text: fullText, mentions, base: fullVersion ?? base } : null
    },
    /** For when the row leaves the page, or another edit closes the box. */
    keep(seed: Seed, typed: string) {
      if (seed.refusal !== undefined) lastSubmit.change({ text: typed, base: seed.base })
      else if (typed === seed.text) props.unsavedEdits?.delete(m.id)
      else props.unsavedEdits?.set(m.id, { ...seed, typed })
    },
    save(seed: Seed, text: string, mentions: MentionEntry[] = []) {
      const body = text.trim()
      close()
      if (!body || !differs(seed, body, mentions)) return
      // A secret thread reports its refusals itself, and its words stay within it.
      const refusedOver = seed.refusal === 'stale' ? lastSubmit.get()?.sentOver : undefined
      if (!m.secret) lastSubmit.set({ text, mentions, sentOver: seed.base })
      // The newer version never reached this device, and the person was asked whether to replace it.
      const replacesUnheard = refusedOver !== undefined && refusedOver === (m.editedAt ?? 0)
      props.onEdit(m.id, body, mentions, replacesUnheard ? undefined : seed.base)
    },
  }
}
