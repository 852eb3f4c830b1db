// The fields that several frames share. What a sealed record must look like is judged where a refusal can be answered.
import type { RosterKeys, SecretCursor } from '../../shared/frames/index.ts'
import type { DeviceWrap, OwnedHkWrap } from '../../shared/secret/message/types.ts'
import { id, listOf, optional, shaped, text } from '../core/check.ts'

export const count = (value: unknown): value is number => Number.isSafeInteger(value) && Number(value) >= 0

export const cursor = optional((value): value is SecretCursor => id(value) || count(value))

export const ids = optional(listOf(id))

export const ROSTER_WRITE = { roster: text, sig: text, ref: optional(id) }

export const rosterKeys = optional(
  shaped<RosterKeys>({
    seals: listOf(shaped({ sdId: id, seal: text })),
    hkBundle: optional(text),
    openedRetained: ids,
  }),
)

export const SEALED = {
  header: text,
  ct: text,
  sig: text,
  wraps: listOf(shaped<DeviceWrap>({ sdId: id, wrap: text })),
  hkWraps: optional(listOf(shaped<OwnedHkWrap>({ userId: id, hkId: id, wrap: text }))),
}
