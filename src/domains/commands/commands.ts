import { createContext } from 'react'
import { inertSlice, type Slice, useDomain } from '../../ground/gateway/slice.ts'

/** Slash commands. Not built yet. */
export type CommandsApi = Record<never, never>

const NONE = inertSlice<CommandsApi>({})

export const useCommandSync = (_options: object): Slice<CommandsApi> => NONE

export const CommandsContext = createContext<CommandsApi | null>(null)
export const useCommandsApi = () => useDomain(CommandsContext, 'useCommandsApi')
