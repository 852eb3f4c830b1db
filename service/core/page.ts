// The few pages that a person opens in a browser: the mailbox, and the pages that its mails link to.
import type { Reply } from './http.ts'

/** In the client's colours. */
const STYLE = `
  :root {
    color-scheme: light dark;
    --line: light-dark(#c6ccd8, #3b414d);
    font: 15px/1.5 system-ui, sans-serif;
    color: light-dark(#191e29, #eaedf2);
    background: light-dark(#fff, #171b23);
  }
  body { max-width: 36rem; margin: 4rem auto; padding: 0 1rem }
  h1 { font-size: 1.6rem }
  h2 { font-size: 1.1rem }
  a { color: light-dark(#00638a, #6fc8f1) }
  code { overflow-wrap: anywhere }
  article { margin-top: 1.5rem; border-top: 1px solid var(--line) }
  input, button { padding: 0.4rem 0.8rem; border: 1px solid var(--line); border-radius: 8px; font: inherit; color: inherit }
  input { box-sizing: border-box; max-width: 100%; background: light-dark(#f1f4f8, #1f242e) }
  button { background: none; font-weight: 600; cursor: pointer }`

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
