// Standard base64, in which a placeholder travels.
const BASE64 = /^([A-Za-z0-9+/]*)=*$/

export const bytesToBase64 = (bytes: Uint8Array): string => btoa(String.fromCharCode(...bytes))

/** Null for anything else. The padding may be missing. */
export function base64ToBytes(text: string): Uint8Array | null {
  const digits = BASE64.exec(text)?.[1]
  if (digits === undefined || digits.length % 4 === 1) return null
  return Uint8Array.from(atob(digits), (char) => char.charCodeAt(0))
}
