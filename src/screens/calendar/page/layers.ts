// Which layers are offered to whom.
import { isolate } from '../../../../shared/bidi.ts'
import type { CalendarLayers } from '../../../domains/calendar/index.ts'

/**
 * Every layer switched on, whatever the community offers: what is really drawn is narrowed by
 * shownLayers.
 */
export const ALL_LAYERS: CalendarLayers = {
  hours: true,
  timeOff: true,
  events: true,
  out: true,
  holidays: true,
  work: true,
}

export interface LayerOffer {
  name: keyof CalendarLayers
  label: string
  sub?: string
}

interface LayerFacts {
  isCompany: boolean
  outOffered: boolean
  holidaysOffered: boolean
  workEnabled: boolean
}

/**
 * Lists the switches for the layers menu, in the order they are shown; a community that is no
 * company gets Events alone. While a member is edited, the notes under the labels tell whose
 * hours, holidays and places are meant, and that one's own time off is hidden. That note about
 * whose hours they are goes before the one that they are not set up.
 */
export function layerOffers(facts: LayerFacts, editedName: string | undefined, hoursUnset: boolean): LayerOffer[] {
  const { isCompany } = facts
  const whose = editedName && `${isolate(editedName)}’s`
  const offers: (LayerOffer | false)[] = [
    isCompany && { name: 'hours', label: 'Working hours', sub: whose ?? (hoursUnset ? 'not set up' : undefined) },
    isCompany && { name: 'timeOff', label: 'Time off', sub: whose && 'yours, hidden' },
    { name: 'events', label: 'Events' },
    isCompany && facts.outOffered && { name: 'out', label: 'Who’s out' },
    isCompany && facts.holidaysOffered && { name: 'holidays', label: 'Public holidays', sub: whose },
    isCompany && facts.workEnabled && { name: 'work', label: 'Where people work', sub: whose },
  ]
  // Offers whose condition failed stand in the list as false and are dropped here.
  return offers.filter((offer) => offer !== false)
}

/** What is drawn of the layers that are switched on. */
export const shownLayers = (layers: CalendarLayers, { isCompany, ...facts }: LayerFacts): CalendarLayers => ({
  events: layers.events,
  hours: isCompany && layers.hours,
  timeOff: isCompany && layers.timeOff,
  out: isCompany && layers.out,
  holidays: isCompany && facts.holidaysOffered && layers.holidays,
  work: isCompany && facts.workEnabled && layers.work,
})
