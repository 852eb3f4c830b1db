import { EventEmitter } from 'node:events'
import { whole } from './serve.ts'

export const serveEmitter = <T>(name: string, members: Partial<T>): T =>
  whole(name, Object.defineProperties(new EventEmitter().setMaxListeners(0), Object.getOwnPropertyDescriptors(members)))

/** The first argument of the platform's events. */
export function platformEvent<Details extends object>(details?: Details) {
  const event = {
    defaultPrevented: false,
    preventDefault: () => {
      event.defaultPrevented = true
    },
  }
  return Object.assign(event, details)
}

/** Raises an event that listeners may cancel, and tells whether none did. */
export function allowed(emitter: Pick<EventEmitter, 'emit'>, name: string): boolean {
  const event = platformEvent()
  emitter.emit(name, event)
  return !event.defaultPrevented
}
