import ChevronUp from 'lucide-react/icons/chevron-up'
import { type MouseEvent, useState } from 'react'
import { Button, ChoiceCards } from '../../../ground/ui/controls/index.ts'
import { Popover, usePopover } from '../../../ground/ui/overlay/index.ts'
import { CUSTOM, FRAMERATES, PRESETS, type Quality, qualityText, RESOLUTIONS, resolutionOf } from './quality.ts'
import styles from './ScreenPicker.module.css'

const OPTIONS = [
  ...PRESETS.map(({ id, label, resolution, fps, hint }) => ({
    value: id,
    label,
    hint: `${resolution.label} · ${fps} fps — ${hint}`,
  })),
  { value: CUSTOM.id, label: CUSTOM.label, hint: 'Pick the exact size and frame rate' },
]

interface QualityProps {
  quality: Quality
  onChange(quality: Quality): void
}

export function QualityButton({ quality, onChange }: QualityProps) {
  const { trigger, popover } = usePopover()
  const [byKeyboard, setByKeyboard] = useState(false)
  const text = qualityText(quality)
  const choose = (chosen: string) => onChange(PRESETS.find(({ id }) => id === chosen) ?? { ...quality, ...CUSTOM })

  function toggle(event: MouseEvent) {
    setByKeyboard(event.detail === 0)
    trigger.onClick(event)
  }

  return (
    <>
      <Button variant="ghost" aria-label={`Quality: ${text}`} {...trigger} onClick={toggle}>
        {text}
        <ChevronUp className="icon xs" aria-hidden />
      </Button>
      <Popover
        {...popover}
        aria-label="Quality"
        placement="top-end"
        gap={8}
        autoFocus={byKeyboard}
        className={styles.quality}
      >
        <ChoiceCards stacked label="Quality" options={OPTIONS} value={quality.id} onPick={choose} />
        {quality.id === CUSTOM.id && <CustomFields quality={quality} onChange={onChange} />}
        <p className={styles.note}>Sharper and smoother both need a faster connection. If it stutters, try Balanced.</p>
      </Popover>
    </>
  )
}

const CustomFields = ({ quality, onChange }: QualityProps) => (
  <div className={styles.custom}>
    <label className="field">
      <span className="name">Resolution</span>
      <select
        className="select"
        value={quality.resolution.height}
        onChange={({ target }) => onChange({ ...quality, resolution: resolutionOf(Number(target.value)) })}
      >
        {RESOLUTIONS.map(({ label, height }) => (
          <option key={height} value={height}>
            {label}
          </option>
        ))}
      </select>
    </label>
    <label className="field">
      <span className="name">Frame rate</span>
      <select
        className="select"
        value={quality.fps}
        onChange={({ target }) => onChange({ ...quality, fps: Number(target.value) })}
      >
        {FRAMERATES.map((fps) => (
          <option key={fps} value={fps}>
            {fps} fps
          </option>
        ))}
      </select>
    </label>
  </div>
)
