// A company with something in it, for the checks that look at whole screens.
import { DAY_MS, dayKey } from '../../shared/days.ts'
import type { RosterMember } from '../../shared/frames/index.ts'
import { PERM } from '../../shared/permissions.ts'
import { memberRow, openChannel, openCommunity } from './communities.ts'
import { expect } from './expect.ts'
import { sharedService } from './service.ts'
import { borrowSignedIn } from './shared-client.ts'
import { messageRow } from './thread.ts'

const LAST_WORDS = 'Then we are ready. Coffee’s on me.'

/** Mirel owns Tidewater Yard, and has #launch-day open. */
export async function mirelAtTheYard() {
  const service = await sharedService()
  const mirel = service.createAccount('Mirel')
  const yard = service.createCommunity(mirel.id, { name: 'Tidewater Yard', kind: 'company' })
  const hire = (name: string, title?: string) => {
    const { id } = service.createAccount(name)
    service.addMember(yard.id, id)
    if (title) service.setPosition(yard.id, id, { title })
    return id
  }
  const [hanne, ilvo, saskia] = [
    hire('Hanne', 'Yard manager'),
    hire('Ilvo', 'Lead shipwright'),
    hire('Saskia', 'Finisher'),
  ]
  const [priya, jonas, amadou] = [hire('Priya', 'Accounts'), hire('Jonas', 'Apprentice'), hire('Amadou')]
  const [teun, noor] = [hire('Teun', 'Rigger'), hire('Noor')]
  service.createRole(yard.id, { name: 'Office', color: 'ocean', memberIds: [mirel.id, priya] })
  service.createRole(yard.id, {
    name: 'Shipwrights',
    color: 'gold',
    permissions: PERM.ADMINISTRATOR,
    memberIds: [hanne, ilvo, teun],
  })
  service.updateCommunity(yard.id, { showOwnerCrown: true })
  service.installBot(yard.id, service.createBot(mirel.id, { name: 'Tally' }).botId)

  const add = (name: string, kind?: 'voice') => service.createChannel(yard.id, name, kind).id
  const [launch, floor, orders, accounts] = [add('launch-day'), add('yard-floor'), add('orders'), add('accounts')]
  service.setOverride(accounts, service.everyoneRole(yard.id).id, { deny: PERM.VIEW })
  const slipway = add('Slipway', 'voice')
  const mentions = [{ userId: mirel.id, name: 'Mirel' }]
  service.postInChannel(teun, floor, '@Mirel the crane is here', { mentions })
  service.postManyInChannel(priya, orders, 5)
  service.postInChannel(hanne, launch, 'Order of the day:\n1. Crane on site at seven\n2. In the water by **08:40**')
  const asked = service.postInChannel(saskia, launch, '@Mirel did the harbour office confirm the berth?', { mentions })
  service.postInChannel(mirel.id, launch, 'Berth 14, from Thursday noon.', { replyToId: asked.id })
  service.postInChannel(ilvo, launch, LAST_WORDS)

  const { page } = await borrowSignedIn(service, mirel)
  await openCommunity(page, 'Tidewater Yard')
  await openChannel(page, 'launch-day')
  await expect(messageRow(page, LAST_WORDS)).toBeVisible()
  await expect(memberRow(page, 'Noor')).toBeAttached()
  for (const id of [hanne, teun, priya]) service.joinVoice(slipway, id)

  const now = Date.now()
  const today: Record<string, Partial<RosterMember>> = {
    [saskia]: { status: 'busy', customStatus: { emoji: '🎨', text: 'Varnishing until four', expiresAt: null } },
    [priya]: { status: 'away' },
    [jonas]: { workingHours: { working: false } },
    [amadou]: {
      status: 'offline',
      absentUntil: { startsAt: now - DAY_MS, endsAt: now + DAY_MS, lastDay: dayKey(now) },
    },
    [noor]: { status: 'offline' },
  }
  const members = service
    .roster(yard.id)
    .map((member): RosterMember => ({ ...member, status: 'online', ...today[member.userId] }))
  service.faults.push({ type: 'community-roster', communityId: yard.id, members })
  await expect(memberRow(page, 'Jonas')).toHaveAccessibleName(/Outside working hours/)
  return { service, page, mirel, yard, launch }
}
