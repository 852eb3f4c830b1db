/*
 * Plays server frames into the company's settings panes and checks what they send back and show.
 * `show` renders a pane over faked domains, plays the starting frames and empties the queue of
 * sent frames. A test then presses or types, takes the frame with `sent`, and answers it through
 * `hear`, mostly with the nonce of that frame. Taking a frame also removes it from the queue, so
 * the order of the calls matters. The clock is faked, so timeouts and reading pauses pass only
 * through `wait`.
 */
import { act, fireEvent, render, screen, within } from '@testing-library/react'
import type { ReactNode } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { memberOf } from '../../../shared/communities/test-records.ts'
import type {
  ClientFrame,
  HolidayCalendarsFrame,
  HolidayRuleRecord,
  MemberPosition,
  ServerFrame,
  WorkLimit,
} from '../../../shared/frames/index.ts'
import { playDomains } from '../../app/test-domains.tsx'
import { FIRM, FIRM_FRAMES } from '../../domains/time/test-company.ts'
import { ConfirmProvider } from '../../ground/ui/feedback/index.ts'
import { CommunityHolidaysSection } from './holidays/CommunityHolidaysSection.tsx'
import { CommunityOfficesSection } from './offices/CommunityOfficesSection.tsx'
import { WorkLimitField } from './offices/WorkLimitField.tsx'
import { CommunityOrgSection } from './org/CommunityOrgSection.tsx'
import { CommunityWorkingRulesSection } from './rules/CommunityWorkingRulesSection.tsx'
import { NEW_RULES } from './rules/rules-draft.ts'

const communityId = 'firm'
const FEATURES = { holidays: true, flexHours: true }
const button = (name: string | RegExp) => screen.getByRole('button', { name })
/**
 * The async `act` lets promises settle before the next line, such as the answer of a confirm
 * dialog, after which the handler goes on to send.
 */
const press = (name: string | RegExp) => act(async () => void fireEvent.click(button(name)))
/**
 * Replaces the field's whole value in one change event. The label must match exactly one field on
 * the screen; otherwise the query throws.
 */
const type = (label: string, value: string) => fireEvent.change(screen.getByLabelText(label), { target: { value } })
/**
 * Runs inside `act`, so that state set by a timer is drawn before the next line looks at the
 * screen.
 */
const wait = (ms: number) => act(() => void vi.advanceTimersByTime(ms))
/** A summary takes no press in its first half second. */
function confirmOnceRead() {
  wait(500)
  return press(/re-price leave$/)
}

/**
 * The firm's own frames are heard before the first render and the test's frames after it, so the
 * pane meets the latter as updates. The last step drops whatever was sent while mounting, and
 * `sent` then counts only what the test itself causes.
 */
function show(ui: ReactNode, ...frames: ServerFrame[]) {
  const played = playDomains({ connection: { features: FEATURES } })
  played.hear(...FIRM_FRAMES)
  const { rerender } = render(<ConfirmProvider>{ui}</ConfirmProvider>, { wrapper: played.wrapper })
  const setOnline = (authed: boolean) => played.play({ connection: { features: FEATURES, authed } })
  played.hear(...frames)
  played.takeSent()
  /** The one frame that was sent since the last call. */
  function sent(): ClientFrame & { nonce: string } {
    // No frame and two frames both throw, so each call also proves that the step before it sent
    // exactly once.
    const [frame, ...more] = played.takeSent()
    if (!frame || more.length > 0) throw new Error('expected one frame')
    // A frame without a nonce gets an empty one, so that callers can read `nonce` without
    // narrowing the type first.
    return { ...frame, nonce: ('nonce' in frame && frame.nonce) || '' }
  }
  return {
    ...played,
    sent,
    setOnline,
    // Wraps the next tree in the same provider. With another element at the root React would mount
    // the pane anew, and its draft would be lost.
    redraw: (next: ReactNode) => rerender(<ConfirmProvider>{next}</ConfirmProvider>),
  }
}

// Noon on 2 March 2026 in local time, as months count from 0 here. Tests rely on it where they
// expect month 3 or the year 2026 without having typed either.
beforeEach(() => void vi.useFakeTimers({ now: new Date(2026, 2, 2, 12) }))
afterEach(() => void vi.useRealTimers())

/**
 * The plain starting point: one calendar, which is also the default, and no days. Tests spread it
 * and replace only what they are about.
 */
const HOLIDAYS: HolidayCalendarsFrame = {
  type: 'holiday-calendars',
  communityId,
  calendars: [{ id: 'nl', name: 'Dutch' }],
  days: [],
  defaultCalendarId: 'nl',
}

/**
 * The server's answer to a change that would re-price leave. It must carry the nonce of the frame
 * it answers. Its 480 minutes are the 8 hours that the summary shows as "+8h for 2026".
 */
const impact = (nonce: string, fingerprint: string): ServerFrame => ({
  type: 'holiday-impact',
  communityId,
  nonce,
  requests: 1,
  people: 1,
  years: [{ leaveYear: '2026', deltaMinutes: 480 }],
  fingerprint,
})

test('a company day on approved leave takes two presses, and an edit between them starts over', async () => {
  const { hear, sent } = show(<CommunityHolidaysSection community={FIRM} />, HOLIDAYS)
  type('Name', 'Outing')
  await press('Add day')
  hear(impact(sent().nonce, 'first'))
  screen.getByText('This changes an approved leave request for 1 person: +8h for 2026.')
  type('Day of the month', '9')
  await press('Add day')
  const again = sent()
  // The edit has made the first summary stale, so this press asks again, without the fingerprint
  // of an impact that belonged to another day.
  expect(again).not.toMatchObject({ impactFingerprint: 'first' })
  hear(impact(again.nonce, 'second'))
  await confirmOnceRead()
  const confirmed = sent()
  // The month was never typed: 3 is the month of the faked clock. The fingerprint is that of the
  // second summary, the one that was on screen when the press came.
  expect(confirmed).toMatchObject({
    name: 'Outing',
    recurrence: { kind: 'fixed', month: 3, day: 9 },
    impactFingerprint: 'second',
  })
  // The echoed nonce tells the form that its own frame was applied, and only then is the name
  // expected to be empty.
  hear({ ...HOLIDAYS, appliedNonce: confirmed.nonce })
  expect(screen.getByLabelText('Name')).toHaveProperty('value', '')
})

const OUTING: HolidayRuleRecord = {
  id: 'outing',
  name: 'Outing',
  source: 'company',
  recurrence: { kind: 'fixed', month: 6, day: 5 },
}
/**
 * Called with no rules it gives the calendar an empty list, which is how a test plays the state
 * after a deletion.
 */
const withRules = (...rules: HolidayRuleRecord[]) => ({ ...HOLIDAYS, calendars: [{ id: 'nl', name: 'Dutch', rules }] })

test('a holiday rule is edited in its row, and deleted only after the question', async () => {
  const { hear, sent, takeSent } = show(<CommunityHolidaysSection community={FIRM} />, withRules(OUTING))
  await press('Edit Outing')
  // Nothing has been changed yet, so this save sends nothing. The editor stays open, as the next
  // lines still find its group.
  await press('Save')
  expect(takeSent()).toEqual([])
  const editor = within(screen.getByRole('group', { name: 'Edit Outing' }))
  // The rule is in June, which has 30 days, so day 31 holds the save back until the month becomes
  // July.
  fireEvent.change(editor.getByLabelText('Day of the month'), { target: { value: '31' } })
  await press('Save')
  expect(takeSent()).toEqual([])
  fireEvent.change(editor.getByLabelText('Month'), { target: { value: '7' } })
  await press('Save')
  const [edit, recurrence] = [sent(), { kind: 'fixed', month: 7, day: 31 } as const]
  expect(edit).toMatchObject({ type: 'holiday-rule-set', calendarId: 'nl', ruleId: 'outing', recurrence })
  hear({ ...withRules({ ...OUTING, recurrence }), appliedNonce: edit.nonce })
  // Once the edit lands, the focus goes back to the button that opened the editor, so a keyboard
  // user keeps their place in the list.
  expect(document.activeElement).toBe(button('Edit Outing'))

  await press('Delete Outing')
  await press('Cancel')
  expect(takeSent()).toEqual([])
  await press('Delete Outing')
  await press('Delete')
  // Yes to the question sends a first deletion. As approved leave depends on the day, the server
  // answers with an impact, and a second press has to confirm that with its fingerprint.
  hear(impact(sent().nonce, 'seen'))
  await confirmOnceRead()
  const deletion = sent()
  expect(deletion).toMatchObject({ type: 'holiday-rule-delete', ruleId: 'outing', impactFingerprint: 'seen' })
  hear({ ...withRules(), appliedNonce: deletion.nonce })
  screen.getByText('No company days yet.')
})

test('a new calendar takes the holidays of the region picked last, whichever answer comes last', async () => {
  const { hear, sent, takeSent, wrapper } = show(null)
  // Rendered apart from `show`, which empties the queue after mounting. Here the request that the
  // pane sends on mounting is needed, because its nonce goes into the answer with the countries.
  render(
    <ConfirmProvider>
      <CommunityHolidaysSection community={FIRM} />
    </ConfirmProvider>,
    { wrapper },
  )
  const preview = { type: 'holiday-template-preview', communityId } as const
  const nonce = takeSent().find((frame) => frame.type === 'holiday-template-preview-req')?.nonce ?? ''
  hear(HOLIDAYS, { ...preview, nonce, countries: [{ code: 'DE', name: 'Germany' }] })
  // Picks an option, checks that the request carries it, and returns the matching answer without
  // playing it, so that the test decides in which order the answers arrive.
  function pick(label: string, value: string, holiday: string) {
    type(label, value)
    const asked = sent()
    const rules = [{ templateKey: holiday, name: holiday, type: 'public', dayKeys: ['2026-10-03'] }]
    expect(Object.values(asked)).toContain(value)
    return { ...preview, nonce: asked.nonce, country: 'DE', rules }
  }
  await press('New calendar')
  const regions = [
    { code: 'BY', name: 'Bavaria' },
    { code: 'SN', name: 'Saxony' },
  ]
  hear({ ...pick('Start from a country', 'DE', 'Unity'), regions })
  // Saxony is asked for first and Bavaria last. Both answers are still out, so the press on
  // "Create calendar" below must send nothing.
  const [saxony, bavaria] = [pick('Region', 'SN', 'Repentance'), pick('Region', 'BY', 'Epiphany')]
  await press('Create calendar')
  expect(takeSent()).toEqual([])
  // Saxony's answer comes last but belongs to the earlier pick, so it must not replace Bavaria's
  // holidays. Neither answer carries `regions`, yet the list must go on offering them.
  hear({ ...bavaria, region: 'BY' }, { ...saxony, region: 'SN' })
  screen.getByRole('option', { name: 'Saxony' })
  await press('Create calendar')
  // The name was not typed; it is that of the picked country. Epiphany alone is chosen: neither
  // Saxony's holiday nor the one from the answer for the whole country is left.
  expect(sent()).toMatchObject({
    name: 'Germany',
    country: 'DE',
    region: 'BY',
    choices: [{ templateKey: 'Epiphany', recurrence: { kind: 'every' } }],
  })
})

test('Enter sends a rename once, and without an answer the list is read again', async () => {
  const { sent } = show(<CommunityHolidaysSection community={FIRM} />, HOLIDAYS)
  await press('Rename Dutch')
  type('New name for Dutch', ' Holland ')
  // The first Enter sends the trimmed name. The second Enter and the Escape come while the answer
  // is awaited; if either sent a frame, `sent` would throw.
  for (const key of ['Enter', 'Enter', 'Escape'])
    fireEvent.keyDown(screen.getByLabelText('New name for Dutch'), { key })
  expect(sent()).toMatchObject({ calendarId: 'nl', name: 'Holland' })
  // Ten seconds without an answer end the wait. The message points to the list, because silence
  // does not tell whether the rename was applied.
  wait(10_000)
  expect(screen.getByRole('alert').textContent).toMatch(/check the list/)
})

// The three editors are opened and changed first, and only then do the colleague's frames arrive.
// Each save must combine the fields edited here with the colleague's values for the rest.
test('an edit keeps what a colleague changed meanwhile in the same office, holiday rule or rule set', async () => {
  const offices = (zone: string): ServerFrame => ({
    type: 'work-offices',
    communityId,
    offices: [{ id: 'dock', name: 'Dock', zone }],
  })
  const flex = { ...NEW_RULES, id: 'flex', name: 'Flex' }
  const rules = (set: typeof flex): ServerFrame => ({
    type: 'working-rules',
    communityId,
    sets: [set],
    defaultId: null,
  })
  const { hear, sent, takeSent } = show(
    <>
      <CommunityOfficesSection community={FIRM} />
      <CommunityHolidaysSection community={FIRM} />
      <CommunityWorkingRulesSection community={FIRM} />
    </>,
    offices('Asia/Tokyo'),
    withRules(OUTING),
    rules(flex),
  )
  // Looks inside one named group, since the three panes on screen share labels such as "Name" and
  // "Save".
  const edit = (group: string, label: string, value: string) =>
    fireEvent.change(within(screen.getByRole('group', { name: group })).getByLabelText(label), { target: { value } })
  const save = (group: string) =>
    act(async () => void fireEvent.click(within(screen.getByRole('group', { name: group })).getByText('Save')))

  await press('Rename Dock')
  await press('Edit Outing')
  await press('Edit Flex')
  edit('Rename Dock', 'Name', 'Pier')
  edit('Edit Outing', 'Name for Outing', 'Picnic')
  edit('Edit Flex', 'Most blocks in a day', '3')
  const sunday = within(screen.getByRole('group', { name: 'Sun' }))
  fireEvent.click(sunday.getByLabelText('Only at set hours'))
  const recurrence = { kind: 'fixed', month: 7, day: 1 } as const
  // The colleague changes two plain fields and the window of weekday 2, while the edit here
  // changes the block limit and the window of weekday 0, Sunday.
  const theirs = { ...flex, flex: false, minBlockMinutes: 60, window: NEW_RULES.window.with(2, null) }
  hear(offices('Europe/Paris'), withRules({ ...OUTING, recurrence }), rules(theirs))
  // Drops whatever hearing those frames may have sent, so that the next `sent` sees the save
  // alone.
  takeSent()

  await save('Rename Dock')
  expect(sent()).toMatchObject({ name: 'Pier', zone: 'Europe/Paris' })
  await save('Edit Outing')
  const picnic = sent()
  expect(picnic).toMatchObject({ name: 'Picnic', recurrence })
  hear(impact(picnic.nonce, 'seen'))
  button(/re-price leave$/)
  // The rule changes again under an open summary. That impact was worked out for another state of
  // the rule, so its confirm button has to go.
  hear(withRules(OUTING))
  expect(screen.queryByRole('button', { name: /re-price leave$/ })).toBeNull()
  await save('Edit Flex')
  // The window is merged day by day: weekday 2 is null from the colleague and weekday 0 from this
  // edit. Taking either side's whole array would lose the other's day.
  const window = theirs.window.with(0, null)
  expect(sent()).toMatchObject({ flex: false, minBlockMinutes: 60, maxBlocksPerDay: 3, window })
})

test('offline nothing is sent that would overwrite a colleague’s change later', async () => {
  const sets = [{ ...NEW_RULES, id: 'flex', name: 'Flex' }]
  const { takeSent, setOnline } = show(
    <>
      <CommunityHolidaysSection community={FIRM} />
      <CommunityWorkingRulesSection community={FIRM} />
      <CommunityOrgSection community={FIRM} selfId="me" />
    </>,
    withRules(OUTING),
    { type: 'working-rules', communityId, sets, defaultId: null },
  )
  await press('Delete Outing')
  // The connection drops while the question is open, so the yes below is given offline and must
  // not send the deletion.
  setOnline(false)
  await press('Delete')
  await press('Make default: Flex')
  await press('Rename Dutch')
  type('New name for Dutch', 'Holland')
  fireEvent.keyDown(screen.getByLabelText('New name for Dutch'), { key: 'Enter' })
  await press("Edit Ann's position")
  type('Job title', 'Chief')
  fireEvent.keyDown(screen.getByLabelText('Job title'), { key: 'Enter' })
  expect(takeSent()).toEqual([])
  setOnline(true)
  await press('Save position')
  // Exactly one frame also proves that none of the offline presses was kept back and sent on
  // reconnecting. The position draft itself has survived the break.
  expect(takeSent()).toHaveLength(1)
})

test('a year that was added waits for a look, and a held one is written out with its impact', async () => {
  const calendar = { id: 'nl', name: 'Dutch', reviewYear: 2028, heldYear: 2029 }
  const days = [{ calendarId: 'nl', dayKey: '2028-04-27', name: 'King’s Day' }]
  const { hear, sent } = show(<CommunityHolidaysSection community={FIRM} />, {
    ...HOLIDAYS,
    calendars: [calendar],
    days,
  })
  // The pane opens on the clock's year, 2026, while the added day lies in 2028. "Show them" has to
  // move to that year before the day can be found.
  screen.getByText('No holidays in 2026 on this calendar.')
  await press('Show them')
  screen.getByText('King’s Day')
  await press('Looks right')
  const reviewed = sent()
  expect(reviewed).toMatchObject({ calendarId: 'nl', markReviewed: true })
  // The note goes because the calendar comes back without a `reviewYear`; the held year is still
  // there for the second half of the test.
  hear({ ...HOLIDAYS, calendars: [{ ...calendar, reviewYear: undefined }], days, appliedNonce: reviewed.nonce })
  expect(screen.queryByText(/were added to/)).toBeNull()

  await press('Write out 2029')
  hear(impact(sent().nonce, 'seen'))
  await confirmOnceRead()
  const written = sent()
  expect(written).toMatchObject({ calendarId: 'nl', writeHeldYear: true, impactFingerprint: 'seen' })
  hear({ ...HOLIDAYS, days, appliedNonce: written.nonce })
  expect(screen.queryByText(/are ready for/)).toBeNull()
})

test('a rule set in use stays, with the server’s reason in its row', async () => {
  const sets = [{ ...NEW_RULES, id: 'flex', name: 'Flex' }]
  const { hear, sent } = show(<CommunityWorkingRulesSection community={FIRM} />, {
    type: 'working-rules',
    communityId,
    sets,
    defaultId: null,
  })
  await press('Delete Flex')
  await press('Delete')
  // A refusal finds its row through `for`, the type of the refused frame, and `ref`, here the
  // nonce of the deletion.
  hear({ type: 'community-error', error: 'Contracts follow it.', for: 'working-rules-delete', ref: sent().nonce })
  expect(within(screen.getByRole('listitem')).getByRole('alert').textContent).toBe('Contracts follow it.')
})

test('a limit that is no number, or a name in use, holds a new set back', async () => {
  const rules = {
    type: 'working-rules',
    communityId,
    sets: [{ ...NEW_RULES, id: 'flex', name: 'Flex' }],
    defaultId: null,
  } satisfies ServerFrame
  const { hear, sent } = show(<CommunityWorkingRulesSection community={FIRM} />, rules)
  await press('New rule set')
  // "FLEX" clashes with the existing "Flex", as names are compared without regard to case.
  type('Name', 'FLEX')
  screen.getByText(/^There is already a rule set/)
  type('Name', 'Early')
  const blocks = screen.getByLabelText('Most blocks in a day')
  // `badInput` is how a browser reports text in a number field that is no number; the field's
  // `value` alone reads as empty then. It is set by hand here, and `configurable` lets the test
  // define it a second time below.
  Object.defineProperty(blocks, 'validity', { value: { badInput: true }, configurable: true })
  fireEvent.input(blocks)
  expect(button('Add rule set')).toHaveProperty('disabled', true)
  Object.defineProperty(blocks, 'validity', { value: { badInput: false } })
  fireEvent.input(blocks)
  await press('Add rule set')
  const frame = sent()
  expect(frame).toMatchObject({ ...NEW_RULES, name: 'Early' })
  hear({ ...rules, appliedNonce: frame.nonce })
  expect(document.activeElement).toBe(button('New rule set'))
})

test('an office loses its zone, and is deleted only after the question', async () => {
  const list = {
    type: 'work-offices',
    communityId,
    offices: [{ id: 'dock', name: 'Dock', zone: 'Asia/Tokyo' }],
  } satisfies ServerFrame
  const { hear, sent } = show(<CommunityOfficesSection community={FIRM} />, list)
  await press('Rename Dock')
  fireEvent.change(within(screen.getByRole('listitem')).getByLabelText('Time zone'), { target: { value: '' } })
  await press('Save')
  const renamed = sent()
  // The empty option goes out as an explicit null, which removes the zone; the untouched name is
  // sent along.
  expect(renamed).toMatchObject({ officeId: 'dock', name: 'Dock', zone: null })
  hear({ ...list, appliedNonce: renamed.nonce })
  expect(document.activeElement).toBe(button('Rename Dock'))

  await press('Delete Dock')
  await press('Keep it')
  await press('Delete Dock')
  await press('Delete')
  // "Keep it" must have sent nothing, or `sent` would find two frames here and throw.
  hear({ ...list, offices: [], appliedNonce: sent().nonce })
  screen.getByText(/^No office places yet/)
})

test('the limit follows a colleague’s change, but never over an edit', async () => {
  const field = (workLimit: WorkLimit) => <WorkLimitField community={{ ...FIRM, workLimit }} />
  const capped = (maxRemoteDays: number) => ({ maxRemoteDays, officeWeekdays: [], block: false })
  const { sent, redraw } = show(field(capped(1)))
  // Nothing has been edited yet, so the field takes over the new limit of 2 days. The 3 that
  // arrives after the clicks must not replace it, and the save therefore carries 2.
  redraw(field(capped(2)))
  for (const day of ['Friday', 'Monday']) fireEvent.click(screen.getByLabelText(day))
  redraw(field(capped(3)))
  await press('Save')
  // Friday was clicked before Monday, yet the weekdays go out in ascending order.
  const limit = { ...capped(2), officeWeekdays: [1, 5] }
  expect(sent()).toMatchObject({ limit })
  // No frame answers this save. The community coming back with the very limit that was sent is
  // what counts as saved.
  redraw(field(limit))
  screen.getByText('Saved.')
})

/**
 * Members are named by the keys, while `managerId` takes the name in lower case, such as "bob" for
 * Bob.
 */
const rosterWith = (positions: Record<string, MemberPosition>): ServerFrame => ({
  type: 'community-roster',
  communityId,
  members: Object.entries(positions).map(([name, position]) => memberOf(name, { position })),
})

test('reports stand under their manager, and a loop comes last, as not placed', () => {
  // Ann and Bob manage each other, so no path leads from either to the top. They must still be
  // listed, after everyone who has a place.
  const roster = rosterWith({ Me: {}, Ann: { managerId: 'bob' }, Bob: { managerId: 'ann' }, Cid: { managerId: 'me' } })
  show(<CommunityOrgSection community={FIRM} selfId="me" />, roster)
  expect(screen.getAllByRole('listitem').map((row) => row.textContent)).toEqual([
    'MMeYouMy contract',
    'CCidReports to MeContract',
    'AAnnNot placedContract',
    'BBobNot placedContract',
  ])
})

test('a position edit is freed by a refusal or by silence, and lands whatever else has changed', async () => {
  const { hear, sent } = show(<CommunityOrgSection community={FIRM} selfId="me" />)
  await press("Edit Ann's position")
  type('Department', ' ')
  await press('Save position')
  // Only the changed field is sent, and a blank text becomes null. The frame has no nonce of its
  // own: the empty one is added by `sent`, which is why the refusal below refers to the member's
  // id.
  expect(sent()).toEqual({
    type: 'community-member-position-set',
    communityId,
    userId: 'ann',
    department: null,
    nonce: '',
  })
  hear({ type: 'community-error', error: 'Not yours.', for: 'community-member-position-set', ref: 'ann' })
  expect(screen.getByRole('alert').textContent).toBe('Not yours.')
  await press('Save position')
  wait(10_000)
  expect(screen.getByRole('alert').textContent).toMatch(/^No answer/)
  await press('Save position')
  // The roster shows Ann without a department, as was asked, but with a new title too. The edit
  // must count as landed although the position differs elsewhere.
  hear(rosterWith({ Me: {}, Ann: { title: 'Chief' } }))
  expect(document.activeElement).toBe(button("Edit Ann's position"))
})
