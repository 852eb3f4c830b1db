// One community's calendar.
import { useRef, useState } from 'react'
import { CALENDAR_VIEWS } from '../../../domains/calendar/index.ts'
import { Banner, Button, StatusLine } from '../../../ground/ui/controls/index.ts'
import { useBackLayer } from '../../../ground/ui/overlay/index.ts'
import { LazyIsland, usePaneSize } from '../../../ground/ui/panes/index.ts'
import { useMiniViewAnchor } from '../../../widgets/calls/index.ts'
import { AskSheetHost } from '../../time/index.ts'
import styles from '../frame/Frame.module.css'
import { useFocusKeeping } from '../frame/focus.ts'
import { pageKeys } from '../frame/paging.ts'
import { CalendarPanel } from '../panel/CalendarPanel.tsx'
import { panelPageLabel } from '../panel/target.ts'
import { SetupCard } from '../setup/SetupCard.tsx'
import { CalendarBody } from './CalendarBody.tsx'
import { CalendarHeader } from './CalendarHeader.tsx'
import { EditingBar } from './EditingBar.tsx'
import { QuickCreateMenu } from './menus.tsx'
import { type Calendar, type CalendarPageProps, useCalendar } from './use-calendar.ts'
import { useHandOff } from './use-hand-off.ts'

/**
 * Picks the one step that Back takes, the innermost first: the page the panel came from, then the
 * view that was drilled from, then the edited calendar. With a member's calendar being edited and
 * a drill open, Back offers the drill's view first, and the editing once no drill is left.
 * Undefined means that there is nothing to step back from, and the back layer is then off.
 */
function backStep({ panel, views, editing, paging }: Calendar) {
  const { from } = panel
  if (from) return { to: panelPageLabel(from, paging.todayKey), go: () => panel.request(from) }
  // Without a drill this compares each view with undefined, finds none and falls through to
  // editing.
  const drilled = CALENDAR_VIEWS.find(({ view }) => view === views.drillFrom?.view)
  if (drilled) return { to: `the ${drilled.label.toLowerCase()} view`, go: views.leaveDrill }
  return editing.current && { to: 'your calendar', go: editing.stop }
}

export function CalendarPage(props: CalendarPageProps) {
  const calendar = useCalendar(props)
  const { community, paging, panel, actions, editing, focus, quick, ask, data } = calendar
  const { target } = panel
  const { said } = calendar.outcomes
  const [setupHidden, setSetupHidden] = useState(false)
  const frame = useRef<HTMLDivElement>(null)
  // The panel's pane takes part only while there is a target, and collapsing it closes the panel
  // as its own close would.
  const pane = usePaneSize('calPanel', frame, { onCollapse: panel.close, enabled: target !== null })
  const back = backStep(calendar)
  // The layer gets null and no label when there is no step, so the hook can be called on every
  // draw.
  useBackLayer(back !== undefined, 'panelPage', back?.go ?? null, back && `Back to ${back.to}`)
  useFocusKeeping(focus, target !== null, paging)
  useMiniViewAnchor(focus.body)
  useHandOff(calendar)

  // The card goes together with the button that was pressed in it, so the focus is moved to the
  // calendar's body and not lost with it. The choice is held in this component's state: a fresh
  // mount of the page shows the card again.
  const hideSetup = () => {
    setSetupHidden(true)
    focus.toBody()
  }
  const retryEvents = (
    <Button type="button" className="small" onClick={actions.retryEvents}>
      Try again
    </Button>
  )
  // Three keys below force a remount on purpose. A new start of editing rebuilds the bar, so that
  // it takes the focus again; a new time zone rebuilds the body with none of its old state; a new
  // number on the spoken words replaces their element, so that the same sentence twice in a row is
  // still a change for a screen reader.
  return (
    <>
      <section
        className={styles.page}
        aria-labelledby={paging.titleId}
        onKeyDown={pageKeys(paging, target ? panel.close : undefined)}
      >
        <CalendarHeader calendar={calendar} />
        {actions.eventsFailed && (
          <Banner tone="warn" actions={retryEvents}>
            {actions.events ? 'These events may be out of date.' : 'The events didn’t load.'}
          </Banner>
        )}
        {editing.current && (
          <EditingBar
            key={editing.starts}
            {...editing.current}
            onCorrections={() => panel.request({ kind: 'corrections', userId: calendar.subjectId })}
            onDone={editing.stop}
          />
        )}
        {calendar.isCompany && !editing.current && !setupHidden && (
          <SetupCard community={community} onHide={hideSetup} />
        )}
        <div ref={frame} className={styles.frame}>
          {/* biome-ignore lint/a11y/useSemanticElements: it only takes the focus, and holds no form's fields */}
          <div ref={focus.body} role="group" aria-labelledby={paging.titleId} className={styles.body} tabIndex={-1}>
            <CalendarBody key={paging.zone} calendar={calendar} />
            {quick.spot && <QuickCreateMenu calendar={calendar} spot={quick.spot} />}
          </div>
          {target && (
            <CalendarPanel {...{ calendar, target }} width={pane.width ?? undefined} seam={pane.seam ?? undefined} />
          )}
        </div>
      </section>
      {ask.isOpen && (
        <LazyIsland onFail={ask.close}>
          <AskSheetHost community={community} t={data.t} ask={ask} />
        </LazyIsland>
      )}
      {actions.dialogs}
      <StatusLine unseen>
        <span key={said.count}>{said.text}</span>
      </StatusLine>
    </>
  )
}
