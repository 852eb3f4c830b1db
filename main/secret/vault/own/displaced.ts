// A displaced install saw its chain replaced by one that it couldn't authenticate, and set its AIK aside.
// Here it judges the pages that may be its real chain coming back.

import { acceptPinChange } from '../../../../shared/secret/pins/marks.ts'
import type { PageResult, RosterPage, RosterPin } from '../../../../shared/secret/pins/types.ts'
import { aikPub, deviceSecrets, listsIn, sdIdOf } from '../keys.ts'
import type { RetiredEntry, SecretAccountRecord } from '../record.ts'
import { burn, requestLists, retire, retirePending, stripRetired, takeRetired } from '../retired.ts'
import type { DisplacedEntry } from '../standing.ts'
import { settlePendingHks } from './settle-keys.ts'
import { askAgain, hasId, idsOf, isClean, isLinkedFrom, type OwnOutcome, walkOwn } from './walk.ts'

/**
 * The entry must be the very object that stands in record.retired. The helpers below find it by
 * reference, so a copy would match nothing and the record would keep the entry unchanged.
 */
interface Displaced {
  record: SecretAccountRecord
  entry: DisplacedEntry
  page: RosterPage
  now: number
}

const ownRequestsFor = ({ retired = [] }: SecretAccountRecord, aik: string) =>
  retired.filter((entry) => entry.pending && aikPub(entry.aikSk) === aik)

/**
 * Resumes from the pin and ownCarried that were set aside with the entry, because the record's own
 * pin may by now follow the foreign chain.
 */
const walkSetAside = ({ record, entry, page, now }: Displaced) =>
  walkOwn(record.userId, page, now, entry.pin, entry.ownCarried)

const ended = (record: SecretAccountRecord, { events }: PageResult): OwnOutcome => ({
  record,
  events,
  needMore: false,
  decertified: false,
})

const givenUp = ({ record, entry }: Displaced) => stripRetired(record, (other) => other === entry)

/**
 * Puts a new object in the entry's place, so the Displaced that was passed in no longer matches
 * the record that comes back.
 */
const withEntry = ({ record, entry }: Displaced, fields: Partial<RetiredEntry>): SecretAccountRecord => ({
  ...record,
  retired: record.retired?.map((other) => (other === entry ? { ...entry, ...fields } : other)),
})

const unburnt = (record: SecretAccountRecord, sdId: string): SecretAccountRecord => ({
  ...record,
  burnedSdIds: record.burnedSdIds?.filter((burnt) => burnt !== sdId),
})

/** The server may leave out the link of a request that this install signed itself. */
function withOwnLink({ record, entry, page }: Displaced, current: string): RosterPage {
  const sig = ownRequestsFor(record, current).find(({ link }) => link)?.link
  return page.link || !sig ? page : { ...page, link: { fromAikPub: aikPub(entry.aikSk), sig } }
}

function adoptOwnRequest(displaced: Displaced, request: RetiredEntry, pin: RosterPin): SecretAccountRecord {
  const { record, entry, now } = displaced
  const mine = sdIdOf(request)
  // The request may carry the id that was burnt at the displacement, so that id is cleared again,
  // and the interim device's secrets are retired. If the set-aside pin lists this device and a
  // phone, only the phone's id is burnt below.
  const next = retire(unburnt(takeRetired(givenUp(displaced), request), mine), deviceSecrets(record), now)
  const left = idsOf(entry.pin?.devices).filter((sdId) => sdId !== mine)
  return settlePendingHks({
    ...next,
    burnedSdIds: burn(next, left),
    ownPin: acceptPinChange(pin),
    aikReceivedAt: undefined,
    hk: entry.hk ?? next.hk,
    pendingHks: entry.pendingHks,
  })
}

/** The account left the displaced AIK by a verified link, so that AIK never comes back. */
function linkedHop(displaced: Displaced): OwnOutcome | null {
  const from = aikPub(displaced.entry.aikSk)
  if (displaced.page.link?.fromAikPub !== from) return null
  const walked = walkSetAside(displaced)
  const { pin } = walked
  if (!pin || !isLinkedFrom(pin, from)) return null
  // If the walk isn't clean or the pin lists no matching request, nothing is adopted: the entry is
  // given up all the same, and the new pin is merely recorded.
  const request = isClean(walked) && ownRequestsFor(displaced.record, pin.aikPub).find((own) => listsIn(pin, own))
  return ended(request ? adoptOwnRequest(displaced, request, pin) : { ...givenUp(displaced), ownPin: pin }, walked)
}

function restored({ record, entry, now }: Displaced, pin: RosterPin): SecretAccountRecord {
  const rest = { ...record, retired: record.retired?.filter((other) => other !== entry) }
  // The interim device is about to be replaced. A request of its own that lists it is retired
  // first, so that it isn't lost with the device.
  const settled = requestLists(rest, sdIdOf(rest)) ? retirePending(rest, now) : rest
  // The record fills gaps for the first three only. pendingHks and joinHk come from the entry
  // alone, even when it has none.
  const { seeds = record.seeds, hk = record.hk, anchor = record.anchor, pendingHks, joinHk } = entry
  const back = { ...unburnt(takeRetired(settled, entry), sdIdOf(entry)), ownPin: pin, seeds, hk, anchor }
  return settlePendingHks({ ...back, pendingHks, joinHk })
}

function realChain(displaced: Displaced): OwnOutcome | null {
  const { entry, page } = displaced
  const walked = walkSetAside(displaced)
  const { needMore } = walked
  const pin = walked.pin?.tampered ? null : walked.pin
  const sdId = sdIdOf(entry)
  // Has to be remembered over pages: once a page is walked, entry.pin is replaced, and the new pin
  // may no longer list the device.
  const listedAtStart = entry.listedAtStart || listsIn(entry.pin, entry)

  // An id among the removed settles it at once. Mere absence from the devices counts only at the
  // end of the walk, and only for a device that was listed when it began.
  if (pin && (hasId(pin.removed, sdId) || (!needMore && listedAtStart && !hasId(pin.devices, sdId)))) {
    return ended(givenUp(displaced), walked)
  }
  if (pin && needMore) return { ...ended(withEntry(displaced, { pin, ask: true, listedAtStart }), walked), needMore }
  if (entry.ask === false && page.more) return askAgain(withEntry(displaced, { ask: true }))
  return pin && listsIn(pin, entry) ? ended(restored(displaced, pin), walked) : null
}

/** Null when the page is left to the ordinary walk. */
export function judgeDisplaced(displaced: Displaced): OwnOutcome | null {
  const { entry, page } = displaced
  const current = page.current?.aikPub
  if (!current) return null
  if (current === aikPub(entry.aikSk)) return realChain(displaced)
  const hopped = linkedHop({ ...displaced, page: withOwnLink(displaced, current) })
  // A foreign chain is put off once. Its first page sets ask to false and is asked for again; the
  // second finds ask false and, without a link, goes to the ordinary walk.
  if (hopped || entry.ask === false) return hopped
  return askAgain(withEntry(displaced, { ask: false }))
}
