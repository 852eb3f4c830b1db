// The composer with everything that a host can give it, whatever the service offers.
import '../../../src/ground/design/index.css'
import { StrictMode, useState } from 'react'
import { createRoot } from 'react-dom/client'
import { isolate } from '../../../shared/bidi.ts'
import { MessageComposer, type SlashHost } from '../../../src/widgets/composer/index.ts'
import { TEST_ENTRIES } from '../../../src/widgets/composer/test-commands.ts'

const ARABIC = 'عبد الرحمن بن محمد بن خلدون الحضرمي صاحب المقدمة وكتاب العبر'
/**
 * Names that strain the layout: another script, a long right-to-left one, and 64 of a very wide
 * letter without a space to break at.
 */
const NAMES = ['Ilvo', 'Saskia', '林小明', ARABIC, 'W'.repeat(64)]
/**
 * The name doubles as the user id, so the names must differ from one another.
 */
const CANDIDATES = [
  ...NAMES.map((name) => ({ userId: name, name })),
  { userId: 'dice', name: 'Dicer', kind: 'bot' as const },
]

/**
 * A host that agrees to everything and sends nothing: each command is accepted at once, and the
 * other callbacks have no effect.
 */
const SLASH: SlashHost = {
  entries: TEST_ENTRIES,
  recents: [{ botId: 'dice', command: 'roll', lastUsedAt: 1 }],
  onOpen() {},
  onInvoke: async () => 'accepted',
  onPutBack: () => true,
  onDismissStatus() {},
}
const OFFLINE = { tone: 'error', text: "You're offline, so /roll wasn't sent.", at: 0, key: '' } as const

/**
 * Holds its own text, so every sample can be typed in separately, and submitting just empties it.
 * `name` only reaches the placeholder, isolated so that a right-to-left name can't reorder the
 * words around it.
 */
function Sample({ text = '', name = 'Ilvo', slash = SLASH }) {
  const [value, setValue] = useState(text)
  return (
    <MessageComposer
      value={value}
      onChange={setValue}
      onSubmit={() => setValue('')}
      placeholder={`Message ${isolate(name)}`}
      maxLength={300}
      mentionCandidates={CANDIDATES}
      seedMentions={CANDIDATES}
      slash={slash}
    />
  )
}

const root = document.getElementById('root')
// Stops with a clear message, and lets the compiler take `root` as present below.
if (!root) throw new Error('The page has no root')
// The samples cover marked-up text, mixed directions, a text over the limit, an error status under
// a very long placeholder, and a plain empty field that the pictures type in. The third repeats 23
// characters 14 times, which makes 322 against a `maxLength` of 300.
createRoot(root).render(
  <StrictMode>
    <main
      style={{
        display: 'grid',
        gridTemplateColumns: '100%',
        alignContent: 'end',
        gap: 12,
        height: '100vh',
        padding: 16,
        background: 'var(--sheet)',
      }}
    >
      <Sample text={'@Saskia **bold** *slanted* __under__ ~~gone~~ ||hidden|| `code` 🎉\n```\nlet tide = 4.2\n```'} />
      <Sample text={`مرحبا @${ARABIC} **هذا مهم** ⛵`} />
      <Sample text={'The tide turns at six. '.repeat(14)} />
      <Sample name={ARABIC.repeat(3)} slash={{ ...SLASH, status: OFFLINE }} />
      <Sample name="#harbour" />
    </main>
  </StrictMode>,
)
