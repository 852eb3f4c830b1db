import type { LucideIcon } from 'lucide-react'
import CircleCheck from 'lucide-react/icons/circle-check'
import CircleX from 'lucide-react/icons/circle-x'
import Info from 'lucide-react/icons/info'
import TriangleAlert from 'lucide-react/icons/triangle-alert'
import X from 'lucide-react/icons/x'
import { type MouseEvent, type RefObject, useEffect, useLayoutEffect, useReducer, useRef } from 'react'
import { endsInIsolate, isolate, splitAtIsolates } from '../../../../shared/bidi.ts'
import type { Clock } from '../../../../shared/clock.ts'
import { useStable } from '../../state/latest.ts'
import { type Store, useStore } from '../../state/store.ts'
import {
  classNames,
  FADED,
  isOnItsWaySince,
  REACTION_MS,
  REPEATABLE,
  styleVariables,
  takeNoClickBehind,
  takeNoClickYet,
} from '../controls/index.ts'
import { happensByItself, Layer } from '../overlay/index.ts'
import { type OpenedToast, useStillStack } from './opened-toasts.ts'
import { durationOf, FADE_MS, type Toast, type ToastKind, type Toasts, withoutToasts } from './toasts.ts'

const KIND_ICON = {
  info: Info,
  success: CircleCheck,
  warn: TriangleAlert,
  error: CircleX,
} as const satisfies Record<ToastKind, LucideIcon>

const READ_MS = 250 // until someone who works beside a toast sees that it has covered a button

/** From this many toasts on, long texts are shortened so that all fit into the smallest window. */
const CROWDED_FROM = 3

const isAlert = ({ kind }: Toast) => kind === 'warn' || kind === 'error'

/** Where it opens nothing, nobody aims at it but to close it. */
function takeNoClickBehindToast(toast: Element, movedDown = 0) {
  const parts = [...toast.querySelectorAll('.icon-btn')]
  if (toast.querySelector('button.notice, .act')) parts.unshift(toast)
  for (const part of parts) takeNoClickBehind(part, movedDown)
}

/** A message shows its buttons to the hand that rests on it. */
function coversMessageInHand(toast: Element | null): boolean {
  const message = document.querySelector('article:hover')?.getBoundingClientRect()
  const card = toast?.getBoundingClientRect()
  return !!message && !!card && message.bottom > card.top && message.top < card.bottom
}

/** For a toast that comes or goes, and so moves the others: a hand on its way to one of them would press another. */
export function noteToastsMove(going?: Element | null): void {
  for (const toast of document.querySelectorAll('.toast')) if (toast !== going) takeNoClickBehindToast(toast)
}

/** The stack stands on the composer, which grows and shrinks with an upload. */
function useSinkingStack(stack: RefObject<Element | null>) {
  useEffect(() => {
    let height: number | undefined
    const observer = new ResizeObserver(([entry]) => {
      const before = height
      height = entry?.contentRect.height ?? 0
      if (before === undefined || !happensByItself()) return
      for (const toast of document.querySelectorAll('.toast')) takeNoClickBehindToast(toast, height - before)
    })
    if (stack.current) observer.observe(stack.current)
    return () => observer.disconnect()
  }, [stack])
}

/** Clicking a toast away leaves the caret where the person is writing. */
const keepFocus = (event: MouseEvent) => event.preventDefault()

/**
 * Each toast is spoken once. A status is heard only when it enters a live region that was already there; an alert
 * speaks by appearing, and inside that region would speak twice. `order` puts the two lists back into one column.
 */
export function ToastStack({ stack, clock }: { stack: Store<Toasts>; clock: Clock }) {
  const toasts = useStore(stack)
  const { opened, bottom, keepPlace } = useStillStack(clock, noteToastsMove)
  const section = useRef<HTMLElement>(null)
  useSinkingStack(section)
  const draw = (toast: Toast) => {
    const close = () => stack.update((all) => withoutToasts(all, ({ id }) => id === toast.id))
    return <ToastCard key={toast.id} toast={toast} clock={clock} onOpen={keepPlace} onDone={close} />
  }
  return (
    <Layer>
      <section
        ref={section}
        className={classNames('toasts', toasts.length + opened.length >= CROWDED_FROM && 'crowded')}
        aria-label="Notifications"
        style={{ bottom }}
        onMouseDown={keepFocus}
      >
        <div aria-live="polite" aria-relevant="additions" style={{ display: 'contents' }}>
          {toasts.filter((toast) => !isAlert(toast)).map(draw)}
        </div>
        {toasts.filter(isAlert).map(draw)}
        {opened.map((place) => (
          <EmptyPlace key={place.id} {...place} />
        ))}
      </section>
    </Layer>
  )
}

/** Takes a second click, until the hand has left it. */
function EmptyPlace({ id, width, height }: OpenedToast) {
  const [isLeft, leave] = useReducer(() => true, false)
  const style = { order: -id, flex: 'none', width, height, pointerEvents: isLeft ? undefined : 'auto' } as const
  // biome-ignore lint/a11y/noStaticElementInteractions: it only stops covering what lies behind
  return <div className="gap" style={style} onMouseLeave={leave} />
}

interface ToastCardProps {
  toast: Toast
  clock: Clock
  /** By mouse or finger. */
  onOpen(id: number, card: HTMLElement): void
  onDone(): void
}

function ToastCard({ toast, clock, onOpen, onDone }: ToastCardProps) {
  const { action, onClick, closeLabel } = toast
  const opensSomething = Boolean(onClick ?? action)
  const close = useStable(onDone)
  const card = useRef<HTMLDivElement>(null)
  // The hand may be on its way to what the toast covers, and to the toast as it goes.
  useLayoutEffect(() => {
    const shown = card.current
    if (happensByItself()) takeNoClickYet('.toasts', coversMessageInHand(shown) ? READ_MS : 0)
    return () => {
      if (!shown || !happensByItself()) return
      takeNoClickBehindToast(shown)
      noteToastsMove(shown)
    }
  }, [])
  const duration = durationOf(toast)
  const end = useStable((): void => {
    const shown = card.current
    if (shown?.matches(':active')) {
      clock.after(FADE_MS, end) // its button is held down
      return
    }
    const fade = () => isOnItsWaySince(performance.now()) || shown?.setAttribute(FADED, '')
    // Whoever waits for what it covers rests there. Another hand may have chosen what it opens, and sets out only now.
    if (opensSomething && !coversMessageInHand(shown)) clock.after(REACTION_MS, fade)
    else fade()
    close()
  })
  useEffect(() => (duration > 0 ? clock.after(duration + FADE_MS, end) : undefined), [clock, duration, end])

  // Closed first, so that the handler may raise a toast with the same key.
  const answer = (handler?: () => void) => () => {
    noteToastsMove(card.current)
    close()
    handler?.()
  }
  const open = (handler: () => void) => (event: MouseEvent) => {
    if (event.detail > 0 && card.current) onOpen(toast.id, card.current)
    answer(handler)()
  }
  const times = styleVariables({ '--lasts': `${duration}ms`, '--fade': `${FADE_MS}ms` })
  const Icon = KIND_ICON[toast.kind]
  const notice = (
    <>
      <Icon className="icon" aria-hidden />
      <ToastText text={toast.text} />
    </>
  )
  return (
    <div
      ref={card}
      className={classNames('toast', toast.kind, duration > 0 && 'passing')}
      role={isAlert(toast) ? 'alert' : 'status'}
      style={{ order: -toast.id, ...times }}
    >
      <div className="content">
        {onClick ? (
          <button type="button" className="bare notice" onClick={open(onClick)}>
            {notice}
          </button>
        ) : (
          <div className="notice">{notice}</div>
        )}
        {action && (
          <button type="button" className="act" onClick={open(action.onClick)}>
            {action.label}
          </button>
        )}
      </div>
      <button
        type="button"
        className="icon-btn"
        aria-label={closeLabel ?? 'Dismiss'}
        title={closeLabel}
        onClick={answer(toast.onClose)}
        {...REPEATABLE}
      >
        <X className="icon s" aria-hidden />
      </button>
    </div>
  )
}

/** Isolated words at the end get lines of their own: right-to-left text that wraps after a name is hard to follow. */
function ToastText({ text }: { text: string }) {
  if (!endsInIsolate(text)) return <span className="text">{text}</span>
  const pieces = splitAtIsolates(text)
  return (
    <span className="text">
      {pieces.slice(0, -1).map(isolate).join('')}
      <bdi>{pieces.at(-1)}</bdi>
    </span>
  )
}
