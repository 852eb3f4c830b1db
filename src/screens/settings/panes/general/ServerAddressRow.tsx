/*
 * Lets a person change the server address, or put it back to the default. The text being typed is
 * a draft kept apart from the address in use, and it reaches the server object only through save
 * or reset, after `problemWhileSignedIn` has had its say. Whatever problem comes back is shown
 * under the field. The draft remembers which address it was begun from, so a change of the address
 * in use replaces it.
 */
import { type FormEvent, useId, useRef, useState } from 'react'
import { addressAfterReset, problemWhileSignedIn, type ServerApi } from '../../../../domains/session/index.ts'
import { Button } from '../../../../ground/ui/controls/index.ts'
import { SettingsNote, SettingsRow } from '../../../../ground/ui/rows/index.ts'
import styles from './general.module.css'

const HINT =
  'Where the app connects for calls, friends, and messages. Leave this on the default unless you know what you’re doing.'

function useAddressDraft(server: ServerApi) {
  const inUse = server.value
  // `of` is the address in use when the draft was made. It is what shows that a draft has gone out
  // of date.
  const [draft, setDraft] = useState<{ of: string; text: string; error?: string | null }>({ of: inUse, text: inUse })
  // Done while rendering rather than in an effect, so the old text isn't painted next to the new
  // address. It also drops the error. The new `of` equals `inUse`, which ends the repeat.
  if (draft.of !== inUse) setDraft({ of: inUse, text: inUse })
  const target = draft.text.trim()
  // Changes the error alone and builds on the latest draft, so text typed while `reset` was
  // waiting is kept.
  const showError = (error: string | null) => setDraft((before) => ({ ...before, error }))

  async function reset() {
    const address = await addressAfterReset()
    const problem = problemWhileSignedIn(address, server)
    if (problem) return showError(problem)
    server.onReset()
    // Keeps the old `of` on purpose: if the address in use has changed meanwhile, the check during
    // rendering still notices it and starts a fresh draft.
    setDraft((before) => ({ of: before.of, text: address }))
  }

  return {
    ...draft,
    empty: target === '',
    dirty: target !== inUse,
    // The new draft has no `error`, so the first keystroke takes the old message away.
    edit: (text: string) => setDraft({ of: inUse, text }),
    // `onSave` is called only if the check finds no problem. Its own result is then shown the same
    // way, and null clears the message.
    save: () => showError(problemWhileSignedIn(target, server) ?? server.onSave(draft.text)),
    reset,
  }
}

export function ServerAddressRow({ server }: { server: ServerApi }) {
  const draft = useAddressDraft(server)
  const field = useRef<HTMLInputElement>(null)
  const errorId = useId()
  const isDefault = server.value === server.defaultUrl

  const submit = (event: FormEvent) => {
    event.preventDefault()
    // Enter in the field submits the form even while the Save button is absent or disabled, so the
    // same conditions are tested again here.
    if (!draft.dirty || draft.empty) return
    draft.save()
    // The Save button goes away once the draft matches the address in use, and the keyboard focus
    // would be lost with it. After a problem, the field is where the correction is made.
    field.current?.focus()
  }

  return (
    <SettingsRow
      id="general.serverUrl"
      label="Server address"
      hint={isDefault ? `${HINT} Currently the default.` : HINT}
      wide
      control={
        <form className={styles.address} onSubmit={submit}>
          <input
            ref={field}
            className="input"
            aria-label="Server address"
            aria-invalid={draft.error ? true : undefined}
            aria-describedby={draft.error ? errorId : undefined}
            placeholder="wss://…"
            autoCapitalize="off"
            spellCheck={false}
            value={draft.text}
            onChange={(event) => draft.edit(event.target.value)}
          />
          <div className="live-region" aria-live="polite">
            {draft.error && (
              <SettingsNote id={errorId} tone="error">
                {draft.error}
              </SettingsNote>
            )}
          </div>
          <div className={styles.buttons}>
            {draft.dirty && (
              <Button type="submit" variant="primary" disabled={draft.empty}>
                Save & reconnect
              </Button>
            )}
            <Button
              variant="ghost"
              type="button"
              unavailable={isDefault && !draft.dirty}
              onClick={() => void draft.reset()}
            >
              Reset to default
            </Button>
          </div>
        </form>
      }
    />
  )
}
