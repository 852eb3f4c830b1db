import { createContext } from 'react'
import type { ServerFrame } from '../../../shared/frames/index.ts'
import { type Slice, useDomain } from '../../ground/gateway/slice.ts'
import { useSameRecord } from '../../ground/state/latest.ts'
import { type ByKey, withKey, without } from '../../ground/state/records.ts'
import { createStore, useOnce, useStore } from '../../ground/state/store.ts'

/** The edits that the server refused. Fetching the full text of long messages belongs here too, and isn't built yet. */
export interface LongTextApi {
  /** The reason, by message id, until the row has taken it up. */
  editRejections: ByKey<string>
  clearEditRejection(messageId: string): void
}

const NO_REJECTIONS: ByKey<string> = {}

function createLongTextSync() {
  const rejections = createStore(NO_REJECTIONS)
  return {
    rejections,
    clearEditRejection: (messageId: string) => rejections.set(without(rejections.get(), messageId)),
    handle(frame: ServerFrame) {
      if (frame.type !== 'message-edit-rejected') return
      rejections.set(withKey(rejections.get(), frame.messageId, frame.reason))
    },
    reset: () => rejections.set(NO_REJECTIONS),
  }
}

export function useLongTextSync(_options: object): Slice<LongTextApi> {
  const { rejections, clearEditRejection, ...slice } = useOnce(createLongTextSync)
  return { ...slice, api: useSameRecord({ editRejections: useStore(rejections), clearEditRejection }) }
}

export const LongTextContext = createContext<LongTextApi | null>(null)
export const useLongTextApi = () => useDomain(LongTextContext, 'useLongTextApi')
