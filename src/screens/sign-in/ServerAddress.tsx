/*
 * Lets a signed-out person choose another server. useAddressDraft holds the typed address and
 * saves it through switchServer, which refuses a faulty one and, for an unofficial one, signs out
 * and looks for a leftover login before anything is stored. The panel draws the draft with its
 * warning, problem and status. The address in use belongs to the server object, and the draft
 * starts over whenever that address changes.
 */
import Server from 'lucide-react/icons/server'
import { type FormEvent, type MouseEvent, useId, useState } from 'react'
import { hostOf, isOfficialServer } from '../../../shared/server.ts'
import { loginErrorMessage, type ServerApi } from '../../domains/session/index.ts'
import { validateServerUrl } from '../../ground/prefs/index.ts'
import { Button, classNames, StatusLine } from '../../ground/ui/controls/index.ts'
import styles from './ServerAddress.module.css'

interface ServerAddressProps {
  server: ServerApi
  onSignOut(): Promise<void>
}

/** Returns the problem, or `null` on success. No remembered login is left behind for an unofficial address. */
async function switchServer(target: string, { server, onSignOut }: ServerAddressProps): Promise<string | null> {
  // Checked before the sign-out, so that a mistyped address does not cost the remembered login.
  const problem = validateServerUrl(target)
  if (problem) return problem
  if (isOfficialServer(target)) return server.onSave(target)
  try {
    await onSignOut()
    // A sign-in that was still running can store a new login after the sign-out, so the address
    // still in use is asked once more. Only when it has no token is the new address saved.
    const token = await window.palvorin?.auth.getToken(server.value)
    return token ? 'Signed in again while switching. Sign out, then try the address again.' : server.onSave(target)
  } catch (error) {
    console.warn('[server] signing out before the switch failed', error)
    return loginErrorMessage('failed')
  }
}

function useAddressDraft(props: ServerAddressProps) {
  const inUse = props.server.value
  const [draft, setDraft] = useState<{ of: string; text: string; error?: string | null }>({ of: inUse, text: inUse })
  const [saving, setSaving] = useState(false)
  // A save or a reset changes the address in use, and the draft must follow. Setting it during the
  // render spares a paint with the old text, and the condition is false on the repeat. The old
  // problem goes too.
  if (draft.of !== inUse) setDraft({ of: inUse, text: inUse })
  const target = draft.text.trim()
  // Blanks alone, or the address already in use, leave nothing to save.
  const changed = target !== '' && target !== inUse

  const save = async (event: FormEvent) => {
    event.preventDefault()
    if (!changed || saving) return
    setSaving(true)
    const error = await switchServer(target, props)
    // Built on the draft as it is by now, not as it was before the wait: the text or the address
    // in use may have changed meanwhile, and the old draft would bring back the old text.
    setDraft((before) => ({ ...before, error }))
    setSaving(false)
  }
  // An edit makes a draft without a problem, so the message goes away with the first change.
  return { ...draft, target, changed, saving, save, edit: (text: string) => setDraft({ of: inUse, text }) }
}

export function ServerAddress(props: ServerAddressProps) {
  const { server } = props
  const { text, error, target, changed, saving, save, edit } = useAddressDraft(props)
  const isDefault = server.value === server.defaultUrl
  const [opened, setOpened] = useState(!isDefault)
  const id = useId()

  // Always show which server gets the password, unless it is the default one.
  const toggle = (event: MouseEvent) => {
    // The browser would fold the section by itself, and its state would drift from the one kept
    // here.
    event.preventDefault()
    if (isDefault) setOpened(!opened)
  }

  return (
    <details className={styles.section} open={opened || !isDefault}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: a summary is a button by nature */}
      <summary className={classNames(!isDefault && styles.pinned)} onClick={toggle}>
        <Server className="icon xs" aria-hidden />
        Server address
      </summary>
      <form className={styles.form} noValidate onSubmit={save}>
        <p id={`${id}-hint`}>Only change this if you were given another address to use.</p>
        <input
          className="input"
          aria-label="Server address"
          aria-invalid={error ? true : undefined}
          aria-describedby={error ? `${id}-hint ${id}-error` : `${id}-hint`}
          placeholder="wss://…"
          autoCapitalize="none"
          autoComplete="off"
          spellCheck={false}
          value={text}
          onChange={(event) => edit(event.target.value)}
        />
        {changed && !isOfficialServer(target) && (
          <p className="note warn">
            <span>
              Not an official Palvorin address: your email and password would go to <b>{hostOf(target)}</b>. Using it
              signs out a remembered login first.
            </span>
          </p>
        )}
        <div id={`${id}-error`} role="alert" className="field-note error live-region">
          {error}
        </div>
        <div className={styles.actions}>
          <Button type="submit" variant="ghost" className="small" loading={saving} unavailable={!changed || saving}>
            Use this server
          </Button>
          <Button type="button" variant="ghost" className="small" unavailable={isDefault} onClick={server.onReset}>
            Use the default
          </Button>
        </div>
        <StatusLine>{isDefault ? 'Using the default server.' : `Using ${server.value}`}</StatusLine>
      </form>
    </details>
  )
}
