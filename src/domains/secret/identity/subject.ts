import type { SyncCore } from './core.ts'

/** A part of the controller that remembers something between steps. */
export abstract class Subject {
  protected readonly sync: SyncCore

  constructor(sync: SyncCore) {
    this.sync = sync
  }
}
