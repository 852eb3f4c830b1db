// The title and body of each page of the side panel.
import { isolate } from '../../../../shared/bidi.ts'
import { holidayItemOf } from '../../../domains/calendar/index.ts'
import { EventCard } from '../../../widgets/events/index.ts'
import { MemberCorrections, MemberDayCard, MyTimeHome, OwnLeaveItem, WorkPatternCard } from '../../time/index.ts'
import { dotted } from '../views/words.ts'
import { HoursAsk, Inbox, LeaveAsk } from './asks.tsx'
import { DayList } from './DayList.tsx'
import { Holiday, HoursPage, Out } from './day-pages.tsx'
import type { PanelContext, PanelPage } from './page-context.ts'
import type { CalendarPanelTarget } from './target.ts'
import { WorkPage } from './WorkPage.tsx'

/** Undefined when what the page shows is no longer there. */
type Resolved = PanelPage | undefined

/**
 * A target holds only a kind, ids and days, so the content is looked up afresh in the context each
 * time. Undefined is a regular answer: CalendarPanel then calls onGone, which leads to the page
 * before or closes the panel.
 */
export function resolvePage(target: CalendarPanelTarget, ctx: PanelContext): Resolved {
  const { community, data, actions } = ctx
  switch (target.kind) {
    case 'event':
      return eventPage(target.id, ctx)
    case 'form':
      // The form page lasts only as long as the event actions hold a form open, so closing the
      // form there also ends the page.
      return actions.formOpen ? { title: 'Event', body: actions.form } : undefined
    case 'mytime':
      return { title: 'My time', body: <MyTimeHome community={community} t={data.t} onAsk={() => ctx.ask.open()} /> }
    case 'inbox':
      return { title: 'Waiting for you', body: <Inbox ctx={ctx} /> }
    case 'hours':
      return { title: 'Your working hours', body: <HoursPage ctx={ctx} day={target.day} /> }
    case 'day':
      return { title: ctx.labelFor(target.day), body: <DayList ctx={ctx} day={target.day} /> }
    case 'memberDay':
      return memberDayPage(target.userId, target.day, ctx)
    case 'corrections':
      return correctionsPage(target.userId, ctx)
    case 'work':
      return workPage(target.userId, target.day, ctx)
    case 'workPattern':
      return patternPage(ctx)
    case 'hoursAsk':
      return hoursAskPage(target.id, ctx)
    case 'item':
      return itemPage(target.id, ctx)
  }
}

function eventPage(eventId: string, { actions }: PanelContext): Resolved {
  // The current list decides: once an event is no longer in it, its page counts as gone.
  const event = actions.events?.find(({ id }) => id === eventId)
  return event && { title: 'Event', body: <EventCard event={event} {...actions.cardActions(event)} /> }
}

function memberDayPage(userId: string, day: string, { community, editing, panel, labelFor }: PanelContext): Resolved {
  // The card works on the calendar being edited, so the page ends when editing stops or moves to
  // another member.
  if (editing.current?.member.userId !== userId) return undefined
  return {
    title: dotted(editing.current.member.displayName, labelFor(day)),
    body: <MemberDayCard community={community} {...editing.current} dayKey={day} onDirtyChange={panel.onDraftDirty} />,
  }
}

function correctionsPage(userId: string, { community, editing, open }: PanelContext): Resolved {
  if (editing.current?.member.userId !== userId) return undefined
  // Today and the time zone come from the edited member's calendar, since the viewer may be in
  // another zone where the date differs.
  const { todayKey, zone } = editing.current.cal
  // Opened through the context, so Back on the member's day returns to the corrections.
  const onOpenDay = (day: string) => open({ kind: 'memberDay', userId, day })
  return {
    title: `Corrections — ${isolate(editing.current.member.displayName)}`,
    body: <MemberCorrections {...{ community, userId, todayKey, zone, onOpenDay }} heading={false} />,
  }
}

function workPage(userId: string, day: string, ctx: PanelContext): Resolved {
  const isOwn = userId === ctx.self.id
  // One's own page needs only the work reads. A colleague must also be on the roster, but while
  // there is no roster they pass, so the page is not dropped before it arrives.
  if (!ctx.work.read.enabled || (!isOwn && ctx.roster && !ctx.roster[userId])) return undefined
  return {
    title: dotted(isOwn ? 'Where I work' : ctx.data.nameOf(userId), ctx.labelFor(day)),
    body: <WorkPage {...{ ctx, userId, day }} />,
  }
}

function patternPage({ community, self, work, panel, patternsOffered }: PanelContext): Resolved {
  // An open page goes too when patterns stop being offered.
  if (!patternsOffered) return undefined
  return {
    title: 'My usual week',
    body: (
      <WorkPatternCard community={community} selfId={self.id} read={work.read} onDirtyChange={panel.onDraftDirty} />
    ),
  }
}

function hoursAskPage(id: string, ctx: PanelContext): Resolved {
  // Looked up in the inbox, so the page ends as soon as the ask is no longer waiting there.
  const item = ctx.data.inbox.find((item) => item.id === id)
  // Covers both a missing ask and one of another kind, and narrows the item to what HoursAsk
  // accepts.
  if (item?.kind !== 'hours') return undefined
  return {
    title: `${isolate(ctx.data.nameOf(item.userId))} asks to change hours`,
    body: <HoursAsk {...{ ctx, item }} />,
  }
}

function itemPage(id: string, ctx: PanelContext): Resolved {
  const { community, data } = ctx
  // A holiday may have no bar, as when DayList adds one itself. It is then rebuilt from its id, so
  // that its row still opens a page.
  const item = ctx.bars.find((bar) => bar.id === id) ?? holidayItemOf(id, data.t.holidayOf)
  // Names are isolated because the titles put them inside a sentence, where a right-to-left name
  // could otherwise reorder the words around it.
  const nameOf = (userId: string) => isolate(data.nameOf(userId))
  switch (item?.kind) {
    // Neither a bar nor a holiday has this id any more.
    case undefined:
      return undefined
    case 'event':
      // The bar of an event leads to the same card as an event target, and through the same
      // lookup, so it also needs the event to be in the current list.
      return eventPage(item.event.id, ctx)
    case 'leave':
      return { title: 'Your time off', body: <OwnLeaveItem community={community} t={data.t} request={item.request} /> }
    case 'holiday':
      return { title: item.label, body: <Holiday ctx={ctx} day={item.fromDay} /> }
    case 'out':
      return { title: `${nameOf(item.userId)} is out`, body: <Out {...{ ctx, item }} /> }
    // Someone else's request, to be decided here, unlike the leave case above, which shows one's
    // own.
    case 'ask':
      return {
        title: `${nameOf(item.request.userId)} asks for time off`,
        body: <LeaveAsk ctx={ctx} request={item.request} />,
      }
  }
}
