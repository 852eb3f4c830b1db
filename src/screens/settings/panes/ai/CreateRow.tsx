import Plus from 'lucide-react/icons/plus'
import { type FormEvent, type RefObject, useCallback, useEffect, useRef, useState } from 'react'
import { MAX_AI_TOKEN_NAME_LEN } from '../../../../../shared/ai.ts'
import type { AiTokenExpiry } from '../../../../../shared/frames/index.ts'
import {
  AI_PRESET_LABEL,
  AI_PRESETS,
  AI_TOKEN_EXPIRIES,
  aiPresetCaps,
  PROBLEM_TEXT,
} from '../../../../domains/ai/index.ts'
import { Button, Field } from '../../../../ground/ui/controls/index.ts'
import { SettingsNote, SettingsRow } from '../../../../ground/ui/rows/index.ts'
import type { AiModel } from '../../ai-models.ts'
import { AI_ROWS } from '../../entries/ai.ts'
import styles from './ai.module.css'
import { Choice } from './parts.tsx'

const OTHER_PROBLEM = 'The server refused that. Try again.'

interface Form {
  /** By "New token". Without tokens the form shows anyway. */
  opened: boolean
  name: string
  expiry: AiTokenExpiry
  preset: (typeof AI_PRESETS)[number]['value']
}

const NEW_FORM: Form = { opened: false, name: '', expiry: 'never', preset: 'messages' }

interface CreateRowProps {
  ai: AiModel
  /** Gets the name field while the form shows, else the button that opens it. */
  controlRef: RefObject<HTMLElement | null>
  onCustomCreated(tokenId: string): void
}

function useCreateForm({ ai, onCustomCreated }: CreateRowProps) {
  const { settings, reveal, problem } = ai
  const [form, setForm] = useState(NEW_FORM)
  const wasCustom = useRef(false)

  useEffect(() => {
    if (reveal) setForm(NEW_FORM)
    if (reveal && wasCustom.current) onCustomCreated(reveal.token.id)
    if (reveal || problem) wasCustom.current = false
  }, [reveal, problem, onCustomCreated])

  function submit(event: FormEvent) {
    event.preventDefault()
    const { name, expiry, preset } = form
    if (name.trim() === '' || ai.creating) return
    wasCustom.current = preset === 'custom'
    if (settings) settings.createWithExpiry(name, expiry, settings.reach && aiPresetCaps(preset))
    else ai.create(name)
  }

  return { form, submit, change: (fields: Partial<Form>) => setForm({ ...form, ...fields }) }
}

export function CreateRow(props: CreateRowProps) {
  const { ai, controlRef } = props
  const { form, submit, change } = useCreateForm(props)
  const hasTokens = Boolean(ai.tokens?.length)
  const showsForm = form.opened || !hasTokens

  const keepControl = useCallback(
    (element: HTMLElement | null) => {
      controlRef.current = element
    },
    [controlRef],
  )
  const setOpened = (opened: boolean) => {
    change({ opened })
    requestAnimationFrame(() => controlRef.current?.focus())
  }

  const opener = (
    <Button ref={keepControl} type="button" onClick={() => setOpened(true)}>
      <Plus className="icon s" aria-hidden /> New token
    </Button>
  )
  const fields = (
    <form className={styles.stack} onSubmit={submit}>
      <Field
        ref={keepControl}
        className={styles.name}
        label="Token name"
        labelHidden
        placeholder="e.g. Claude Code"
        maxLength={MAX_AI_TOKEN_NAME_LEN}
        value={form.name}
        onChange={(event) => change({ name: event.target.value })}
      />
      {ai.settings?.reach && (
        <Choice
          label={AI_PRESET_LABEL}
          hint={AI_PRESETS.find(({ value }) => value === form.preset)?.hint}
          options={AI_PRESETS}
          value={form.preset}
          onPick={(preset) => change({ preset })}
        />
      )}
      {ai.settings && (
        <Choice
          label="Stops working"
          options={AI_TOKEN_EXPIRIES}
          value={form.expiry}
          onPick={(expiry) => change({ expiry })}
        />
      )}
      <div className={styles.buttons}>
        {hasTokens && (
          <Button type="button" variant="ghost" onClick={() => setOpened(false)}>
            Cancel
          </Button>
        )}
        <Button
          type="submit"
          variant="primary"
          disabled={form.name.trim() === ''}
          loading={ai.creating}
          unavailable={ai.creating}
        >
          Create
        </Button>
      </div>
    </form>
  )
  const problem = (
    <div aria-live="polite" className={styles.problem}>
      {ai.problem && <SettingsNote tone="error">{PROBLEM_TEXT[ai.problem] ?? OTHER_PROBLEM}</SettingsNote>}
    </div>
  )
  return <SettingsRow {...AI_ROWS.create} wide={showsForm} control={showsForm ? fields : opener} below={problem} />
}
