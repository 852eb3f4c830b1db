// Changing one's own name, number and bio.
import { isolate } from './bidi.ts'
import { DAY_MS, fullDate } from './days.ts'

export const DISCRIMINATOR_LEN = 4
export const MAX_BIO_LEN = 300
export const IDENTITY_CHANGE_COOLDOWN_DAYS = 30
export const IDENTITY_CHANGE_COOLDOWN_MS = IDENTITY_CHANGE_COOLDOWN_DAYS * DAY_MS

/** `discriminator` is given only when the number changes. */
export function identityChangeConfirmText(name: string, discriminator: string | undefined, now: number) {
  const until = fullDate(now + IDENTITY_CHANGE_COOLDOWN_MS)
  return {
    title: discriminator
      ? `Change your handle to ${isolate(name)}#${discriminator}?`
      : `Change your name to ${isolate(name)}?`,
    body: `You can’t change your name or #number again until ${until}. Friends who haven’t added you yet will need your new handle.`,
    confirmLabel: discriminator ? 'Change handle' : 'Change name',
  }
}
