/*
 * Deletes a community in two stages: a first button opens a confirmation, whose own button works
 * only once the community's name has been typed. Confirming calls `deleteCommunity` and then
 * `onDeleted` straight away, without awaiting a result. Cancelling goes back to the first button
 * and returns the keyboard focus to it.
 */
import { useEffect, useRef, useState } from 'react'
import { isolate } from '../../../../shared/bidi.ts'
import { MAX_COMMUNITY_NAME_LEN } from '../../../../shared/limits.ts'
import { type CommunityRecord, useCommunitiesApi } from '../../../domains/communities/index.ts'
import { Button, Field } from '../../../ground/ui/controls/index.ts'
import { SettingsRow, SettingsSection } from '../../../ground/ui/rows/index.ts'
import styles from './overview.module.css'

export function DangerZone({ community: { id, name }, onDeleted }: { community: CommunityRecord; onDeleted(): void }) {
  const deleteCommunity = useCommunitiesApi((api) => api.deleteCommunity)
  // `cancelled` renders the same as `idle`, but it lets the effect tell a return from the
  // confirmation from the first render, when the focus must stay where it is.
  const [step, setStep] = useState<'idle' | 'confirming' | 'cancelled'>('idle')
  const opener = useRef<HTMLButtonElement>(null)
  useEffect(() => {
    // The opener is not mounted while confirming, so it can take the focus only after the render
    // that brings it back. In the cancel handler the ref would still be null.
    if (step === 'cancelled') opener.current?.focus()
  }, [step])

  function remove() {
    deleteCommunity(id)
    onDeleted()
  }
  return (
    <SettingsSection title="Danger zone">
      <SettingsRow
        id="community.delete"
        label="Delete this community"
        hint={
          <>
            Permanently deletes <b dir="auto">{name}</b> and every channel, message and role in it. This cannot be
            undone.
          </>
        }
        wide={step === 'confirming'}
        control={
          step === 'confirming' ? (
            <Confirmation name={name} onConfirm={remove} onCancel={() => setStep('cancelled')} />
          ) : (
            <Button ref={opener} type="button" variant="ghost-danger" onClick={() => setStep('confirming')}>
              Delete community
            </Button>
          )
        }
      />
    </SettingsSection>
  )
}

/**
 * Outer spaces are trimmed but case counts: for a community called Yard, " Yard " enables the
 * button and "yard" does not. Cancelling unmounts this component, so the typed text is gone at the
 * next opening.
 */
function Confirmation({ name, onConfirm, onCancel }: { name: string; onConfirm(): void; onCancel(): void }) {
  const [typed, setTyped] = useState('')
  return (
    <div className={styles.confirmation}>
      <p>
        Type <b dir="auto">{name}</b> to confirm.
      </p>
      <Field
        className={styles.typedName}
        label={`Type ${isolate(name)} to confirm deletion`}
        labelHidden
        autoFocus
        placeholder={name}
        maxLength={MAX_COMMUNITY_NAME_LEN}
        value={typed}
        onChange={(event) => setTyped(event.target.value)}
      />
      <Button type="button" variant="danger" disabled={typed.trim() !== name} onClick={onConfirm}>
        Delete community
      </Button>
      <Button type="button" variant="ghost" onClick={onCancel}>
        Cancel
      </Button>
    </div>
  )
}
