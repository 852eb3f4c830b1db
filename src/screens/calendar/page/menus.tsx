/*
 * Holds the calendar's menus: one that switches layers on and off, and two that create things,
 * from the New button or from a pressed spot. Both creating menus take their entries from the same
 * function, which leaves out what the person can't do and, for a spot, what has no tie to a day.
 * Choosing an entry opens the ask sheet, starts an event or requests a page of the panel; nothing
 * is saved here.
 */
import type { LucideIcon } from 'lucide-react'
import CalendarPlus from 'lucide-react/icons/calendar-plus'
import ChevronDown from 'lucide-react/icons/chevron-down'
import Layers from 'lucide-react/icons/layers'
import Plus from 'lucide-react/icons/plus'
import Repeat from 'lucide-react/icons/repeat'
import Thermometer from 'lucide-react/icons/thermometer'
import TreePalm from 'lucide-react/icons/tree-palm'
import { type MouseEvent, type ReactNode, useState } from 'react'
import { HOUR_MS, timeLabel } from '../../../../shared/days.ts'
import { calendarDayLabel, rangeHolds } from '../../../../shared/time/calendar-days.ts'
import { WORK_LOCATION_GLYPH } from '../../../../shared/time/work-location.ts'
import { type CalendarLayers, localMidnight } from '../../../domains/calendar/index.ts'
import { Button, classNames } from '../../../ground/ui/controls/index.ts'
import { Menu, MenuItem, MenuTitle, Popover, usePopover } from '../../../ground/ui/overlay/index.ts'
import { paint } from '../views/bars.tsx'
import { dotted } from '../views/words.ts'
import type { LayerOffer } from './layers.ts'
import styles from './page.module.css'
import type { Calendar, QuickSpot } from './use-calendar.ts'

const MENU_GAP = 6
/**
 * The local hour at which an event starts when a whole day was pressed and no time is known.
 */
const USUAL_START_HOUR = 9

/**
 * Ties each layer to the name of the paint for its swatch in the menu. The names differ for some
 * layers, such as timeOff and leave.
 */
const LAYER_PAINT = {
  hours: 'hours',
  timeOff: 'leave',
  events: 'event',
  out: 'out',
  holidays: 'holiday',
  work: 'home',
} as const

interface LayersMenuProps {
  offers: readonly LayerOffer[]
  layers: CalendarLayers
  onToggle(name: keyof CalendarLayers): void
  note?: ReactNode
}

export function CalendarLayersMenu({ offers, layers, onToggle, note }: LayersMenuProps) {
  const { trigger, popover } = usePopover()
  // Remembers how the menu was last opened, as the popover takes the focus by itself only after a
  // press by keyboard.
  const [byKeyboard, setByKeyboard] = useState(false)
  // Counts only layers that are offered, so one that is switched off but can't be seen in the menu
  // doesn't show in the number. With five offers and two of them off, the button reads “Layers · 2
  // off”.
  const off = offers.filter(({ name }) => !layers[name]).length
  const name = off > 0 ? `Layers, ${off} off` : 'Layers'
  const toggle = (event: MouseEvent) => {
    // A click made with Enter or Space has a detail of 0, and one made with a pointer counts its
    // presses from 1. It is noted before the trigger opens the popover, so both land in one draw.
    setByKeyboard(event.detail === 0)
    trigger.onClick(event)
  }
  return (
    <>
      <Button
        {...trigger}
        type="button"
        className={classNames('small', styles.toggle, off > 0 && styles.someOff)}
        title={name}
        aria-label={name}
        onClick={toggle}
      >
        <Layers className="icon s" aria-hidden />
        <span className={styles.words}>Layers{off > 0 && ` · ${off} off`}</span>
        <ChevronDown className="icon xs" aria-hidden />
      </Button>
      <Popover {...popover} className={styles.layers} aria-label="Layers" gap={MENU_GAP} autoFocus={byKeyboard}>
        <p className={styles.heading} aria-hidden>
          Layers
        </p>
        {offers.map(({ name, label, sub }) => (
          <label key={name} className="check">
            <input type="checkbox" checked={layers[name]} onChange={() => onToggle(name)} />
            <i {...paint(LAYER_PAINT[name], styles.swatch)} />
            {label} {sub && <small className="cut">{sub}</small>}
          </label>
        ))}
        {note}
      </Popover>
    </>
  )
}

interface NewEntry {
  label: string
  icon?: LucideIcon
  lead?: string
  onSelect(): void
}

/**
 * Makes a one-hour event from a spot: a slot pressed at 14:00 gives 14:00 to 15:00, and a day
 * pressed without a time gives 9:00 to 10:00. Setting the hour on the local date, and not adding
 * nine hours to midnight, keeps it at 9:00 on days when the clocks change.
 */
function eventSeed({ day, startsAt = new Date(localMidnight(day)).setHours(USUAL_START_HOUR) }: QuickSpot) {
  return { startsAt, endsAt: startsAt + HOUR_MS }
}

/** What the person may create: anything, or only what belongs on the pressed spot. */
function newEntries(calendar: Calendar, spot?: QuickSpot): NewEntry[] {
  const { isCompany, actions, panel, work } = calendar
  // Without a spot the work entry is about today, and it is offered only if that day lies within
  // the window that can be read.
  const day = spot?.day ?? calendar.paging.todayKey
  const entries: (NewEntry | false)[] = [
    isCompany && { label: 'Time off', icon: TreePalm, onSelect: () => calendar.ask.open(spot?.day) },
    actions.canManageEvents && {
      label: 'Event',
      icon: CalendarPlus,
      // Without a spot this passes undefined, and no time is proposed from here.
      onSelect: () => actions.startCreate(spot && eventSeed(spot)),
    },
    !spot &&
      calendar.sick.enabled && {
        label: 'Report sick',
        icon: Thermometer,
        onSelect: () => panel.request({ kind: 'mytime' }),
      },
    work.read.enabled &&
      rangeHolds(work.read.window, day) && {
        label: 'Where I work',
        lead: WORK_LOCATION_GLYPH.home,
        // Opens the person's own places, also while another member's calendar is edited.
        onSelect: () => panel.request({ kind: 'work', userId: calendar.self.id, day }),
      },
    !spot &&
      calendar.patternsOffered && {
        label: 'My usual week',
        icon: Repeat,
        onSelect: () => panel.request({ kind: 'workPattern' }),
      },
  ]
  return entries.filter((entry) => entry !== false)
}

/**
 * The label serves as key and as content, so two entries of one menu may not share a label.
 */
const Entries = ({ entries }: { entries: readonly NewEntry[] }) =>
  entries.map(({ label, ...entry }) => (
    <MenuItem key={label} {...entry}>
      {label}
    </MenuItem>
  ))

/**
 * With no entries this gives false, for which React draws nothing, and the button and its popover
 * aren't mounted at all.
 */
export function CalendarNewMenu({ calendar }: { calendar: Calendar }) {
  const entries = newEntries(calendar)
  return entries.length > 0 && <NewButton entries={entries} />
}

function NewButton({ entries }: { entries: readonly NewEntry[] }) {
  const { trigger, popover } = usePopover('menu')
  return (
    <>
      <Button {...trigger} type="button" variant="primary">
        <Plus className="icon s" aria-hidden />
        New
      </Button>
      <Menu {...popover} aria-label="New" placement="bottom-start" gap={MENU_GAP} menuRevision={entries.length}>
        <Entries entries={entries} />
      </Menu>
    </>
  )
}

/**
 * Opens at the pressed point and not from a button, so it has no trigger: it is there for as long
 * as the page draws it, and closing it forgets the spot.
 */
export function QuickCreateMenu({ calendar, spot }: { calendar: Calendar; spot: QuickSpot }) {
  // Compared with undefined, since 0 is a number too and would pass for no time in a plain truth
  // test.
  const time = spot.startsAt === undefined ? undefined : timeLabel(spot.startsAt)
  const when = dotted(calendarDayLabel(spot.day, calendar.paging.todayKey), time)
  return (
    <Menu anchor={spot.anchor} aria-label={`Add on ${when}`} placement="bottom-start" onClose={calendar.quick.close}>
      <MenuTitle>{when}</MenuTitle>
      <Entries entries={newEntries(calendar, spot)} />
    </Menu>
  )
}
