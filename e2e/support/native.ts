// The desktop that the played native modules show a client.
import type { Client } from './client.ts'

export { PROGRAMS } from '../../runtime/native/programs.ts'

/** What remote control has injected, such as `move 700,400`, `left down 700,400`, `key 65 up` and `text a`. */
export const injectedInput = async ({ desk }: Client) => (await desk.record()).injected
