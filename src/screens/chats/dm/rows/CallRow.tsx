import Phone from 'lucide-react/icons/phone'
import PhoneIncoming from 'lucide-react/icons/phone-incoming'
import PhoneMissed from 'lucide-react/icons/phone-missed'
import PhoneOff from 'lucide-react/icons/phone-off'
import PhoneOutgoing from 'lucide-react/icons/phone-outgoing'
import { useState } from 'react'
import type { CallEvent } from '../../../../../shared/frames/index.ts'
import {
  ASK_CALL_BACK_LABEL,
  ASKED_CALL_BACK_LABEL,
  CALL_BACK_LABEL,
  type CallKind,
  callRowView,
} from '../../../../domains/calls/index.ts'
import { Button, IconButton } from '../../../../ground/ui/controls/index.ts'
import { EventLine, RowTime } from '../../frame/EventLine.tsx'

const CALL_ROW_ICON = { outgoing: PhoneOutgoing, incoming: PhoneIncoming, missed: PhoneMissed, declined: PhoneOff }

interface CallRowProps {
  event: CallEvent
  selfId: string
  /** Absent where no call can be started. */
  onCallBack?(kind: CallKind): void
  onAskCallBack?(): void
}

export function CallRow({ event, selfId, onCallBack, onAskCallBack }: CallRowProps) {
  const { icon, label, detail, danger, canAskCallBack } = callRowView(event, selfId)
  return (
    <EventLine icon={CALL_ROW_ICON[icon]} danger={danger}>
      <span>{detail ? `${label} · ${detail}` : label}</span>
      {canAskCallBack && onAskCallBack && <AskCallBack onAsk={onAskCallBack} />}
      <RowTime ts={event.ts} />
      <IconButton
        icon={Phone}
        small
        label={CALL_BACK_LABEL}
        title={onCallBack ? CALL_BACK_LABEL : 'Offline'}
        disabled={!onCallBack}
        onClick={() => onCallBack?.(event.kind)}
      />
    </EventLine>
  )
}

function AskCallBack({ onAsk }: { onAsk(): void }) {
  const [asked, setAsked] = useState(false)
  function ask() {
    setAsked(true)
    onAsk()
  }
  return (
    <>
      <Button type="button" className="small" unavailable={asked} onClick={ask}>
        {asked ? ASKED_CALL_BACK_LABEL : ASK_CALL_BACK_LABEL}
      </Button>
      <span className="sr" role="status">
        {asked && ASKED_CALL_BACK_LABEL}
      </span>
    </>
  )
}
