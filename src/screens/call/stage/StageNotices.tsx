import Info from 'lucide-react/icons/info'
import UserX from 'lucide-react/icons/user-x'
import { useEffect, useState } from 'react'
import { useSelected } from '../../../ground/state/source.ts'
import { Button } from '../../../ground/ui/controls/index.ts'
import { useCallView } from '../view.ts'
import { formatCountdown, groupCallWaitingLine } from './notice-texts.ts'
import styles from './Stage.module.css'

const GROUP_CALL_HINT_DELAY_MS = 3000
const COUNTDOWN_TICK_MS = 500

export function StageNotices({ groupCallName }: { groupCallName?: string }) {
  const { session, engine } = useCallView()
  const alone = useSelected(session.state, (call) => call.alone)
  const nobodyElse = useSelected(engine.room.state, ({ participants }) => participants.size === 0)
  if (alone) return <AloneBanner deadline={alone.deadline} onStay={session.stayInCall} />
  return nobodyElse && groupCallName !== undefined ? <GroupCallHint name={groupCallName} /> : null
}

function AloneBanner({ deadline, onStay }: { deadline: number | null; onStay(): void }) {
  return (
    <div role="status" className={styles.notice} data-tone="warn">
      <UserX className="icon s" aria-hidden />
      <p>Everyone else has left the call. {deadline !== null && <Countdown key={deadline} deadline={deadline} />}</p>
      {deadline !== null && (
        <Button className="small" onClick={() => onStay()}>
          Stay in call
        </Button>
      )}
    </div>
  )
}

function Countdown({ deadline }: { deadline: number }) {
  const [text, setText] = useState(() => formatCountdown(deadline - Date.now()))
  useEffect(() => {
    const timer = setInterval(() => setText(formatCountdown(deadline - Date.now())), COUNTDOWN_TICK_MS)
    return () => clearInterval(timer)
  }, [deadline])
  return (
    <span aria-live="off">
      Leaving in <b className="num">{text}</b>.
    </span>
  )
}

function GroupCallHint({ name }: { name: string }) {
  const [due, setDue] = useState(false)
  useEffect(() => {
    const timer = setTimeout(() => setDue(true), GROUP_CALL_HINT_DELAY_MS)
    return () => clearTimeout(timer)
  }, [])
  if (!due) return null
  return (
    <div role="status" className={styles.notice}>
      <Info className="icon s" aria-hidden />
      <p>{groupCallWaitingLine(name)}</p>
    </div>
  )
}
