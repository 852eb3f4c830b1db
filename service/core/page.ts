// The few pages that a person opens in a browser: the mailbox, and the pages that its mails link to.
import type { Reply } from './http.ts'

const STYLE = `
  :root { color-scheme: light dark; font: 16px/1.5 system-ui, sans-serif }
  body { max-width: 36rem; margin: 4rem auto; padding: 0 1rem }
  article { border-top: 1px solid #8884 }
  input, button { font: inherit; padding: 0.3rem 0.6rem }`

export const escapeHtml = (text: string): string => text.replace(/[&<>"']/g, (sign) => `&#${sign.charCodeAt(0)};`)

/** `content` is markup: whatever came from outside must have passed `escapeHtml`. */
export const page = (title: string, content: string, status = 200): Reply => ({
  status,
  headers: {
    'content-type': 'text/html; charset=utf-8',
    'content-security-policy':
      "default-src 'none'; style-src 'unsafe-inline'; form-action 'self'; frame-ancestors 'none'",
    'referrer-policy': 'no-referrer',
  },
  body: `<!doctype html><html lang="en"><title>${title} · Palvorin</title><style>${STYLE}</style>
<h1>${title}</h1>${content}</html>`,
})
