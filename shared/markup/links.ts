const SAFE_URL = /^(?:https?|mailto):/i
const WEB_URL = /^https?:/i
const HAS_SCHEME_OR_RELATIVE = /^(?:\/\/|[a-z][a-z\d+.-]*:)/i
const SCHEME_PREFIX = /^[a-z][a-z\d+.-]*:\/\//i

export const isWebLink = (href: string): boolean => WEB_URL.test(href)

export const linkWarning = (host: string): string => ` (⚠ goes to ${host})`

/** `address` has no scheme. `host` includes the port, `hostname` doesn't. */
function splitAuthority(address: string) {
  const authority = address.split(/[/?#]/, 1)[0] ?? ''
  const userinfo = authority.slice(0, authority.lastIndexOf('@') + 1)
  const host = authority.slice(userinfo.length).toLowerCase()
  if (!host) return undefined
  const nameEnd = host.startsWith('[') ? host.indexOf(']') + 1 : host.indexOf(':')
  return {
    userinfo,
    host,
    hostname: nameEnd > 0 ? host.slice(0, nameEnd) : host,
    rest: address.slice(authority.length),
  }
}

/** The address to link to, or "" for one that must not become a link. */
export function urlTransform(address: string): string {
  if (SAFE_URL.test(address)) return address
  const parts = HAS_SCHEME_OR_RELATIVE.test(address) ? undefined : splitAuthority(address)
  if (!parts?.hostname.includes('.')) return ''
  return `https://${parts.userinfo}${parts.host}${parts.rest.startsWith('/') ? '' : '/'}${parts.rest}`
}

const withoutWww = (host: string) => host.replace(/^www\./, '')

/** The host that a text names to a reader, if it looks like an address at all. */
export function hostOf(text: string): string | undefined {
  const trimmed = text.trim()
  const parts = /\s/.test(trimmed) ? undefined : splitAuthority(trimmed.replace(SCHEME_PREFIX, ''))
  return parts?.hostname.includes('.') ? withoutWww(parts.host) : undefined
}

/** Where a browser goes. It also follows "https:evil.example", "http://2130706433" and "https://evil.example\@bank". */
const browserUrlOf = (href: string) => (isWebLink(href) && URL.canParse(href) ? new URL(href) : undefined)

/** What Unicode lists as looking like a full stop, without the digits. */
const LOOKS_LIKE_DOT = /[\u0701\u0702\u2024\ua4f8\ua60e\u{10a50}\u{1d16d}]/gu

/** Invisible letters, and a blank that is too narrow to be seen. Those that turn the direction stay, and are no host's. */
const UNSEEN = /\u200a|(?!\p{Bidi_Control})\p{Default_Ignorable_Code_Point}/gu
/** Shows letters in the wrong order, which no honest words need. */
const TURNS_LETTERS = /[\u202d\u202e]/
const BEGINS_ADDRESS = /^(?:https?:\/\/|www\.)/i

/** The hosts that words name to the eye: "(https://a.example)" names one, "see a.example" and "#1.2" don't. */
function hostsNamedIn(words: string): string[] {
  const read = words.replace(UNSEEN, '').replace(LOOKS_LIKE_DOT, '.').trim().split(/\s+/)
  return read.flatMap((word) => {
    const address = word.replace(/^[^\p{L}\p{N}]+|[^\p{L}\p{N}]+$/gu, '')
    const isAlone = read.length === 1 && (word.startsWith(address) || /\.\p{L}/u.test(address))
    return ((isAlone || BEGINS_ADDRESS.test(address)) && hostOf(address)) || []
  })
}

/** "https://bank.example@evil.example" goes to evil.example. An escape may stand for another dot, or for a slash. */
const hidesHost = ({ username, password }: URL) => /[.%]/.test(username + password)

/** The host that a link goes to, when its words or its own beginning name another. */
export function deceptiveLinkHost(words: string, href: string): string | undefined {
  const url = browserUrlOf(href)
  const real = url ? withoutWww(url.host) : hostOf(href)
  if (url && hidesHost(url)) return real
  if (!real) return undefined
  // One host has several spellings: with its default port, or with letters beyond ASCII.
  function isReal(named: string) {
    const spelled = browserUrlOf(`${WEB_URL.exec(href)?.[0]}//${named}`)
    return named === real || (spelled !== undefined && withoutWww(spelled.host) === real)
  }
  return TURNS_LETTERS.test(words) || !hostsNamedIn(words).every(isReal) ? real : undefined
}
