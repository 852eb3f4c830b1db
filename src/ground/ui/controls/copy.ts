import { useCallback, useEffect, useState } from 'react'

const COPIED_FLASH_MS = 1500

/** A pair pastes with its formatting where the target can take it. */
export type CopyText = string | { plain: string; html: string }

let copies = 0

/** For whatever is copied, so that a text which is still on its way doesn't replace it. */
export function noteCopy(): void {
  copies += 1
}

/** Null if something else was copied meanwhile, or may have been in another program. */
async function unlessOutdated(coming: Promise<CopyText>): Promise<CopyText | null> {
  noteCopy()
  const mine = copies
  const waiting = new AbortController()
  const options = { signal: waiting.signal }
  for (const type of ['copy', 'cut', 'blur']) window.addEventListener(type, () => noteCopy(), options)
  try {
    const text = await coming
    return mine === copies ? text : null
  } finally {
    waiting.abort()
  }
}

export async function writeClipboard(text: CopyText): Promise<void> {
  noteCopy()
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

  const copy = useCallback(async (text: CopyText | Promise<CopyText>, key?: Key) => {
    try {
      const ready = text instanceof Promise ? await unlessOutdated(text) : text
      if (ready === null) return
      await writeClipboard(ready)
      setFlash({ key: key ?? true })
    } catch {
      // The person sees the failure: no "Copied" appears.
    }
  }, [])
  const reset = useCallback(() => setFlash(null), [])

  const copied: Key | boolean = flash ? flash.key : false
  return { copied, copy, reset }
}
