/*
 * Puts the loading state of one's events into a line of text, with a button to ask again when
 * something didn't load. The button outlives the error text during a retry, so that it can show
 * the progress, and hands the focus on when it goes.
 */
import { useCallback, useState } from 'react'
import type { MyEventsState } from '../../../domains/calendar/index.ts'
import { Button, StatusLine } from '../../../ground/ui/controls/index.ts'

interface MyCalendarStatusProps {
  state: MyEventsState['state']
  skipped: number
  missing: number
  onRetry(): void
  /** The button went away while it had the focus. Must keep its identity. */
  onSettled(): void
}

function troubleOf({ state, skipped, missing }: MyCalendarStatusProps): string | undefined {
  // One community may be in both counts, so they aren't added up: 2 skipped and 3 missing are told
  // as 3, not 5.
  const count = Math.max(skipped, missing)
  if (state === 'failed') return 'Couldn’t load your events.'
  if (state !== 'ready' || count === 0) return undefined
  return `${count} ${count === 1 ? 'community’s' : 'communities’'} events didn’t load.`
}

export function MyCalendarStatus(props: MyCalendarStatusProps) {
  const { state, onRetry, onSettled } = props
  const [retrying, setRetrying] = useState(false)
  // A retry is over once the state is anything but 'loading'. `onRetry` must therefore have set
  // that state by the next render, or the mark goes at once.
  if (retrying && state !== 'loading') setRetrying(false)
  const trouble = troubleOf(props)
  const loading = (state === 'loading' || state === 'idle') && 'Loading your communities’ events…'

  // React runs the returned function when the button is taken away, while it can still have the
  // focus. It would also run it for a callback with a new identity, and so pull the focus from a
  // button that stays.
  const passFocusOn = useCallback(
    (button: HTMLButtonElement | null) => () => void (document.activeElement === button && onSettled()),
    [onSettled],
  )
  const retry = () => {
    setRetrying(true)
    onRetry()
  }
  return (
    <>
      <StatusLine tone={trouble ? 'error' : undefined}>{trouble ?? loading}</StatusLine>
      {(trouble || retrying) && (
        <Button
          ref={passFocusOn}
          type="button"
          className="small"
          loading={retrying}
          unavailable={retrying}
          onClick={retry}
        >
          Try again
        </Button>
      )}
    </>
  )
}
