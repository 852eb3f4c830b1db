import { type ReactNode, useId } from 'react'
import { classNames, Switch } from '../controls/index.ts'

interface SettingsSectionProps {
  title?: ReactNode
  hint?: ReactNode
  /** Stands at the end of the title's line, such as a tally. */
  meta?: ReactNode
  hidden?: boolean
  children?: ReactNode
}

export function SettingsSection({ title, hint, meta, hidden, children }: SettingsSectionProps) {
  return (
    <section className="settings-section" hidden={hidden}>
      {(title || hint) && (
        <header>
          {title && <h3>{title}</h3>}
          {title && meta != null && <span className="tally">{meta}</span>}
          {hint && <p>{hint}</p>}
        </header>
      )}
      {children}
    </section>
  )
}

interface SettingsRowProps {
  /** The anchor of the settings search, such as "profile.identity". */
  id?: string
  label?: ReactNode
  hint?: ReactNode
  hintId?: string
  /** With `onChange`, makes the whole row one switch, in place of `control`. */
  checked?: boolean
  onChange?(checked: boolean): void
  control?: ReactNode
  /** Puts the control on a line of its own, and makes room for `actions` beside the text. */
  wide?: boolean
  actions?: ReactNode
  disabled?: boolean
  /** Out of sight but still mounted, so that the search finds it. */
  hidden?: boolean
  /** A full-width line under the text and the control. */
  below?: ReactNode
  children?: ReactNode
}

export const SettingsRow = (props: SettingsRowProps) => <Row {...props} />

interface SettingsNestedRowProps extends Pick<SettingsRowProps, 'hint' | 'disabled'> {
  label: ReactNode
  checked: boolean
  onChange(checked: boolean): void
  ariaLabel?: string
}

/** An item's own switch, indented under it. */
export const SettingsNestedRow = (props: SettingsNestedRowProps) => <Row nested {...props} />

function Row(props: SettingsRowProps & { nested?: boolean; ariaLabel?: string }) {
  const { id, label, hint, checked, onChange, wide, actions, disabled, hidden, below, nested, ariaLabel } = props
  const switchId = useId()
  const labelId = `${switchId}-label`
  const hintId = props.hintId ?? `${switchId}-hint`

  const toggle = checked !== undefined && onChange && (
    <Switch
      id={switchId}
      checked={checked}
      onChange={onChange}
      disabled={disabled}
      ariaLabel={ariaLabel}
      ariaLabelledBy={label && !ariaLabel ? labelId : undefined}
      ariaDescribedBy={label && hint ? hintId : undefined}
    />
  )
  const control = toggle || props.control
  const Box = toggle ? 'label' : 'div'

  return (
    <Box
      className={classNames(
        'setting',
        wide && 'wide',
        nested && 'nested',
        disabled && 'disabled',
        !label && 'headless',
      )}
      htmlFor={toggle ? switchId : undefined}
      data-setting-id={id}
      hidden={hidden}
    >
      {label && (
        <div className="text">
          <div id={labelId} className="label">
            {label}
          </div>
          {hint && (
            <div id={hintId} className="hint">
              {hint}
            </div>
          )}
        </div>
      )}
      {wide && actions && <div className="actions">{actions}</div>}
      {control && <div className="control">{control}</div>}
      {props.children}
      {below !== undefined && <div className="below">{below}</div>}
    </Box>
  )
}
