import { createHolds } from '../../ground/state/holds.ts'

const driving = createHolds()

/** Held while the person drives another computer, so that the window's own shortcuts leave the keys to it. */
export const holdRemoteControl = driving.hold

export const remoteControlActive = driving.held.get
