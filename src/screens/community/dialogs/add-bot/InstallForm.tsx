/*
 * Draws the community select and the permission checkboxes for adding a bot. It keeps no choice of
 * its own: the values come in as props, and each edit goes out through onChange for the parent to
 * store and pass back.
 */
import { useId } from 'react'
import { withPerm } from '../../../../../shared/communities/bot-perms.ts'
import { BOT_PERM_META } from '../../../../../shared/communities/permission-labels.ts'
import { hasPerm } from '../../../../../shared/permissions.ts'
import type { CommunityRecord } from '../../../../domains/communities/index.ts'
import styles from './AddBotModal.module.css'

/**
 * Shared with the parent, which holds it as state, so the form's values and its changes have the
 * same shape.
 */
export interface Choice {
  /** Empty until one is chosen. */
  communityId: string
  /**
   * Permission bits in one number. A checkbox is ticked when hasPerm finds its bit here, and
   * toggling it reports a whole new mask made by withPerm, not just the bit.
   */
  mask: number
}

interface InstallFormProps extends Choice {
  communities: readonly CommunityRecord[]
  /** The chosen community's name, when the bot is in it already. */
  alreadyIn?: string
  /**
   * Covers the select and, through the fieldset, the checkboxes within it.
   */
  disabled: boolean
  /**
   * Gets only the field that changed: the select sends a communityId, a checkbox sends a mask. The
   * receiver must merge it, or the other half of the choice is lost. Picking the blank option
   * sends an empty communityId.
   */
  onChange(change: Partial<Choice>): void
}

export function InstallForm({ communities, communityId, mask, alreadyIn, disabled, onChange }: InstallFormProps) {
  // Ties the label to the select with an id that stays unique if the form is mounted twice.
  const id = useId()
  return (
    <>
      <div className="field">
        <label htmlFor={id}>Add to</label>
        <select
          id={id}
          className="select"
          value={communityId}
          disabled={disabled}
          onChange={(event) => onChange({ communityId: event.target.value })}
        >
          <option value="">Choose a community…</option>
          {communities.map((community) => (
            <option key={community.id} value={community.id}>
              {community.name}
            </option>
          ))}
        </select>
        <p className="field-note live-region" aria-live="polite">
          {alreadyIn !== undefined && (
            <>
              This bot is already in <bdi>{alreadyIn}</bdi> — adding it again just updates what it can do.
            </>
          )}
        </p>
      </div>
      <fieldset className={styles.perms} disabled={disabled}>
        <legend>It will be able to</legend>
        {BOT_PERM_META.map(({ bit, label, description }) => (
          <label key={bit} className={`check ${styles.perm}`}>
            <input
              type="checkbox"
              checked={hasPerm(mask, bit)}
              onChange={(event) => onChange({ mask: withPerm(mask, bit, event.target.checked) })}
            />
            <span>
              {label} <small className="field-note">{description}</small>
            </span>
          </label>
        ))}
        <p className="field-note">
          It starts with access to every public text channel. A bot can never join a call, read your DMs, or moderate —
          those aren't turned off, they're unreachable.
        </p>
      </fieldset>
    </>
  )
}
