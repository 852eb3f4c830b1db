import type { GatewaySyncs } from '../ground/gateway/connection-host.ts'
import { guarded } from '../ground/gateway/guarded.ts'
import type { Slice } from '../ground/gateway/slice.ts'

/** All slices as the one that the connection talks to. */
export const fanOut = (slices: readonly Omit<Slice<unknown>, 'api'>[]): Omit<GatewaySyncs, 'secretCapabilities'> => ({
  handlers: slices.map((slice) => slice.handle),
  resets: slices.map((slice) => slice.reset),
  restoreOutbox(entries) {
    for (const slice of slices) guarded('restoring waiting sends', () => slice.restoreOutbox?.(entries))
  },
  outboxDropped(entries) {
    for (const slice of slices) guarded('marking dropped sends', () => slice.outboxDropped?.(entries))
  },
  settingOf: (...asked) => slices.map((slice) => slice.settingOf?.(...asked)).find(Boolean),
  isDone: (...asked) => slices.some((slice) => slice.isDone?.(...asked)),
  messageOf: (messageId) => slices.map((slice) => slice.messageOf?.(messageId)).find(Boolean),
})
