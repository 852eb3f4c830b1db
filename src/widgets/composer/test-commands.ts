// Commands for the composer's tests and pictures.
import type { BotCommand } from '../../../shared/frames/index.ts'
import { slashEntriesForChannel } from '../../domains/commands/index.ts'

const ROLL: BotCommand = {
  name: 'roll',
  description: 'Throw a die',
  options: [
    { name: 'sides', description: 'How many it has', type: 'integer', required: true, min: 2, max: 100 },
    { name: 'note', description: 'What is at stake', type: 'string' },
  ],
}

const PLACES = [
  { name: 'Oslo', value: 'no' },
  { name: 'Den Helder', value: 'nl' },
]

const TIDE: BotCommand = {
  name: 'tide',
  description: 'The next high water',
  options: [{ name: 'place', description: 'The harbour', type: 'string', required: true, choices: PLACES }],
}

export const TEST_ENTRIES = slashEntriesForChannel(
  [
    { botId: 'dice', name: 'Dicer', commands: [ROLL, { name: 'flip', description: 'Toss a coin' }] },
    { botId: 'sea', name: 'The harbour master of the northern approaches', online: false, commands: [TIDE, ROLL] },
  ].map((bot) => ({ ...bot, commandChannelIds: ['talk'] })),
  'talk',
)
