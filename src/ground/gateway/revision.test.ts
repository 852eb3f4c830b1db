/*
 * Checks, row by row, what becomes of a waiting change when the server's values have moved on
 * meanwhile. A row holds the waiting frame, the values seen when it was made, the values now, and
 * the frame that may still go. Null stands for nothing left to send.
 */
import { expect, test } from 'vitest'
import type { ClientFrame } from '../../../shared/frames/index.ts'
import { revised } from './revision.ts'

const inYard = { communityId: 'yard' }
const features = (...disabledFeatures: string[]): ClientFrame => ({
  type: 'community-update',
  ...inYard,
  disabledFeatures,
})
const role = (permissions: number): ClientFrame => ({
  type: 'community-role-update',
  ...inYard,
  roleId: 'crew',
  permissions,
})
const override = (allow: number, deny: number): ClientFrame => ({
  type: 'channel-set-override',
  ...inYard,
  channelId: 'slip',
  roleId: 'crew',
  allow,
  deny,
})
/**
 * The days are one value, not bits: 7 replaces 30 whole.
 */
const keptFor = (channelRetentionDays: number): ClientFrame => ({
  type: 'community-update',
  ...inYard,
  channelRetentionDays,
})
const bot: ClientFrame = { type: 'community-bot-install', ...inYard, botId: 'echo', permissions: 7 }

// Rights are compared bit by bit: 0b011 against the seen 0b001 adds only 0b010, which laid over
// 0b100 gives 0b110. In the first override row only deny 2 is new, so the others' deny 1 stays and
// the result is allow 0, deny 3.
test.each<[string, ClientFrame, before: object, now: object, ClientFrame | null]>([
  [
    'keeps the switches of others',
    features('reactions'),
    {},
    { disabledFeatures: ['invites'] },
    features('invites', 'reactions'),
  ],
  [
    'keeps what others switched on again',
    features('a', 'b'),
    { disabledFeatures: ['a'] },
    { disabledFeatures: undefined },
    features('b'),
  ],
  ['keeps the rights of others', role(0b011), { permissions: 0b001 }, { permissions: 0b100 }, role(0b110)],
  ['keeps the overrides of others', override(1, 2), { allow: 1, deny: 0 }, { allow: 0, deny: 1 }, override(0, 3)],
  [
    'gives way to another override of the same right',
    override(2, 0),
    { allow: 0, deny: 0 },
    { allow: 0, deny: 2 },
    null,
  ],
  ['adds no days up', keptFor(7), { channelRetentionDays: 30 }, { channelRetentionDays: 30 }, keptFor(7)],
  ['gives way to another number of days', keptFor(7), { channelRetentionDays: 30 }, { channelRetentionDays: 90 }, null],
  [
    'accepts that others chose the same',
    keptFor(7),
    { channelRetentionDays: 30 },
    { channelRetentionDays: 7 },
    keptFor(7),
  ],
  ['doesn’t bring a removed bot back', bot, { isInstalled: true, permissions: 3 }, { isInstalled: false }, null],
])('a change that waited %s', (_, frame, before, now, expected) => {
  expect(revised(frame, before, now)).toEqual(expected)
})
