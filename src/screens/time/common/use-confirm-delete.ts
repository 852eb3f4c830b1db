import { useEffect, useRef } from 'react'
import { isolate } from '../../../../shared/bidi.ts'
import { useStable } from '../../../ground/state/latest.ts'
import { useConfirm } from '../../../ground/ui/feedback/index.ts'

/** Returns the handler of a row's Delete button. A yes that comes after the row has gone deletes nothing. */
export function useConfirmDelete(name: string, texts: { body: string; cancelLabel?: string }, onDelete: () => void) {
  const confirm = useConfirm()
  const remove = useStable(onDelete)
  const shown = useRef(false)
  useEffect(() => {
    shown.current = true
    return () => {
      shown.current = false
    }
  }, [])
  return async () => {
    const confirmed = await confirm({ title: `Delete ${isolate(name)}?`, confirmLabel: 'Delete', ...texts })
    if (confirmed && shown.current) remove()
  }
}
