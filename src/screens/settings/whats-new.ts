// The release notes. Not built yet: they never open.
import { laterScreen, notBuilt } from '../../ground/state/later.ts'

export interface WhatsNewEntry {
  version: string
  date: string
  /** Chat markdown. */
  body: string
}

export interface WhatsNewApi {
  open: boolean
  entries: readonly WhatsNewEntry[]
  /** Releases after this version are marked as new. */
  highlightSince: string | null
  /** They open by themselves after an update. */
  autoShow: boolean
  setAutoShow(autoShow: boolean): void
  show(): void
  close(): void
}

const NONE: WhatsNewApi = {
  open: false,
  entries: [],
  highlightSince: null,
  autoShow: false,
  setAutoShow: notBuilt,
  show: notBuilt,
  close: notBuilt,
}

export const useWhatsNew = (): WhatsNewApi => NONE

export const WhatsNewModal = laterScreen<
  Pick<WhatsNewApi, 'entries' | 'highlightSince' | 'autoShow'> & { onSetAutoShow(on: boolean): void; onClose(): void }
>()
