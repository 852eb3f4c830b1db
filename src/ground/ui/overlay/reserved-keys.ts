// The keys that a global keybind has taken, so that a push-to-talk key never starts typing.
import { codeToVk } from '../../../../shared/key-codes.ts'

let reserved: ReadonlySet<number | undefined> = new Set()

export function setReservedKeybindVks(vks: readonly number[]): void {
  reserved = new Set(vks)
}

export const isReservedKeybindCode = (code: string): boolean => reserved.has(codeToVk(code))
