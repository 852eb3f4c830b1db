// Mute and deafen.

export interface MicSwitches {
  /**
   * False while deafened, unless a caller builds the state by hand.
   */
  micOn: boolean
  deafened: boolean
  /** What undeafening returns to. */
  micWasOn: boolean
}

/**
 * Turning the mic on also undeafens; turning it off leaves deafened as it is.
 */
export const withMicOn = (now: MicSwitches, micOn: boolean): MicSwitches => ({
  micOn,
  deafened: now.deafened && !micOn,
  micWasOn: now.micWasOn,
})

/**
 * Toggling twice restores the mic: on becomes off with micWasOn true, then on again.
 */
export const withDeafenToggled = ({ micOn, deafened, micWasOn }: MicSwitches): MicSwitches =>
  deafened ? { micOn: micWasOn, deafened: false, micWasOn } : { micOn: false, deafened: true, micWasOn: micOn }
