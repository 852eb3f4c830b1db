import type { Frozen } from '../../store/frozen.ts'

/** As a client would hold it: a copy, without the fields that JSON leaves out. */
export const asSent = <Value>(value: Frozen<Value>): Value => JSON.parse(JSON.stringify(value))
