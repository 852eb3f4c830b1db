// The approver's panel pages side by side, over the real slices. With "#awkward" everyone has an awkward name.
import '../../../src/ground/design/index.css'
import { type ReactNode, useEffect } from 'react'
import { createRoot } from 'react-dom/client'
import { DAY_MS, todayKey } from '../../../shared/days.ts'
import type { ServerFrame } from '../../../shared/frames/index.ts'
import { ENABLED } from '../../../shared/time/abilities.ts'
import { addCalendarDays } from '../../../shared/time/calendar-days.ts'
import { blocks, contract } from '../../../shared/time/test-blocks.ts'
import { GatewayProvider } from '../../../src/app/contexts.tsx'
import { useGatewaySyncs } from '../../../src/app/syncs.ts'
import { mergeTimeInbox } from '../../../src/domains/time/index.ts'
import { annsDays, FIRM, FIRM_FRAMES, leaveOf } from '../../../src/domains/time/test-company.ts'
import { createGatewayChannel } from '../../../src/ground/gateway/channel.ts'
import { CONNECTED } from '../../../src/ground/gateway/test-connected.ts'
import { constant } from '../../../src/ground/state/source.ts'
import { ConfirmProvider } from '../../../src/ground/ui/feedback/index.ts'
import { CalendarInbox } from '../../../src/screens/time/approver/CalendarInbox.tsx'
import { LeaveDecideRow } from '../../../src/screens/time/approver/LeaveDecideRow.tsx'
import { AnnsDay } from '../../../src/screens/time/approver/test-day.tsx'
import { MemberApprovedLeave } from '../../../src/screens/time/common/index.ts'

const awkward = location.hash === '#awkward'
const NAMES: Record<string, string> = awkward
  ? { ann: 'W'.repeat(64), bob: 'عبد الرحمن بن محمد بن خلدون الحضرمي', cid: '林小明' }
  : { ann: 'Ann de Wit', bob: 'Bob Marsh', cid: 'Cid Okafor' }
const nameOf = (userId: string) => NAMES[userId] ?? 'Me'
const typeName = () => 'Holiday'
const nothing = () => {}
const day = (offset: number) => addCalendarDays(todayKey(), offset)

const asked = leaveOf('a', {
  fromDay: day(9),
  toDay: day(12),
  note: 'My sister’s wedding.',
  createdAt: Date.now() - 15 * DAY_MS,
  balanceAfter: [{ leaveYear: '2026', remainingMinutes: 3000 }],
})
const partDay = leaveOf('b', { userId: 'bob', fromDay: day(3), span: { startMinute: 780, endMinute: 1020 } })
const correction = {
  dayKey: day(-2),
  before: blocks('9-17'),
  after: blocks('9-12 13-16'),
  correctedAt: Date.now(),
  correctedBy: 'me',
}
const FRAMES: ServerFrame[] = [
  ...FIRM_FRAMES,
  { type: 'member-schedules', communityId: 'firm', userId: 'ann', schedules: [contract({ effectiveFrom: day(-99) })] },
  {
    ...annsDays(day(-40), day(40), [{ dayKey: day(-2), blocks: correction.after, updatedAt: 1 }]),
    corrections: [correction],
  },
  {
    type: 'leave-member-approved',
    communityId: 'firm',
    userId: 'ann',
    requests: [{ ...asked, decidedBy: 'bob' }, partDay],
  },
]
const offSick = [
  {
    id: 's',
    userId: 'cid',
    reportedBy: 'cid',
    fromDay: day(-9),
    expectedBackDay: day(2),
    steps: [{ week: 1, dueDay: day(-2), done: false }],
  },
]

const channel = createGatewayChannel()
const connection = constant({ ...CONNECTED, authed: !awkward })

function Panel({ children }: { children: ReactNode }) {
  return <div style={{ flex: '0 0 288px', minWidth: 0, padding: 16, background: 'var(--panel)' }}>{children}</div>
}

function Gallery() {
  const { apis, syncs } = useGatewaySyncs(channel, { serverUrl: 'wss://chat.example', isFocused: () => true })
  useEffect(() => {
    for (const frame of FRAMES) for (const handle of syncs.handlers) handle(frame)
  }, [syncs])
  const words = { todayKey: todayKey(), typeName }
  return (
    <GatewayProvider value={{ ...apis, connection }}>
      <ConfirmProvider>
        <main style={{ display: 'flex', gap: 8, height: '100vh', overflow: 'auto' }}>
          <Panel>
            <CalendarInbox
              {...words}
              waiting={mergeTimeInbox([asked, partDay], [], { now: Date.now(), deducts: () => true })}
              waitingState={awkward ? 'failed' : 'loaded'}
              offSick={offSick}
              {...{ nameOf, onOpenAsk: nothing, onRetryWaiting: nothing, onAckSick: nothing, onSetStep: nothing }}
            />
          </Panel>
          <Panel>
            <LeaveDecideRow
              {...words}
              request={asked}
              rosterName={nameOf}
              decide={ENABLED}
              onDecide={nothing}
              ageLine="asked 2 days ago"
            />
          </Panel>
          <Panel>
            <AnnsDay dayKey={day(-2)} name={nameOf('ann')} />
          </Panel>
          <Panel>
            <MemberApprovedLeave
              community={FIRM}
              userId="ann"
              name={nameOf('ann')}
              typeName={typeName}
              typeDeducts={() => true}
              nameOf={nameOf}
            />
          </Panel>
        </main>
      </ConfirmProvider>
    </GatewayProvider>
  )
}

const root = document.getElementById('root')
if (!root) throw new Error('The page has no root')
createRoot(root).render(<Gallery />)
