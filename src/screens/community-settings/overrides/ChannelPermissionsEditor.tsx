import Lock from 'lucide-react/icons/lock'
import { type RefObject, useEffect, useId, useRef } from 'react'
import { isolate } from '../../../../shared/bidi.ts'
import { resolveRoleColor } from '../../../../shared/communities/role-colors.ts'
import {
  CHANNEL_PERM_META,
  type ChannelOverrideEditorModel,
  type ChannelRecord,
  type CommunityRecord,
  labelsIn,
  overridesAnything,
  useChannelOverrideEditor,
} from '../../../domains/communities/index.ts'
import { useStable } from '../../../ground/state/latest.ts'
import { Modal } from '../../../ground/ui/overlay/index.ts'
import { type SaveInterrupt, SettingsRow, SettingsSaveBar, SettingsSection } from '../../../ground/ui/rows/index.ts'
import { ChannelIcon } from './ChannelIcon.tsx'
import styles from './ChannelPermissionsEditor.module.css'
import heading from './channel-title.module.css'
import { LiveWarning, LockNote, LockReason } from './notes.tsx'
import { PermRow } from './PermRow.tsx'

const INHERIT_HINT =
  'Inherit leaves a permission to the roles themselves. Each says what someone with only this role gets here now; more roles can add to it.'
const EVERYONE_READ_ONLY =
  '@everyone is what every member gets. Only someone with a role above it can change its overrides.'
const READ_ONLY = 'This role ranks at or above your own, so you can read its overrides but not change them.'
const MERGED =
  'Someone else changed this role’s overrides on this channel while you had it open. Your edits are kept on top of theirs — check them over before you save.'
const LOCKOUT =
  'Denying View channel for @everyone makes this channel private — hidden from anyone without a role that allows it, including you unless another of your roles allows View. You may not be able to reopen these permissions afterwards.'

interface ChannelPermissionsEditorProps {
  community: CommunityRecord
  channel: ChannelRecord
  selfId: string
  /** Without one, the dialog opens on the lowest role. */
  initialRoleId?: string
  onClose(): void
}

type Model = ChannelOverrideEditorModel

export function ChannelPermissionsEditor(props: ChannelPermissionsEditorProps) {
  const { community, channel, selfId, initialRoleId } = props
  const ed = useChannelOverrideEditor(community, channel, selfId, initialRoleId)
  const introId = useId()
  const picker = useRef<HTMLSelectElement>(null)
  const close = useStable(props.onClose)

  useEffect(() => {
    if (ed.gone) close()
  }, [ed.gone, close])
  useEffect(() => {
    if (ed.selected) picker.current?.focus()
  }, [ed.selected])

  return (
    <Modal
      className={styles.dialog}
      ariaLabel={`Permissions for ${channel.name}`}
      ariaDescribedBy={introId}
      initialFocusRef={picker}
      onClose={() => ed.requestClose(close)}
      title={
        <span className={heading.title}>
          <Lock className="icon" aria-hidden />
          Permissions in <ChannelIcon kind={channel.kind} />
          <span className="cut">{channel.name}</span>
        </span>
      }
    >
      <div className={`body ${styles.scroller}`}>
        <p id={introId} className={styles.intro}>
          Deny <b>View channel</b> on <b>@everyone</b> to make this channel private, then allow it on the roles that
          should see it. Overrides apply lowest role first, so a higher role’s Allow beats @everyone’s Deny.
        </p>
        <RolePicker ed={ed} ref={picker} />
        <LiveWarning>{headNote(ed)}</LiveWarning>
        <PermRows ed={ed} />
      </div>
      <div className={styles.foot}>
        <LiveWarning>{ed.selfLockoutRisk && LOCKOUT}</LiveWarning>
        {ed.editable && (
          <SettingsSaveBar
            sticky={false}
            changes={ed.changes}
            saving={ed.saving}
            saved={ed.saved}
            interrupt={interruptOf(ed, close)}
            onSave={ed.save}
            onDiscard={ed.discard}
          />
        )}
      </div>
    </Modal>
  )
}

function RolePicker({ ed, ref }: { ed: Model; ref: RefObject<HTMLSelectElement | null> }) {
  const hintId = useId()
  return (
    <SettingsRow
      id="channelPerms.role"
      label="Role"
      hint="One role at a time. A role at or above your own can be read, not changed."
      hintId={hintId}
      control={
        <select
          ref={ref}
          className={`select ${styles.picker}`}
          aria-label="Role"
          aria-describedby={hintId}
          style={{ color: resolveRoleColor(ed.role?.color) }}
          value={ed.selected}
          onChange={(event) => ed.select(event.target.value)}
        >
          {ed.roles.map(({ id, name }) => (
            <option key={id} value={id}>
              {`${isolate(name)}${overridesAnything(ed.liveOf(id)) ? ' · has overrides' : ''}`}
            </option>
          ))}
        </select>
      }
    />
  )
}

function headNote({ role, loaded, editable, merged }: Model) {
  if (role && loaded && !editable) return role.managed ? EVERYONE_READ_ONLY : READ_ONLY
  return merged && MERGED
}

function PermRows({ ed }: { ed: Model }) {
  const lockedCount = labelsIn(~ed.grantable, CHANNEL_PERM_META).length
  const off = labelsIn(ed.switchedOff, CHANNEL_PERM_META)
  return (
    <SettingsSection
      title={ed.role ? `Permissions for ${isolate(ed.role.name)}` : 'Permissions'}
      hint={ed.loaded ? INHERIT_HINT : 'Loading this channel’s overrides…'}
    >
      {ed.editable && ed.loaded && (
        <LockNote>
          {lockedCount > 0 && (
            <LockReason lead="Locked rows:">
              you can only allow or deny permissions you hold yourself. {lockedCount} of {CHANNEL_PERM_META.length} are
              locked for you.
            </LockReason>
          )}
          {off.length > 0 && (
            <LockReason lead="Switched off:">
              {off.join(', ')} {off.length === 1 ? 'is' : 'are'} off for the whole community (Overview › Features), so
              an Allow here grants nothing until it is back on.
            </LockReason>
          )}
        </LockNote>
      )}
      {CHANNEL_PERM_META.map((perm) => (
        <PermRow key={perm.bit} perm={perm} ed={ed} />
      ))}
    </SettingsSection>
  )
}

function interruptOf(ed: Model, close: () => void): SaveInterrupt | undefined {
  const role = isolate(ed.role?.name || 'this role')
  if (ed.closeHeld) {
    const content = `Close with unsaved changes to ${role}?`
    const spoken = `${content} Keep editing, or discard them and close.`
    return { content, spoken, onKeep: ed.keepEditing, proceedLabel: 'Discard and close', onProceed: close }
  }
  if (!ed.pendingSwitch) return undefined
  const other = isolate(ed.roles.find(({ id }) => id === ed.pendingSwitch)?.name || 'that role')
  const content = `Leave ${role} with unsaved changes?`
  return {
    content,
    spoken: `${content} Keep editing, or discard them and open ${other}.`,
    onKeep: ed.keepEditing,
    proceedLabel: `Discard and open ${other}`,
    onProceed: ed.discardAndOpen,
  }
}
