import { type Context, createContext, useContext, useEffect } from 'react'
import type { ChatMessage, ClientFrame, ServerFrame } from '../../../shared/frames/index.ts'
import type { OutboxEntry } from '../../../shared/outbox.ts'
import { useLatest } from '../state/latest.ts'
import { type Source, useSelected, withActions } from '../state/source.ts'
import { useOnce } from '../state/store.ts'
import type { SettingOf } from './revision.ts'

/** Answers whether the frame was written to an open socket just now; otherwise it was queued, dropped or refused. */
export type Send = (frame: ClientFrame) => boolean

/** One domain's state, kept in step with the gateway. None of its members ever changes. */
export interface Slice<Api> {
  api: Source<Api>
  handle(frame: ServerFrame): void
  reset(): void
  /** The stored queue was taken up again after a start. */
  restoreOutbox?(entries: readonly OutboxEntry[]): void
  /** These frames were given up and will never be sent. */
  outboxDropped?(entries: readonly OutboxEntry[]): void
  /** For the settings that this slice holds. */
  settingOf?: SettingOf
  /** Whether `refusal` says that what the frame asks for is already so. */
  isDone?(frame: ClientFrame, refusal: string): boolean
  /** The message as it is held here, if it is. */
  messageOf?(messageId: string): ChatMessage | undefined
}

/** A slice without React: a store, actions that never change, and the handlers. */
interface SliceCore<State, Actions> extends Omit<Slice<unknown>, 'api'> {
  state: Source<State>
  actions: Actions
  /** Starts timers and the like; returns the function that stops them. */
  start?(): (() => void) | undefined
}

/** Makes the core once and runs it while mounted. The core gets a function that returns the latest `options`. */
export function useSlice<Options, State extends object, Actions extends object, Core>(
  options: Options,
  create: (options: () => Options) => Core & SliceCore<State, Actions>,
) {
  const latest = useLatest(options)
  const slice = useOnce(() => {
    const core = create(() => latest.current)
    return { ...core, api: withActions<State, Actions>(core.state, core.actions) }
  })
  useEffect(() => slice.start?.(), [slice])
  return slice
}

type DomainContext<Api> = Context<Source<Api> | null>

/** The context that holds a slice's `api`. `hookName` appears in the error for a missing provider. */
export const domainContext = <Api>(hookName: string): DomainContext<Api> =>
  Object.assign(createContext<Source<Api> | null>(null), { displayName: hookName })

/** A domain's source, for handlers that call `get()`. It never redraws the component. */
export function useDomain<Api>(context: DomainContext<Api>): Source<Api> {
  const source = useContext(context)
  if (source === null) throw new Error(`${context.displayName} used outside <GatewayProvider>`)
  return source
}

/** Makes a domain's `use…Api(select)`. See `useSelected` for what a selector may return. */
export const selectorHook = <Api>(context: DomainContext<Api>) =>
  // biome-ignore lint/correctness/noComponentHookFactories: made once, when the domain's module is loaded
  function useApi<Part>(select: (api: Api) => Part): Part {
    return useSelected(useDomain(context), select)
  }
