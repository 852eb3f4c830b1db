// A wish to see the pending requests. It outlives the friends page, which honours it when it next shows.
import { createStore } from '../../ground/state/store.ts'

const requested = createStore(false)

export const requestFriendsPending = (): void => requested.set(true)
export const clearFriendsPending = (): void => requested.set(false)
export const friendsPendingRequested = requested.get
export const subscribeFriendsPending = requested.subscribe
