export { botDisplayLabel } from '../communities/index.ts'
export { type BotsApi, BotsContext, useBotSync, useBotsApi } from './bots.ts'
export { CommandsContext, type InvokeOutcome, useCommandSync, useCommandsApi } from './commands.ts'
export { type PickerRow, type SlashEntry, slashEntriesForChannel } from './entries.ts'
export { commandUsage } from './labels.ts'
export type { ArgSlot } from './parse.ts'
export type { CommandStatus } from './statuses.ts'
export {
  type ArgsView,
  type ChoiceRow,
  type PickView,
  SLASH_NONE,
  type SlashBinding,
  type SlashView,
  slashApplyChoice,
  slashPicksOnSubmit,
  slashPickText,
  slashView,
} from './view.ts'
