import { useMemo, useState } from 'react'
import { useStable } from '../../../ground/state/latest.ts'
import { type Readers, useNewReaders } from '../../../widgets/thread/index.ts'

/** Returns whether these words of an edit have to wait for a second press: somebody has joined since it was begun. */
export function useEditHold(readers: Readers, editingId = ''): (words: string) => boolean {
  const [opened, setOpened] = useState({ editingId, readers })
  if (opened.editingId !== editingId) setOpened({ editingId, readers })
  const newcomers = useMemo(
    () => new Map([...readers].filter(([key]) => !opened.readers.has(key))),
    [readers, opened.readers],
  )
  const holds = useNewReaders(newcomers, editingId)
  return useStable((words: string) => holds(0, words))
}
