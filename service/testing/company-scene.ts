// A company with working time, on Monday 5 January 2026 at 10:00 in Amsterdam. Ada owns it, Hana is HR, Ben approves,
// Cy and Dee are plain members, Eve is a stranger. All work 9 to 17 on weekdays, and have 200 hours of leave.
import type { ServerFrame, ServerFrameOf, TimeClientFrame } from '../../shared/frames/index.ts'
import type { TestAccount } from '../index.ts'
import { answersTo } from './community-scene.ts'
import { scene } from './scene.ts'

const CLAIMS = {
  timeNotices: true,
  sickSteps: true,
  leaveCancels: true,
  sickReportNotices: true,
  leaveExpiryNotices: true,
} as const

export const AMSTERDAM = { zone: 'Europe/Amsterdam' }

type Body<Frame> = Frame extends unknown ? Omit<Frame, 'communityId'> : never

export type TimeBody = Body<TimeClientFrame>

/** The last frame of that type. */
export const lastOf = <Type extends ServerFrame['type']>(frames: ServerFrame[], type: Type) =>
  frames.findLast((frame): frame is ServerFrameOf<Type> => frame.type === type)

export async function companyScene(options?: Parameters<typeof scene>[0]) {
  const base = await scene(options)
  const { service, ada, ben } = base
  const [cy, dee, hana] = [service.createAccount('Cy'), service.createAccount('Dee'), service.createAccount('Hana')]
  const people = { memberIds: [cy.id, dee.id], approverIds: [ben.id], hrIds: [hana.id] }
  const company = service.createCompany(ada.id, { ...people, contract: AMSTERDAM })
  const { communityId } = company

  async function at(account: TestAccount) {
    const client = await base.device(account, CLAIMS)
    const ask = (...frames: TimeBody[]) => answersTo(client, ...frames.map((frame) => ({ ...frame, communityId })))
    const refusal = async (frame: TimeBody) => lastOf(await ask(frame), 'community-error')?.error
    return { ...client, ask, refusal }
  }

  /** Sets the time of day, as if the service had been off in between. */
  function goTo(moment: string) {
    base.clock.shiftTimeOfDay(Date.parse(moment) - base.clock.now())
    service.passTime()
  }

  const balance = (who: TestAccount, year?: string) => service.leaveBalance(communityId, who.id, year)
  const hoursOn = (who: TestAccount, dayKey: string) =>
    service.schedule(who.id, { fromDay: dayKey, toDay: dayKey })[0]?.days[0]?.blocks

  return { ...base, ...company, cy, dee, hana, at, goTo, balance, hoursOn }
}
