import { type MouseEvent, useContext, useLayoutEffect, useMemo, useState } from 'react'
import {
  isLongBody,
  LONG_FAILED_LABEL,
  LONG_LOADING_LABEL,
  LONG_SHOW_LESS_LABEL,
  longShowMoreLabel,
  splitLongBody,
} from '../../../domains/markup/index.ts'
import { useStable } from '../../../ground/state/latest.ts'
import { usePreparedBody } from '../content/use-prepared-body.ts'
import { ThreadScrollHoldContext } from '../scroll-hold.ts'
import type { MessageBubbleProps } from '../types.ts'
import { LIST, ROW } from './list.ts'

export interface LongBody {
  /** All that there is of a short body. */
  preview: string
  /** Of a long body, once it is on this device. */
  fullText?: string
  shown: string
  /** Only a long body has one. */
  toggle?: { label: string; open: boolean; busy: boolean; press(event: MouseEvent): void }
}

/** After collapsing, the row's beginning may be far above the view. */
function bringTopIntoView(row: Element | null) {
  const list = row?.closest(LIST)
  if (!row || !list) return
  if (row.getBoundingClientRect().top < list.getBoundingClientRect().top) row.scrollIntoView({ block: 'start' })
}

/** A heavy text is parsed off the page's thread first. The scroll is held for the paint that draws it. */
function useDrawnInPlace(text: string | undefined): string | undefined {
  const hold = useStable(useContext(ThreadScrollHoldContext))
  const isReady = usePreparedBody(text ?? '') === text && text !== undefined
  useLayoutEffect(() => {
    if (isReady) hold()
  }, [isReady, hold])
  return isReady ? text : undefined
}

export function useLongBody({ m, fullStatus = 'idle', onLoadFull, ...props }: MessageBubbleProps): LongBody {
  const { body, mentions, fullLen } = m
  const isLocal = fullLen === undefined && isLongBody(body)
  const preview = useMemo(() => (isLocal ? splitLongBody(body, mentions).preview : body), [isLocal, body, mentions])
  const fullText = isLocal ? body : (props.fullText ?? undefined)
  const isLong = isLocal || fullLen !== undefined

  const version = m.editedAt ?? 0
  const [expandedVersion, setExpandedVersion] = useState<number | null>(null)
  const expanded = isLong && expandedVersion === version && (fullText !== undefined || fullStatus !== 'idle')
  if (!expanded && expandedVersion !== null) setExpandedVersion(null)

  const open = expanded && fullText !== undefined
  const shown = useDrawnInPlace(open ? fullText : undefined) ?? preview
  if (!isLong) return { preview, shown }

  const busy = expanded && !open && fullStatus !== 'failed'

  function label() {
    if (open) return LONG_SHOW_LESS_LABEL
    if (expanded) return busy ? LONG_LOADING_LABEL : LONG_FAILED_LABEL
    return longShowMoreLabel(fullLen ?? body.length)
  }

  function press({ currentTarget }: MouseEvent) {
    if (busy) return
    setExpandedVersion(open ? null : version)
    if (open) requestAnimationFrame(() => bringTopIntoView(currentTarget.closest(ROW)))
    else if (fullText === undefined) onLoadFull?.(m.id, m.editedAt)
  }

  return { preview, fullText, shown, toggle: { label: label(), open, busy, press } }
}
