import { MAX_DISPLAY_NAME_LEN, MIN_DISPLAY_NAME_LEN } from '../../shared/limits.ts'
import { LINK_SCHEME } from '../../shared/product.ts'
import type { Reply } from '../core/http.ts'
import { escapeHtml, page } from '../core/page.ts'
import type { BotLogin } from './bots.ts'
import type { Bot } from './records.ts'

export const MAX_DESCRIPTION_LEN = 200

const TITLE = 'Developer portal'
const DOCS_LINK = '<p><a href="/developer/docs" target="_blank">Bot API documentation</a></p>'

export const SIGNED_OUT = page(TITLE, `<p>Open the portal from Palvorin: Settings › Developer.</p>${DOCS_LINK}`, 401)

export const BAD_NAME = `<p role="alert">A name needs ${MIN_DISPLAY_NAME_LEN} to ${MAX_DISPLAY_NAME_LEN} characters, and no “#”.</p>`

export const tokenNotice = ({ token }: BotLogin): string =>
  `<p role="status">Copy the bot’s token now; it isn’t shown again.<br><code>${token}</code></p>`

const hidden = (name: string, value: string) => `<input type="hidden" name="${name}" value="${escapeHtml(value)}">`

function drawBot({ id, name, description = '' }: Bot, pass: string) {
  const link = `${LINK_SCHEME}://bot/${id}`
  return `<article><h2 dir="auto">${escapeHtml(name)}</h2><p dir="auto">${escapeHtml(description)}</p>
<p>Install link: <a href="${link}">${link}</a></p>
<form method="post" action="/developer/new-token">${hidden('pass', pass)}${hidden('botId', id)}
<p><button>New token</button> <button formaction="/developer/delete">Delete for good</button></p></form></article>`
}

const createForm = (pass: string) => `<article><h2>New bot</h2>
<form method="post" action="/developer/create">${hidden('pass', pass)}
<p><label>Name<br><input name="name" maxlength="${MAX_DISPLAY_NAME_LEN}" required></label></p>
<p><label>Description<br><input name="description" maxlength="${MAX_DESCRIPTION_LEN}" size="40"></label></p>
<button>Create bot</button></form></article>`

export const botsPage = (own: Bot[], pass: string, notice = ''): Reply =>
  page(TITLE, notice + own.map((bot) => drawBot(bot, pass)).join('') + createForm(pass) + DOCS_LINK)

const FRAME_NOTES = {
  'hello {botToken}': 'First. Answered by bot-ready {botId} and community-list, which names your channels.',
  'channel-send {channelId, body, replyToId?, clientNonce?}': 'Needs “Send messages”. Refused by channel-rejected.',
  'channel-history-req {channelId, before?}': 'Needs “Read messages”, which also brings each new channel-message.',
  'channel-edit {messageId, newBody}, channel-delete-msg {messageId}': 'For your own messages.',
  'channel-react {messageId, emoji, add}': 'Needs “Add reactions”.',
  'channel-typing {channelId, isTyping}': 'Needs “Send messages”.',
  'avatar-upload-request {size, mime}, avatar-commit, avatar-clear':
    'Your picture. PUT it to the url of avatar-upload-grant {url, headers}, then commit.',
  'community-roster-req {communityId}': 'Needs “Read the member list”.',
  'commands-set {commands: [{name, description, options?: [{name, description, type, required?, choices?, min?, max?}]}]}':
    'Names in lower case. A use comes as command-invoked {interactionId, channelId, userId, command, options}.',
  'command-reply {interactionId, body, private?}': 'Once, within 15 seconds. Needs reading and sending.',
}

export const docsPage = (host: string): Reply =>
  page(
    'Bot API',
    `<p>Open a WebSocket to <code>ws://${escapeHtml(host)}</code>. Each message is a JSON object whose <code>type</code> is
the frame’s name.</p><dl>${Object.entries(FRAME_NOTES)
      .map(([frame, note]) => `<dt><code>${frame}</code></dt><dd>${note}</dd>`)
      .join('')}</dl>`,
  )
