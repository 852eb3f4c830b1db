import { createListeners } from './transport/listeners.ts'

const cleared = createListeners<[mediaId?: string]>('[direct] listener failed:')

export const onDirectPartialsCleared = cleared.subscribe

/** Tells direct transfers that what they had received so far is gone: of one item, or of all. */
export const notifyDirectPartialsCleared = cleared.notify
