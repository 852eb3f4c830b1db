import type { HistoryKeyRing } from '../../../../shared/secret/history/types.ts'

const union = (first: readonly string[], second: readonly string[]) => [...new Set([...first, ...second])]

/** A pass works on a copy, while the stored ring may move on. No key is lost, and the stored current key stays. */
export function mergeRing(stored: HistoryKeyRing, pass: HistoryKeyRing): HistoryKeyRing {
  const current = stored.current ?? pass.current
  const keys = { ...pass.cache, ...stored.cache, ...(pass.current && { [pass.current.hkId]: pass.current.sk }) }
  return {
    current,
    cache: Object.fromEntries(Object.entries(keys).filter(([hkId]) => hkId !== current?.hkId)),
    opened: { ...stored.opened, ...pass.opened },
    tried: { ...stored.tried, ...pass.tried },
    judgedPublisher: union(stored.judgedPublisher, pass.judgedPublisher),
    acked: union(stored.acked, pass.acked),
  }
}
