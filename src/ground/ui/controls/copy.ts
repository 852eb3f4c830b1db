import { useCallback, useEffect, useState } from 'react'

const COPIED_FLASH_MS = 1500

/** A pair pastes with its formatting where the target can take it. */
export type CopyText = string | { plain: string; html: string }

export async function writeClipboard(text: CopyText): Promise<void> {
  if (typeof text === 'string') return navigator.clipboard.writeText(text)
  try {
    const item = new ClipboardItem({
      'text/plain': new Blob([text.plain], { type: 'text/plain' }),
      'text/html': new Blob([text.html], { type: 'text/html' }),
    })
    await navigator.clipboard.write([item])
  } catch {
    await navigator.clipboard.writeText(text.plain)
  }
}

/** `copied` is the key of the latest copy (true without one) for `ms` after it, else false. */
export function useCopyFeedback<Key extends string | number = string>(ms = COPIED_FLASH_MS) {
  const [flash, setFlash] = useState<{ key: Key | true } | null>(null)

  useEffect(() => {
    if (!flash) return
    const timer = setTimeout(() => setFlash(null), ms)
    return () => clearTimeout(timer)
  }, [flash, ms])

  const copy = useCallback(async (text: CopyText, key?: Key) => {
    try {
      await writeClipboard(text)
      setFlash({ key: key ?? true })
    } catch {
      // The person sees the failure: no "Copied" appears.
    }
  }, [])
  const reset = useCallback(() => setFlash(null), [])

  const copied: Key | boolean = flash ? flash.key : false
  return { copied, copy, reset }
}
