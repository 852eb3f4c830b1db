import { useEffect, useState } from 'react'
import type { UserRecord } from '../../../../../shared/frames/index.ts'
import type { PaneProps } from '../../page.ts'

const SAVED_MS = 2500

interface Draft {
  /** The account's record as last seen. */
  self: UserRecord
  text: string
  /** On its way to the server. */
  sent: string | null
  saved: boolean
}

const bioOf = (self: UserRecord) => self.bio ?? ''

/** `coming`: what the record will hold once the own saves have arrived. */
function withRecord(draft: Draft, self: UserRecord, coming: string): Draft {
  const bio = bioOf(self)
  // The server may trim what it stores.
  if (draft.sent?.trim() === bio.trim()) {
    const typedOn = draft.text !== draft.sent
    return { self, text: typedOn ? draft.text : bio, sent: null, saved: !typedOn }
  }
  const isEarlierSave = draft.sent !== null && draft.sent.trim() === coming.trim()
  return isEarlierSave || bio === bioOf(draft.self) ? { ...draft, self } : { ...draft, self, text: bio, sent: null }
}

export type BioDraft = ReturnType<typeof useBioDraft>

/** `saved` is true for a moment once the account's record holds what was sent. */
export function useBioDraft({ self, setBio, expected }: PaneProps['profile']) {
  const coming = () => expected({ type: 'set-bio', bio: bioOf(self) }).bio
  const [draft, setDraft] = useState<Draft>(() => {
    // A bio that was saved earlier and hasn't arrived is still on its way.
    const bio = coming()
    return { self, text: bio, sent: bio === bioOf(self) ? null : bio, saved: false }
  })
  if (draft.self !== self) setDraft(withRecord(draft, self, coming()))

  useEffect(() => {
    if (!draft.saved) return
    const timer = setTimeout(() => setDraft((before) => ({ ...before, saved: false })), SAVED_MS)
    return () => clearTimeout(timer)
  }, [draft.saved])

  return {
    text: draft.text,
    saved: draft.saved,
    dirty: draft.text !== bioOf(self) || draft.text !== (draft.sent ?? draft.text),
    edit: (text: string) => setDraft({ ...draft, text, saved: false }),
    save() {
      setDraft({ ...draft, sent: draft.text })
      setBio(draft.text)
    },
  }
}
