import Check from 'lucide-react/icons/check'
import { classNames, styleVariables } from '../controls/index.ts'
import { AVATAR_PRESETS } from './accents.ts'

interface AccentSwatchesProps {
  label: string
  className?: string
  chosenId: string | null | undefined
  onChoose(id: string): void
}

/** The colours that an avatar or a community's icon can have. */
export function AccentSwatches({ label, className, chosenId, onChoose }: AccentSwatchesProps) {
  return (
    <fieldset className={classNames('swatches', className)} aria-label={label}>
      {AVATAR_PRESETS.map((preset) => (
        <button
          key={preset.id}
          type="button"
          className="swatch"
          style={styleVariables({ '--colour': preset.grad })}
          aria-label={preset.label}
          title={preset.label}
          aria-pressed={preset.id === chosenId}
          onClick={() => onChoose(preset.id)}
        >
          {preset.id === chosenId && <Check className="icon s" aria-hidden />}
        </button>
      ))}
    </fieldset>
  )
}
