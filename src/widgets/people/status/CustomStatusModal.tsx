/*
 * Lets people write, change or clear their own custom status. The dialog edits a `Draft`, which
 * holds a preset instead of an end time, and turns it into a status only for the hint and on
 * saving. Form and emoji picker take turns in the same modal, and the draft lives above both, so
 * it survives the switch. Saving and clearing both go through `finish`, which hands over the
 * result and then closes.
 */
import Smile from 'lucide-react/icons/smile'
import X from 'lucide-react/icons/x'
import { type KeyboardEvent, type RefObject, useEffect, useId, useRef, useState } from 'react'
import { MAX_CUSTOM_STATUS_LEN, normaliseCustomStatus } from '../../../../shared/custom-status.ts'
import type { CustomStatus } from '../../../../shared/frames/index.ts'
import { useMakesWay } from '../../../ground/state/covered.ts'
import { Button, IconButton, StatusLine } from '../../../ground/ui/controls/index.ts'
import { focusIfDropped, isComposing, Modal } from '../../../ground/ui/overlay/index.ts'
import { Emoji, EmojiPicker } from '../../emoji/index.ts'
import styles from './CustomStatusModal.module.css'
import { customStatusExpiryHint, expiryFromPreset, presetFromExpiry, STATUS_DURATIONS } from './durations.ts'

/**
 * `preset` is an id from `STATUS_DURATIONS`. The end time is worked out from it later, so time
 * spent in the dialog doesn't shorten the status.
 */
interface Draft {
  emoji: string | null
  text: string
  preset: string
}

/**
 * Without a status this gives no emoji, empty text and `never`. An empty emoji becomes null, so
 * that `differs` sees no change between the two.
 */
const draftOf = (status: CustomStatus | undefined, now: number): Draft => ({
  emoji: status?.emoji || null,
  text: status?.text ?? '',
  preset: presetFromExpiry(status?.expiresAt, now),
})

/**
 * Null if neither emoji nor text is left, which `onSave` takes as clearing. The duration counts
 * from `now`: a status with 200 minutes left opens as `4h`, and saving changed words gives it a
 * full 240 again.
 */
const statusOf = ({ emoji, text, preset }: Draft, now: number) =>
  normaliseCustomStatus({ emoji, text, expiresAt: expiryFromPreset(preset, now) }, now)

/**
 * Only the draft's text is trimmed, so spaces typed around the same words are no change. Presets
 * are compared instead of end times, which would differ with each passing moment.
 */
const differs = (draft: Draft, from: Draft) =>
  draft.emoji !== from.emoji || draft.text.trim() !== from.text || draft.preset !== from.preset

interface CustomStatusModalProps {
  /** The person's status, if it hasn't ended. */
  initial: CustomStatus | undefined
  /** Null clears the status. */
  onSave(status: CustomStatus | null): void
  onClose(): void
}

export function CustomStatusModal({ initial, onSave, onClose }: CustomStatusModalProps) {
  // The function form reads `initial` on the first render only. A new `initial` while the dialog
  // is open leaves the draft alone, but moves the base for `changed`.
  const [draft, setDraft] = useState(() => draftOf(initial, Date.now()))
  const [picking, setPicking] = useState(false)
  const field = useRef<HTMLInputElement>(null)
  const emojiButton = useRef<HTMLButtonElement>(null)
  const changed = differs(draft, draftOf(initial, Date.now()))
  useMakesWay(onClose) // or everybody would read what is meant for one

  // Leaving the picker or removing the emoji takes away what had the focus.
  useEffect(() => focusIfDropped(emojiButton.current ?? field.current))

  // Builds on the draft of the current render, so two calls within one event would lose the first.
  // Put all changes into one call.
  const change = (changes: Partial<Draft>) => setDraft({ ...draft, ...changes })
  const showForm = () => setPicking(false)
  // Returns to the form by itself. The emoji is in the draft then, not yet saved.
  const pick = (emoji: string) => {
    change({ emoji })
    showForm()
  }
  // Takes null from "Clear status" as well, which skips the draft and works without any change to
  // it.
  const finish = (status: CustomStatus | null) => {
    onSave(status)
    onClose()
  }
  // The check is needed besides the disabled button, because Enter in the text field calls this
  // directly.
  const save = () => changed && finish(statusOf(draft, Date.now()))

  return (
    <Modal
      ariaLabel="Set a custom status"
      className="w2"
      initialFocusRef={field}
      onClose={onClose}
      onBack={picking ? showForm : undefined}
      backLabel="Back to the status form"
    >
      <header>
        <h2>{picking ? 'Pick an emoji' : 'Set a status'}</h2>
      </header>
      {picking ? (
        <>
          <div className={styles.picker}>
            <EmojiPicker onPick={pick} />
          </div>
          <footer>
            <Button type="button" variant="ghost" onClick={showForm}>
              Back
            </Button>
          </footer>
        </>
      ) : (
        <>
          <p className="body">
            Your friends and anyone you share a group or community with will see this. It doesn't change whether you
            look available — your status dot still does that.
          </p>
          <div className="body">
            <div className={styles.line}>
              <EmojiButton ref={emojiButton} emoji={draft.emoji} onClick={() => setPicking(true)} />
              <Words ref={field} text={draft.text} onChange={(text) => change({ text })} onEnter={save} />
              {draft.emoji && <IconButton icon={X} label="Remove emoji" onClick={() => change({ emoji: null })} />}
            </div>
            <ClearAfter draft={draft} onChange={(preset) => change({ preset })} />
          </div>
          <footer>
            {initial && (
              <Button type="button" variant="ghost-danger" className={styles.clear} onClick={() => finish(null)}>
                Clear status
              </Button>
            )}
            <Button type="button" variant="ghost" onClick={onClose}>
              Cancel
            </Button>
            <Button type="button" variant="primary" disabled={!changed} onClick={save}>
              Save
            </Button>
          </footer>
        </>
      )}
    </Modal>
  )
}

interface EmojiButtonProps {
  ref: RefObject<HTMLButtonElement | null>
  emoji: string | null
  onClick(): void
}

/**
 * The rest of the props, `ref` and `onClick`, go straight to the button. The label names the
 * action, since the content is just an emoji or a hidden icon.
 */
function EmojiButton({ emoji, ...button }: EmojiButtonProps) {
  const label = emoji ? 'Change emoji' : 'Pick an emoji'
  return (
    <Button type="button" variant="ghost" className={styles.emoji} aria-label={label} title={label} {...button}>
      {emoji ? <Emoji char={emoji} /> : <Smile className="icon" aria-hidden />}
    </Button>
  )
}

interface WordsProps {
  ref: RefObject<HTMLInputElement | null>
  text: string
  onChange(text: string): void
  onEnter(): void
}

function Words({ ref, text, onChange, onEnter }: WordsProps) {
  const onKeyDown = (event: KeyboardEvent) => {
    // While an input method is composing, Enter accepts its suggestion and must not save
    // half-written words.
    if (event.key !== 'Enter' || isComposing(event)) return
    event.preventDefault() // or the same key presses the button that gets the focus back
    onEnter()
  }
  return (
    <input
      ref={ref}
      className="input"
      dir="auto"
      aria-label="Status text"
      placeholder="What's happening?"
      autoComplete="off"
      maxLength={MAX_CUSTOM_STATUS_LEN}
      value={text}
      onChange={(event) => onChange(event.target.value)}
      onKeyDown={onKeyDown}
    />
  )
}

/**
 * The hint is computed from the status that saving would produce now, not from the preset alone.
 * An empty draft yields null and so no hint, whatever duration is chosen.
 */
function ClearAfter({ draft, onChange }: { draft: Draft; onChange(preset: string): void }) {
  const id = useId()
  // One reading serves both calls below. With two, "30 minutes" could come out slightly shorter
  // than chosen.
  const now = Date.now()
  return (
    <div className="field">
      <label htmlFor={id}>Clear after</label>
      <select id={id} className="select" value={draft.preset} onChange={(event) => onChange(event.target.value)}>
        {STATUS_DURATIONS.map((preset) => (
          <option key={preset.id} value={preset.id}>
            {preset.label}
          </option>
        ))}
      </select>
      <div className={styles.hint}>
        <StatusLine>{customStatusExpiryHint(statusOf(draft, now), now)}</StatusLine>
      </div>
    </div>
  )
}
