import type { DmCore } from './core.ts'

/** A part of the controller that remembers something until the sign-in ends. */
export abstract class Subject {
  protected readonly dms: DmCore

  constructor(dms: DmCore) {
    this.dms = dms
  }
}
