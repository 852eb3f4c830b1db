import { useMemo, useState } from 'react'
import { useStable } from '../../../ground/state/latest.ts'
import { type Readers, useNewReaders } from '../../../widgets/thread/index.ts'

/** Returns whether an edit has to wait for a second press, since somebody has joined after its box was opened. */
export function useEditHold(readers: Readers, editingId = ''): () => boolean {
  const [opened, setOpened] = useState({ editingId, readers })
  if (opened.editingId !== editingId) setOpened({ editingId, readers })
  const newcomers = useMemo(
    () => new Map([...readers].filter(([key]) => !opened.readers.has(key))),
    [readers, opened.readers],
  )
  return useStable(useNewReaders(newcomers, editingId))
}
