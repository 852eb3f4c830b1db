// A handle is a display name, "#" and four digits: Name#1234.

interface Handle {
  name: string
  discriminator: string
}

export const isDiscriminator = (text: string): boolean => /^\d{4}$/.test(text)

export function parseHandle(text: string): Handle | undefined {
  const sign = text.lastIndexOf('#')
  const name = text.slice(0, Math.max(sign, 0)).trim()
  const discriminator = text.slice(sign + 1).trim()
  return name && isDiscriminator(discriminator) ? { name, discriminator } : undefined
}

export const looksLikeHandle = (text: string): boolean => parseHandle(text) !== undefined

/** The same for every way to type one person's handle. */
export function handleKey(text: string): string | undefined {
  const handle = parseHandle(text)
  return handle && `${handle.name.toLowerCase()}#${handle.discriminator}`
}

export const senderTag = (discriminator?: string): string | undefined =>
  discriminator ? `#${discriminator}` : undefined
