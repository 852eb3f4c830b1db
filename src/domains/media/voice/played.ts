import { parseJson } from '../../../../shared/json.ts'
import { SK } from '../../../ground/prefs/index.ts'
import { createStore, type Store } from '../../../ground/state/store.ts'

const PLAYED_CAP = 2000

/** Neither call fails. */
export interface KeyValues {
  get(key: string): string | null
  set(key: string, text: string): void
}

/** The notes that were started on this device, oldest first. */
export class PlayedStore {
  readonly #kv: KeyValues
  readonly #ids: Store<ReadonlySet<string>>

  constructor(kv: KeyValues) {
    const stored = parseJson(kv.get(SK.voicePlayed) ?? '')
    const ids = Array.isArray(stored) ? stored.filter((id) => typeof id === 'string') : []
    this.#kv = kv
    this.#ids = createStore<ReadonlySet<string>>(new Set(ids.slice(-PLAYED_CAP)))
  }

  has = (mediaId: string) => this.#ids.get().has(mediaId)
  subscribe = (listener: () => void) => this.#ids.subscribe(listener)

  mark(mediaId: string) {
    if (this.has(mediaId)) return
    const ids = [...this.#ids.get(), mediaId].slice(-PLAYED_CAP)
    this.#kv.set(SK.voicePlayed, JSON.stringify(ids))
    this.#ids.set(new Set(ids))
  }
}
