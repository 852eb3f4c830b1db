// What an AI can do with a token. No tool reads a message.
import { AI_CAP, aiPlaceKey } from '../../shared/ai.ts'
import { normaliseCustomStatus } from '../../shared/custom-status.ts'
import {
  addCalendarDays,
  type DayRange,
  dayCount,
  isCalendarDay,
  rangesOverlap,
} from '../../shared/time/calendar-days.ts'
import { calendarDayTs } from '../../shared/time/wall-clock.ts'
import { calendarDayInZone } from '../../shared/time/zones.ts'
import { accountOf, handleOf } from '../accounts/accounts.ts'
import { accessesOf } from '../communities/access.ts'
import { oneOf } from '../core/check.ts'
import type { Context } from '../core/context.ts'
import { callersOf, sendTo } from '../core/peers.ts'
import { canSee, type Event, eventsIn } from '../events/records.ts'
import { advertise, announcePresence, presenceOf } from '../friends/presence.ts'
import { changeSelf } from '../friends/profile.ts'
import { related } from '../friends/relations.ts'
import { scheduleOf } from '../time/my-schedule.ts'
import { refused } from './consent.ts'
import { placeAt } from './places.ts'
import { reachOf } from './reach.ts'
import { consentOf, type Token } from './records.ts'
import { write } from './sending.ts'
import { logUse, optionalArgument, type Tool, textArgument, tool } from './tool.ts'

const MAX_SCHEDULE_DAYS = 62
const PRESENCES = ['online', 'away', 'busy'] as const

/** The friends that the token was given. To the tool, the others don't exist. */
const friendsOf = (ctx: Context, { userId, recipients }: Token) =>
  related(ctx, userId, 'friend')
    .filter((id) => recipients?.includes(id) ?? true)
    .map((id) => accountOf(ctx, id))
    .map((account) => ({ id: account.id, name: account.displayName, tag: handleOf(account) }))

/**
 * Shared by send_dm and post_message.
 */
const body = textArgument('The text of the message.')

const sendDm = tool({
  name: 'send_dm',
  description: 'Send a direct message to a friend, marked as sent by AI. The first one is held until they allow it.',
  cap: AI_CAP.SEND_DM,
  takes: { to: textArgument('The friend’s name, or their tag such as "Ada#0042".'), body },
  run(ctx, token, args) {
    // Both sides are compared in lower case, so " ADA#0042" finds the friend whose tag is
    // "Ada#0042".
    const wanted = args.to.trim().toLowerCase()
    // The first two matches are enough to tell none, one and several apart. A friend whose name
    // and tag both match still counts once.
    const [friend, namesake] = friendsOf(ctx, token).filter(({ name, tag }) =>
      [name, tag].some((each) => each.toLowerCase() === wanted),
    )
    // An unknown name and a friend outside the token's recipients get the same answer, so the tool
    // can't tell that the friend exists.
    if (!friend) return refused('There is no friend of that name whom this token may message.')
    if (namesake) return refused('Several friends have that name. Use their tag.')
    return write(ctx, token, { kind: 'dm', userId: friend.id }, args.body)
  },
})

const listFriends = tool({
  name: 'list_friends',
  description: 'The names and tags of the friends, and whether each can be messaged.',
  cap: AI_CAP.SEE_FRIENDS,
  takes: {},
  run(ctx, token) {
    logUse(ctx, token, 'saw-friends')
    // The id is used to work out the reach and then left out: the tool addresses friends by name
    // or tag.
    return {
      friends: friendsOf(ctx, token).map(({ id, ...friend }) => ({ ...friend, reach: reachOf(ctx, token.userId, id) })),
    }
  },
})

const whoIsOnline = tool({
  name: 'who_is_online',
  description: 'Who is online, away or busy, among the friends who let this AI see it.',
  cap: AI_CAP.SEE_PRESENCE,
  takes: {},
  run(ctx, token) {
    const { userId } = token
    logUse(ctx, token, 'saw-presence')
    // The friend must be open to messages from this person's AI first. After that only an explicit
    // false for seePresence hides them, so a friend with no consent record is still shown.
    const friends = friendsOf(ctx, token)
      .filter(
        ({ id }) => reachOf(ctx, userId, id) === 'can_message' && consentOf(ctx, id, userId)?.seePresence !== false,
      )
      .map(({ id, ...friend }) => ({ ...friend, status: presenceOf(ctx, id, userId).status }))
    // An offline friend is left out just like one who withholds their presence, so this answer
    // doesn't tell the two apart.
    return { friends: friends.filter(({ status }) => status !== 'offline') }
  },
})

/** An all-day event is the same days for everyone: its instants are midnights in the zone of whoever made it. */
function timesWithin(range: DayRange, zone: string, { allDay, startDay, endDay, ...event }: Event) {
  // Days are compared with days, and the zone plays no part. An event marked all-day that lacks
  // either day falls through to the comparison of instants below.
  if (allDay && startDay && endDay) {
    return rangesOverlap(range, { fromDay: startDay, toDay: endDay }) && { allDay, startDay, endDay }
  }
  // The window ends where the day after the last one begins. For 1 May to 3 May it runs from the
  // start of 1 May to the start of 4 May in the person's zone, so the whole of the last day is
  // covered.
  const [from, to] = [calendarDayTs(range.fromDay, 0, zone), calendarDayTs(addCalendarDays(range.toDay, 1), 0, zone)]
  const [startsAt, endsAt] = [event.startsAt, event.endsAt].map((ts) => new Date(ts).toISOString())
  // An event that merely touches the window, ending as it opens or starting as it closes, is out.
  // The result is then false, which `ownEvents` turns into no entry.
  return event.endsAt > from && event.startsAt < to && { startsAt, endsAt }
}

/** Those that the person made or is invited to, unless they said no. Other people's answers are left out. */
function ownEvents(ctx: Context, userId: string, range: DayRange, zone: string) {
  return accessesOf(ctx, userId).flatMap((access) =>
    eventsIn(ctx, access.community.id).flatMap((event) => {
      // The person's own answer outweighs authorship: a maker who said no is left out, while a
      // maker who isn't among the attendees is kept.
      const own = event.attendees.find((attendee) => attendee.userId === userId)
      const takesPart = own ? own.rsvp !== 'no' : event.createdBy === userId
      // The tests run from left to right and stop at the first that fails, so times are worked out
      // only for events that the person takes part in and may see.
      const times = takesPart && canSee(ctx, access, event) && timesWithin(range, zone, event)
      return times ? { title: event.title, community: access.community.name, ...times } : []
    }),
  )
}

const getMySchedule = tool({
  name: 'get_my_schedule',
  description: 'The person’s own working hours, days off and events. A week from today, unless days are named.',
  cap: AI_CAP.SEE_SCHEDULE,
  takes: {
    from: optionalArgument(textArgument('The first day, as YYYY-MM-DD.')),
    to: optionalArgument(textArgument('The last day, as YYYY-MM-DD.')),
  },
  run(ctx, token, { from, to }) {
    // Comes before the calculations below, which need real calendar days.
    if ([from, to].some((day) => day !== undefined && !isCalendarDay(day))) return refused('Write days as YYYY-MM-DD.')
    const zone = accountOf(ctx, token.userId).schedulingZone ?? 'UTC'
    const fromDay = from ?? calendarDayInZone(ctx.clock.now(), zone)
    // Adding six gives seven days with both ends counted, such as 1 May to 7 May. If only `to` is
    // named, the range starts today, so a past `to` is refused below.
    const range = { fromDay, toDay: to ?? addCalendarDays(fromDay, 6) }
    // Days written as YYYY-MM-DD sort as text in the order of the calendar, so a plain comparison
    // finds a reversed range.
    if (range.toDay < fromDay || dayCount(fromDay, range.toDay) > MAX_SCHEDULE_DAYS) {
      return refused(`Ask for 1 to ${MAX_SCHEDULE_DAYS} days.`)
    }
    // Logged once the range is accepted, so a refused request leaves no entry for a look that
    // didn't happen.
    logUse(ctx, token, 'saw-schedule')
    return {
      ...range,
      zone,
      work: scheduleOf(ctx, token.userId, range),
      events: ownEvents(ctx, token.userId, range, zone),
    }
  },
})

const setStatus = tool({
  name: 'set_status',
  description: 'Set the person’s presence, their custom status, or both.',
  cap: AI_CAP.SET_STATUS,
  takes: {
    presence: optionalArgument({
      check: oneOf(...PRESENCES),
      schema: { type: 'string', enum: PRESENCES, description: 'How they are shown.' },
    }),
    text: optionalArgument(textArgument('The custom status. An empty text clears it.')),
  },
  run(ctx, token, { presence, text }) {
    const devices = callersOf(ctx, token.userId)
    // An empty text is a valid request, as it clears the status. That is why the text is compared
    // with undefined while the presence is only tested for being there.
    if (!presence && text === undefined) return refused('Name a presence or a text.')
    // Presence is set on connected devices, so at least one is needed; a text alone works without
    // any. The refusal comes before the first change, so a call that names both never sets just
    // the text.
    if (presence && devices.length === 0) return refused('The person is offline, so their presence can’t be set.')
    if (text !== undefined) {
      changeSelf(ctx, token, { customStatus: normaliseCustomStatus({ text, expiresAt: null }, ctx.clock.now()) })
      announcePresence(ctx, token.userId)
    }
    if (presence) {
      sendTo(ctx, token.userId, { type: 'ai-status', presence, tokenName: token.name })
      for (const device of devices) advertise(ctx, device, presence)
    }
    logUse(ctx, token, 'status-set')
    return { outcome: 'set' }
  },
})

const listPlaces = tool({
  name: 'list_places',
  description: 'The groups and channels in which this token may post.',
  cap: AI_CAP.POST,
  takes: {},
  run(ctx, token) {
    logUse(ctx, token, 'saw-places')
    // Places are stored as they were named, so each is looked up again now. One that can't be
    // found, or that doesn't allow AI, is left out. The id is the key that post_message matches.
    const places = token.places.flatMap((ref) => {
      const place = placeAt(ctx, token.userId, ref)
      return place?.allowsAi ? { id: aiPlaceKey(ref), kind: ref.kind, name: place.name } : []
    })
    return { places }
  },
})

const postMessage = tool({
  name: 'post_message',
  description: 'Post in a group or channel, marked as sent by AI.',
  cap: AI_CAP.POST,
  takes: { place: textArgument('An id from list_places.'), body },
  run(ctx, token, args) {
    // The given id is only compared with the keys of the token's own places, so a well-formed key
    // for another place finds nothing.
    const ref = token.places.find((place) => aiPlaceKey(place) === args.place)
    return ref ? write(ctx, token, ref, args.body) : refused('This token wasn’t given that place.')
  },
})

export const TOOLS: readonly Tool[] = [
  sendDm,
  listFriends,
  whoIsOnline,
  getMySchedule,
  setStatus,
  listPlaces,
  postMessage,
]
