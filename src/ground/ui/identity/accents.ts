const preset = <Id extends string>(id: Id, label: string, token: string = id) => ({
  id,
  label,
  grad: `var(--avatar-${token})`,
  flat: `var(--flat-${token})`,
})

/** The colours a person can choose for their avatar. The ids are stored and sent; the colours are design tokens. */
export const AVATAR_PRESETS = [
  preset('default', 'Auto', 'auto'),
  preset('violet', 'Violet'),
  preset('berry', 'Berry'),
  preset('rose', 'Rose'),
  preset('crimson', 'Crimson'),
  preset('sunset', 'Sunset'),
  preset('gold', 'Gold'),
  preset('forest', 'Forest'),
  preset('mint', 'Mint'),
  preset('ocean', 'Ocean'),
  preset('sky', 'Sky'),
  preset('slate', 'Slate'),
] as const

const [AUTO] = AVATAR_PRESETS
const presetOf = (id: string | null | undefined) => AVATAR_PRESETS.find((known) => known.id === id) ?? AUTO

export const avatarGrad = (id: string): string => presetOf(id).grad

function fnv1a(text: string): number {
  let hash = 2166136261
  for (let i = 0; i < text.length; i++) hash = Math.imul(hash ^ text.charCodeAt(i), 16777619)
  return hash >>> 0
}

/** The same seed has the same colour on every device. */
export function autoAvatarGrad(seed: string): string {
  const hue = fnv1a(seed || 'x') % 360
  return `linear-gradient(135deg, hsl(${hue} 68% 60%), hsl(${(hue + 26) % 360} 70% 50%))`
}

const SENDER_HUES = [264, 84, 12, 192, 336, 120, 228, 48, 156, 300]

/** The hue of a person's name where names are coloured. */
export const senderHue = (seed: string): number => SENDER_HUES[fnv1a(seed || 'x') % SENDER_HUES.length] ?? 0

/** The chosen colour, or for someone who chose none the automatic one of their id. */
export function resolveAvatarGrad(accent: string | null | undefined, seed: string): string {
  const chosen = presetOf(accent)
  return chosen === AUTO ? autoAvatarGrad(seed) : chosen.grad
}

/** The avatar's colour where no gradient can be drawn. */
export function resolveAvatarColor(accent: string | null | undefined, seed: string): string {
  const chosen = presetOf(accent)
  return chosen === AUTO ? `hsl(${((fnv1a(seed || 'x') % 360) + 13) % 360} 69% 55%)` : chosen.flat
}

/** Automatic blues and violets are too dark for dark letters. */
export function isDeepGrad(grad: string): boolean {
  const hue = Number(/hsl\((\d+)/.exec(grad)?.[1])
  return hue >= 206 && hue <= 270
}
