import { type RefObject, useLayoutEffect, useRef, useState } from 'react'

const FLASH_MS = 1800 // as long as the animation in SettingsFrame.module.css
const AWAIT_ROW_MS = 10_000

const FLASH_MARKER = 'set-row-flash'
const FIELD = ':is(input, textarea, select):not(:disabled)'

interface Jump {
  id: string
  /** Also focuses the row's first enabled field. */
  focus?: boolean
}

type End = () => void

/** Brings a row of the pane into view and flashes it. A new jump ends the one before. */
export function useSettingsJump(bodyRef: RefObject<HTMLElement | null>, initial?: Jump) {
  const [jump, setJump] = useState(initial)
  const used = useRef<Jump>(undefined)
  useLayoutEffect(() => {
    // The effect runs again when the page returns from behind a call. By then the person is busy with something else.
    if (!jump || jump === used.current || !bodyRef.current) return
    used.current = jump
    return runJump(bodyRef.current, jump)
  }, [jump, bodyRef])
  return { jumpTo: (id: string) => setJump({ id }) }
}

const findRow = (body: HTMLElement, id: string) =>
  [...body.querySelectorAll<HTMLElement>('[data-setting-id]')].find((row) => row.dataset.settingId === id)

function runJump(body: HTMLElement, { id, focus = false }: Jump): End {
  const row = findRow(body, id)
  if (row) return land(row, focus)

  let endFlash: End | undefined
  const endWait = awaitRow(body, id, (late) => {
    endFlash = land(late, focus)
  })
  return () => {
    endWait()
    endFlash?.()
  }
}

/** Waits for a row that is drawn late, until the person takes over with a key or the pointer. */
function awaitRow(body: HTMLElement, id: string, onRow: (row: HTMLElement) => void): End {
  let nearby = showEnclosingRow(body, id)
  const watch = new MutationObserver(() => {
    const row = findRow(body, id)
    if (row) {
      end()
      onRow(row)
    } else if (!nearby) nearby = showEnclosingRow(body, id) // the pane's code may have come only now
  })
  const listening = new AbortController()
  const timer = setTimeout(end, AWAIT_ROW_MS)
  function end() {
    watch.disconnect()
    listening.abort()
    clearTimeout(timer)
  }

  watch.observe(body, { childList: true, subtree: true })
  for (const type of ['keydown', 'pointerdown'])
    body.addEventListener(type, end, { capture: true, signal: listening.signal })
  return end
}

/** Scrolls to "a.b" while "a.b.c" is missing. Returns whether there was such a row. */
function showEnclosingRow(body: HTMLElement, id: string): boolean {
  const outer = id.split('.').slice(0, -1)
  if (outer.length < 2) return false
  const row = findRow(body, outer.join('.'))
  row?.scrollIntoView({ block: 'start' })
  return row !== undefined || showEnclosingRow(body, outer.join('.'))
}

function land(row: HTMLElement, focus: boolean): End {
  for (let outer = row.closest('details'); outer; outer = outer.parentElement?.closest('details') ?? null) {
    outer.open = true
  }
  // This also lays the page out, so a flash that has just been removed starts over.
  row.scrollIntoView({ block: 'center' })
  if (focus) row.querySelector<HTMLElement>(FIELD)?.focus({ preventScroll: true })

  row.classList.add(FLASH_MARKER)
  const timer = setTimeout(end, FLASH_MS)
  function end() {
    clearTimeout(timer)
    row.classList.remove(FLASH_MARKER)
  }
  return end
}
