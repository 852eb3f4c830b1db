/*
 * Draws the design's type styles and colours straight from its CSS variables, so a change to the
 * stylesheet shows here without touching the markup. The lists of names are turned into variable
 * names by adding a prefix or suffix, which means a renamed variable has to be renamed in its list
 * too.
 */
import { Mark } from '../../../src/ground/ui/controls/index.ts'
import { Flow, Sheet, Specimen } from './layout.tsx'

/**
 * Each entry becomes the font shorthand var(--type-…), so 'body' is drawn with var(--type-body).
 */
const TYPE_ROLES = [
  'display',
  'title',
  'heading',
  'read',
  'body',
  'name',
  'strong',
  'label',
  'note',
  'meta',
  'chip',
  'group',
  'badge',
  'code',
]
const SURFACES = ['ground', 'panel', 'sheet', 'raised', 'overlay', 'well', 'select']
/**
 * Crossed with SURFACES: 7 surfaces by 8 inks gives 56 samples, one row for each surface.
 */
const INKS = ['text', 'text-2', 'text-3', 'accent-text', 'ok-text', 'warn-text', 'danger-text', 'mention-text']
/**
 * Each tone needs two variables: 'ok' is written in --ok-text on a background of --ok-wash.
 */
const TONES = ['accent', 'ok', 'warn', 'danger', 'mention']
const NAMES = ['violet', 'berry', 'rose', 'crimson', 'sunset', 'gold', 'forest', 'mint', 'ocean', 'sky', 'slate']
/**
 * Ten hues 36 degrees apart go once round the circle: 336 + 36 = 372, which is 12 again. Lightness
 * and chroma come from the shared --sender-l and --sender-c.
 */
const HUES = [12, 48, 84, 120, 156, 192, 228, 264, 300, 336]

const Inked = ({ color, children }: { color: string; children: string }) => <b style={{ color }}>{children}</b>

export function Foundations() {
  return (
    <Sheet>
      <Specimen title="Type">
        {TYPE_ROLES.map((role) => (
          <p key={role} style={{ font: `var(--type-${role})` }}>
            Ilvo 1140 · {role}
          </p>
        ))}
        <Flow>
          <Mark /> Palvorin
        </Flow>
      </Specimen>
      <Specimen title="Every ink on every surface">
        {SURFACES.map((surface) => (
          <div key={surface} className="flow sample" style={{ background: `var(--${surface})` }}>
            <span className="grow">{surface}</span>
            {INKS.map((ink) => (
              <Inked key={ink} color={`var(--${ink})`}>
                Aa
              </Inked>
            ))}
          </div>
        ))}
      </Specimen>
      <Specimen title="Tones, role names, sender names">
        <Flow>
          {TONES.map((tone) => (
            <span key={tone} className="sample" style={{ background: `var(--${tone}-wash)` }}>
              <Inked color={`var(--${tone}-text)`}>{tone}</Inked>
            </span>
          ))}
        </Flow>
        {['sheet', 'panel', 'overlay'].map((surface) => (
          <div key={surface} className="flow sample" style={{ background: `var(--${surface})` }}>
            {NAMES.map((name) => (
              <Inked key={name} color={`var(--name-${name})`}>
                {name}
              </Inked>
            ))}
          </div>
        ))}
        <Flow>
          {HUES.map((hue) => (
            <Inked key={hue} color={`oklch(var(--sender-l) var(--sender-c) ${hue})`}>
              Ilvo
            </Inked>
          ))}
        </Flow>
      </Specimen>
    </Sheet>
  )
}
