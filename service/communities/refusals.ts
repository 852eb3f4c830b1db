import { refusalRef } from '../../shared/communities/refusals.ts'
import { MAX_CHANNEL_TOPIC_LEN, MAX_COMMUNITY_NAME_LEN } from '../../shared/limits.ts'
import { MAX_EVENT_INVITEES, MAX_EVENT_TITLE_LEN } from '../../shared/time/limits.ts'
import type { Caller } from '../core/peers.ts'

/** The client shows these as they are. */
export const REFUSALS = {
  outsider: "You're not in this community.",
  noRight: "You don't have permission to do that.",
  notOwner: "Only the community's owner can do that.",
  roleRank: 'You can only do that with roles below your highest role.',
  memberRank: 'You can only do that to members below your highest role.',
  notGrantable: 'You can only give or take permissions that you hold yourself.',
  managedRole: "That can't be done with @everyone.",
  notForChannels: "That permission can't be set for a channel.",
  notForBots: "A bot can't be given that permission.",
  noRole: 'That role no longer exists.',
  noChannel: 'That channel no longer exists.',
  noMember: "That person isn't in this community.",
  noBot: "That bot doesn't exist.",
  noInvite: "That invite doesn't exist.",
  staleOrder: 'The roles have changed in the meantime. Try again.',
  lastTextChannel: 'A community needs at least one text channel.',
  managerLoop: 'That person already reports to this member, directly or through others.',
  notCompany: 'Only a company has positions.',
  badName: `A name needs 1 to ${MAX_COMMUNITY_NAME_LEN} characters.`,
  badTopic: `A topic can have at most ${MAX_CHANNEL_TOPIC_LEN} characters.`,
  noEvent: 'That event no longer exists.',
  noSeries: "That event isn't part of a series that you can change.",
  offSchedule: 'The series no longer meets on that day.',
  badEventTitle: `An event's title needs 1 to ${MAX_EVENT_TITLE_LEN} characters.`,
  badEventTimes: "An event can't have those times.",
  badRepeat: "An event can't repeat like that.",
  tooManyInvitees: `An event can have at most ${MAX_EVENT_INVITEES} invitees.`,
  callClosed: "That event's call isn't open now.",
  callFull: 'That call is full.',
  badValue: "That value isn't allowed.",
} as const

export type Refusal = keyof typeof REFUSALS

/** `frame` as it arrived: the client finds the screen that waits for the answer by its type and its ids. */
export function refuse(caller: Pick<Caller, 'send'>, frame: Parameters<typeof refusalRef>[0], error: string): void {
  caller.send({ type: 'community-error', error, for: String(frame.type), ref: refusalRef(frame) })
}
