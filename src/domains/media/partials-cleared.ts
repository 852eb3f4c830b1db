/** Tells direct transfers that what they had received so far is gone. Not built yet: there are none. */
export function notifyDirectPartialsCleared(): void {}
