import Check from 'lucide-react/icons/check'
import RotateCcw from 'lucide-react/icons/rotate-ccw'
import { IconButton, styleVariables } from '../../../../ground/ui/controls/index.ts'
import { SettingsRow } from '../../../../ground/ui/rows/index.ts'

const TINTS = [
  { colour: '#6d5efc', name: 'Violet' },
  { colour: '#2d6bff', name: 'Blue' },
  { colour: '#2bb673', name: 'Green' },
  { colour: '#f0b132', name: 'Amber' },
  { colour: '#ff5d5d', name: 'Red' },
  { colour: '#c862ff', name: 'Berry' },
  { colour: '#3fd0c9', name: 'Teal' },
  { colour: '#9aa6bd', name: 'Slate' },
]

interface TintRowProps {
  id: string
  label: string
  hint: string
  /** Null for the theme's own colour. */
  value: string | null
  onPick(tint: string | null): void
}

export function TintRow({ id, label, hint, value, onPick }: TintRowProps) {
  const resetName = `Reset ${label.toLowerCase()} to the default`
  const swatches = (
    <div className="swatches">
      {TINTS.map(({ colour, name }) => (
        <button
          key={colour}
          type="button"
          className="swatch"
          style={styleVariables({ '--colour': colour })}
          title={name}
          aria-label={`${label}: ${name}`}
          aria-pressed={colour === value}
          onClick={() => onPick(colour)}
        >
          {colour === value && <Check className="icon s" aria-hidden />}
        </button>
      ))}
      <IconButton
        small
        icon={RotateCcw}
        label={resetName}
        title={value === null ? 'Using the default' : resetName}
        unavailable={value === null}
        onClick={() => onPick(null)}
      />
    </div>
  )
  return <SettingsRow id={id} label={label} hint={hint} control={swatches} />
}
