import { applySkinTone, SKIN_TONE_SWATCH, SKIN_TONES } from '../../../../shared/emoji/skin-tones.ts'
import { classNames } from '../../../ground/ui/controls/index.ts'
import { Menu, MenuItem, usePopover } from '../../../ground/ui/overlay/index.ts'
import { Emoji } from '../Emoji.tsx'
import { keepFocus } from './focus.ts'
import styles from './PickerContent.module.css'

const DISMISS = { target: 'window', capture: true } as const

const Swatch = ({ tone }: { tone: number }) => <Emoji char={applySkinTone(SKIN_TONE_SWATCH, tone)} />

export function ToneButton({ tone, onChange }: { tone: number; onChange(tone: number): void }) {
  const menu = usePopover('menu')
  const name = `Skin tone: ${SKIN_TONES[tone]}`
  return (
    <>
      <button
        type="button"
        {...menu.trigger}
        className={classNames('icon-btn', styles.tone)}
        title={name}
        aria-label={name}
        onMouseDown={keepFocus}
      >
        <Swatch tone={tone} />
      </button>
      <Menu {...menu.popover} placement="bottom-end" aria-label="Skin tone" dismiss={DISMISS}>
        {SKIN_TONES.map((label, index) => (
          <MenuItem
            key={label}
            lead={<Swatch tone={index} />}
            checked={index === tone}
            onMouseDown={keepFocus}
            onSelect={() => onChange(index)}
          >
            {label}
          </MenuItem>
        ))}
      </Menu>
    </>
  )
}
