// The emoji and every game's results. The address picks the section: index.html#games
import '../../../src/ground/design/index.css'
import '../kit/gallery.css'
import { type ComponentType, StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import { jumboTier } from '../../../shared/emoji/code-points.ts'
import { Popover, usePopover } from '../../../src/ground/ui/overlay/index.ts'
import { AnimatedEmoji, DiceRoll, EmojiPicker, JUMBO_CLASS } from '../../../src/widgets/emoji/index.ts'

/**
 * The values to draw for each game, 29 rolls in all. A new kind or value needs no other change
 * here.
 */
const RESULTS = {
  die: [1, 2, 3, 4, 5, 6],
  dart: [1, 2, 3, 4, 5, 6],
  bowl: [1, 2, 3, 4, 5, 6],
  basketball: [3, 4],
  soccer: [2, 3],
  slot: [1, 22, 43, 64, 2, 58, 0],
}

/**
 * Messages of nothing but emoji, including joined sequences, a flag and skin tones. The rows hold
 * 2, 4 and 8, and the length serves both as the React key and as the input of `jumboTier`, so a
 * new row needs a length of its own.
 */
const BODIES = [
  ['👋🏽', '❤️'],
  ['👨‍👩‍👧‍👦', '🇳🇱', '7️⃣', '🔥'],
  ['😂', '🎉', '⛵', '🍞', '👏🏿', '😮', '😢', '🏳️‍🌈'],
]

/**
 * Flattens the table into one grid. Kind and value together, such as 'die1', give each roll a key
 * and a message id that no other roll has.
 */
const Games = () => (
  <div className="sheet" style={{ gridTemplateColumns: 'repeat(auto-fill, 116px)', gap: 16 }}>
    {Object.entries(RESULTS).flatMap(([kind, values]) =>
      values.map((value) => <DiceRoll key={kind + value} dice={{ kind, value }} messageId={kind + value} ts={0} />),
    )}
  </div>
)

/**
 * The button and the popover share the state of one `usePopover`, so its two halves must be spread
 * on this pair. Picking does nothing, which leaves the rest of the page unchanged between
 * pictures.
 */
function Picker() {
  const { trigger, popover } = usePopover()
  return (
    <div className="sheet" style={{ font: 'var(--type-read)' }}>
      <div>
        <button type="button" {...trigger}>
          Emoji
        </button>
        <Popover {...popover} aria-label="Emoji" placement="bottom-start">
          <EmojiPicker onPick={() => {}} />
        </Popover>
      </div>
      <div>
        <p>
          As a picture <AnimatedEmoji char="⛵" className="md-emoji" trigger="hover" /> and as text ⛵ 👋🏽 7️⃣ beside
          #12.
        </p>
        {BODIES.map((body) => (
          <p key={body.length} className={JUMBO_CLASS[jumboTier(body.length)]}>
            {body.map((char) => (
              <AnimatedEmoji key={char} char={char} trigger="hover" />
            ))}
          </p>
        ))}
      </div>
    </div>
  )
}

/**
 * The keys are the words that the address may carry after the #.
 */
const SECTIONS: Record<string, ComponentType> = { games: Games, picker: Picker }

/**
 * '#picker' becomes 'picker'. It is read once, so another section needs a fresh load.
 */
const section = location.hash.slice(1)
const Section = SECTIONS[section]
const root = document.getElementById('root')
// An address without a section, or with an unknown one, fails here instead of leaving a blank
// page.
if (!root || !Section) throw new Error('The gallery has no such section')
createRoot(root).render(
  <StrictMode>
    <main data-section={section}>
      <Section />
    </main>
  </StrictMode>,
)
