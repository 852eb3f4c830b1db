// Every frame of company time passes through here.
import { needing } from '../communities/actors.ts'
import { refuse } from '../communities/refusals.ts'
import { catchUp } from './passing-time.ts'
import { colleagueFrom, type TimeAction } from './rights.ts'
import type { OfCompany } from './tables.ts'

const NOT_A_COMPANY = 'Only a company keeps working time.'

/** The handler of a frame for any member of a company, or for those who hold one of the bits. */
export const inCompany = <Fields>(needed: 'member' | number, action: TimeAction<Fields>) =>
  needing<Fields & OfCompany>(needed, (ctx, actor, frame) => {
    const asker = { ...colleagueFrom(ctx, actor), reply: actor.reply }
    const isCompany = actor.community.kind === 'company'
    if (isCompany) catchUp(ctx, actor.community)
    const refusal = isCompany ? action(ctx, asker, frame) : NOT_A_COMPANY
    if (refusal) refuse({ send: actor.reply }, frame, refusal)
  })
