// The service sends no real mail: it lists its mails on a page that only this machine can open.
import type { Context } from '../core/context.ts'
import type { Domain } from '../core/domain.ts'
import { get } from '../core/http.ts'
import { escapeHtml, page } from '../core/page.ts'
import { dropOldest, transientTable } from '../store/table.ts'

interface Mail {
  to: string
  subject: string
  link: string
  sentAt: number
}

const MAX_MAILS = 100

// The links are secrets, so mails never reach the disk.
const mails = transientTable<Mail>()

/** Oldest first. */
export const allMails = (ctx: Context): Mail[] => [...mails(ctx).values()]

export function sendMail(ctx: Context, mail: Omit<Mail, 'sentAt'>): void {
  mails(ctx).set(mail.link, { ...mail, sentAt: ctx.clock.now() })
  dropOldest(mails(ctx), () => mails(ctx).size > MAX_MAILS)
}

const drawMail = ({ to, subject, link, sentAt }: Mail) => `<article>
<h2><a href="${escapeHtml(link)}">${escapeHtml(subject)}</a></h2>
<p>To ${escapeHtml(to)}, ${new Date(sentAt).toLocaleString()}</p></article>`

export const mailbox: Domain = {
  routes: [get('/mailbox', (ctx) => page('Mailbox', allMails(ctx).reverse().map(drawMail).join('') || 'No mail yet.'))],
}
