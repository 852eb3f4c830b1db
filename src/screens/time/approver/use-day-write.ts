// The edit of one day of a member, from the first change until the server shows it.
import { useEffect, useRef, useState } from 'react'
import { systemClock } from '../../../../shared/clock.ts'
import type { DayBlocks } from '../../../../shared/frames/index.ts'
import { sameDayBlocks, sortDayBlocks, validateDayBlocks } from '../../../../shared/time/hours/blocks.ts'
import { useInFlight } from '../../../domains/communities/index.ts'
import { dayWriteLanded, type MemberCalendar, type SentDayWrite, useTimeApi } from '../../../domains/time/index.ts'
import { useStable } from '../../../ground/state/latest.ts'
import { SCHEDULE_LOAD_TIMEOUT_MS } from '../../../ground/state/load-timeout.ts'
import { type ConfirmOptions, useConfirm } from '../../../ground/ui/feedback/index.ts'
import { useOnline } from '../common/index.ts'

const MEMBER_DAY_NOT_CONFIRMED =
  'The server has not confirmed that change yet, and it may still arrive. Check the day before saving it again.'

const isNoChange = (current: DayBlocks | null, blocks: DayBlocks) => current !== null && sameDayBlocks(current, blocks)

const correctionQuestion = (label: string): ConfirmOptions => ({
  title: 'Change a day that has already passed?',
  body: `${label} is in the past. This changes what that day was worth for payroll and leave, and it is recorded against your name.`,
  confirmLabel: 'Record the correction',
})

const revertQuestion = (label: string, name: string, passed: boolean): ConfirmOptions => ({
  title: 'Back to the standard week?',
  body: `${label} will follow ${name}'s contracted week again.${passed ? ' It has already passed, so this is recorded against your name.' : ''}`,
  confirmLabel: 'Revert the day',
})

/** An answer that comes after the screen has closed counts as no. */
function useConfirmWhileOpen() {
  const confirm = useConfirm()
  const open = useRef(true)
  useEffect(() => {
    open.current = true
    return () => {
      open.current = false
    }
  }, [])
  return async (question: ConfirmOptions) => (await confirm(question)) && open.current
}

interface MemberDay {
  communityId: string
  cal: MemberCalendar
  dayKey: string
  label: string
  name: string
}

/** Calls one of the two callbacks for each write. */
function useSentWrite(
  { communityId, cal, dayKey }: MemberDay,
  onLanded: (blocks: DayBlocks | null) => void,
  onFailed: (error: string) => void,
) {
  const setScheduleDeviations = useTimeApi((api) => api.setScheduleDeviations)
  const flight = useInFlight('schedule-deviation-set', cal.userId)
  const [sent, setSent] = useState<SentDayWrite | null>(null)

  const end = useStable((error: string | null) => {
    if (!sent) return
    setSent(null)
    flight.settle()
    flight.clearError()
    if (error === null) onLanded(sent.blocks)
    else onFailed(error)
  })
  const ended = sent !== null && (flight.error !== null || dayWriteLanded(cal.cacheFor(dayKey), sent))
  useEffect(() => void (ended && end(flight.error)), [ended, flight.error, end])
  useEffect(
    () => (sent ? systemClock.after(SCHEDULE_LOAD_TIMEOUT_MS, () => end(MEMBER_DAY_NOT_CONFIRMED)) : undefined),
    [sent, end],
  )

  const send = (blocks: DayBlocks | null) => {
    setSent({ dayKey, blocks, against: cal.cacheFor(dayKey) })
    flight.start()
    setScheduleDeviations(communityId, cal.userId, [{ dayKey, blocks }])
  }
  return { sent, send }
}

export function useDayWrite(day: MemberDay) {
  const { cal, dayKey, label, name } = day
  const confirm = useConfirmWhileOpen()
  const online = useOnline()
  const [edit, setEdit] = useState<DayBlocks | null>(null)
  const [told, setTold] = useState<{ note?: string; error?: string }>({})
  const current = cal.blocksFor(dayKey)
  const blocks = edit ?? current ?? []

  function onLanded(saved: DayBlocks | null) {
    // An edit made while saving stays.
    if (edit && isNoChange(saved, sortDayBlocks(edit))) setEdit(null)
    setTold({ note: saved ? 'Saved.' : `${label} follows the contracted week again.` })
  }
  const write = useSentWrite(day, onLanded, (error) => setTold({ error }))
  // Also called after a question, by which time the connection may be gone.
  const send = useStable((next: DayBlocks | null) => {
    if (!online || write.sent) return
    setTold({})
    write.send(next)
  })

  async function save() {
    const sorted = sortDayBlocks(blocks)
    const error = validateDayBlocks(sorted, label)
    if (error) return setTold({ error })
    if (isNoChange(current, blocks)) {
      setEdit(null)
      cal.reread()
      return setTold({ note: `${label} already has these hours, so there is nothing to save.` })
    }
    setTold({ error: told.error })
    if (dayKey >= cal.todayNow() || (await confirm(correctionQuestion(label)))) send(sorted)
  }

  async function revert() {
    const confirmed = await confirm(revertQuestion(label, name, dayKey < cal.todayNow()))
    if (!confirmed) return
    setEdit(null)
    send(null)
  }

  return {
    ...told,
    blocks,
    online,
    dirty: edit !== null && !isNoChange(current, edit),
    sending: write.sent && (write.sent.blocks ? 'save' : 'revert'),
    save,
    revert,
    change(next: DayBlocks) {
      setEdit(next)
      setTold({ error: told.error })
    },
    discard() {
      setEdit(null)
      setTold({})
    },
  }
}
