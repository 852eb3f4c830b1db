/*
 * Lists the channels whose overrides affect the selected role, and offers a picker for opening any
 * channel's permissions. Overrides are loaded for the whole community, and the list for this role
 * is worked out from them on each render. Both the list buttons and the picker only report a
 * channel id through onEditChannel; the editor itself opens elsewhere. channelAccessButton finds a
 * button here again when focus has to return.
 */
import Lock from 'lucide-react/icons/lock'
import { useRef, useState } from 'react'
import { isolate } from '../../../../shared/bidi.ts'
import { hasPerm, PERM } from '../../../../shared/permissions.ts'
import {
  type ChannelRecord,
  type Override,
  overrideOf,
  overrideSummary,
  overridesAnything,
  type RoleEditorModel,
  useCommunityOverrides,
} from '../../../domains/communities/index.ts'
import { Button } from '../../../ground/ui/controls/index.ts'
import {
  SettingsChip,
  SettingsList,
  SettingsListItem,
  SettingsNote,
  SettingsRetry,
  SettingsRow,
  SettingsSection,
} from '../../../ground/ui/rows/index.ts'
import { ChannelIcon } from '../overrides/ChannelIcon.tsx'
import styles from './RoleEditor.module.css'
import type { WithModel } from './RoleMarks.tsx'

/**
 * Shared by the settings row and the selector in channelAccessButton, which must name the same
 * row.
 */
const ROW_ID = 'community.roleChannels'
const LOAD_FAILED = 'Couldn’t load this community’s channel overrides.'
const REFRESH_FAILED = 'Couldn’t refresh this community’s channel overrides, so what’s listed may be out of date.'
/**
 * First key: whether the role is the managed one. Second key: whether any channel is listed.
 */
const HINTS = {
  everyone: {
    none: 'No channel is private: every member sees every channel. Deny View channel to @everyone on one to make it private.',
    some: 'A channel is private when @everyone is denied View channel on it; roles allowed View still see it.',
  },
  role: {
    none: 'No channel overrides this role. It gets the same in every channel.',
    some: 'These channels treat this role differently from the rest of the community.',
  },
}

type Props = WithModel & { onEditChannel(channelId: string): void }

export function RoleChannelAccess({ ed, onEditChannel }: Props) {
  const { overrides, loaded, failed, retry } = useCommunityOverrides(ed.community)
  const region = useRef<HTMLDivElement>(null)
  const role = ed.selectedRole
  // toSorted returns a new array, so the community record's own channel order is left untouched.
  const channels = ed.community.channels.toSorted((a, b) => a.position - b.position)
  const overrideIn = ({ id }: ChannelRecord) => overrideOf(overrides[id], role?.id)
  // Stays empty until the overrides have loaded. Only channels where this role's override changes
  // something are kept.
  const listed = loaded ? channels.filter((channel) => overridesAnything(overrideIn(channel))) : []
  // Prefers the first channel with no override for this role. With A, B and C in order and only A
  // listed, it is B; with all three listed it falls back to A. A community without channels gives
  // undefined, and no picker is drawn.
  const suggested = channels.find((channel) => !listed.includes(channel)) ?? channels[0]

  function hint() {
    if (!role) return 'Available after the role is created.'
    // After a failed first load this gives false, so no hint claims to be loading while the error
    // note is shown.
    if (!loaded) return !failed && 'Loading channels…'
    return HINTS[role.managed ? 'everyone' : 'role'][listed.length > 0 ? 'some' : 'none']
  }
  // The retry button goes when the error note does, so focus first moves to the surrounding
  // region, which has a tabIndex of -1 to accept it. preventScroll keeps the page from jumping.
  function tryAgain() {
    region.current?.focus({ preventScroll: true })
    retry()
  }

  // The status element is mounted even when empty, because screen readers announce changes inside
  // an existing live region more reliably than a region that arrives with its text. The picker is
  // keyed by role, so choosing another role resets its channel.
  return (
    <SettingsSection
      title="Channel access"
      hint="Overrides apply lowest role first, so a higher role’s Allow beats @everyone’s Deny."
    >
      <SettingsRow
        id={ROW_ID}
        wide
        label={ed.isEveryone ? 'Private channels and overrides' : 'Channels that override this role'}
        hint={hint()}
        control={
          <div ref={region} className={styles.access} tabIndex={-1}>
            <div role="status">
              {failed && role && (
                <SettingsNote tone="error" action={<SettingsRetry onRetry={tryAgain} />}>
                  {loaded ? REFRESH_FAILED : LOAD_FAILED}
                </SettingsNote>
              )}
            </div>
            {listed.length > 0 && (
              <SettingsList label={`Channels that override ${roleNameOf(ed)}`}>
                {listed.map((channel) => (
                  <OverrideItem key={channel.id} {...{ ed, channel, onEditChannel }} override={overrideIn(channel)} />
                ))}
              </SettingsList>
            )}
            {role && ed.editable && loaded && suggested && (
              <ChannelPicker key={role.id} channels={channels} suggested={suggested} onEditChannel={onEditChannel} />
            )}
          </div>
        }
      />
    </SettingsSection>
  )
}

/**
 * The || also catches an empty name, which ?? would let through.
 */
const roleNameOf = (ed: RoleEditorModel) => ed.selectedRole?.name || 'this role'

function OverrideItem({
  ed,
  channel,
  override,
  onEditChannel,
}: Props & { channel: ChannelRecord; override: Override }) {
  const verb = ed.editable ? 'Edit' : 'View'
  return (
    <SettingsListItem
      lead={channel.private ? <Lock className="icon" aria-hidden /> : <ChannelIcon kind={channel.kind} />}
      title={
        <>
          <bdi>{channel.name}</bdi>
          {ed.isEveryone && hasPerm(override.deny, PERM.VIEW) && <SettingsChip tone="warn">Private</SettingsChip>}
        </>
      }
      meta={overrideSummary(override)}
      actions={
        <Button
          type="button"
          variant="ghost"
          className="small"
          aria-label={`${verb} ${channel.name} for ${roleNameOf(ed)}`}
          onClick={() => onEditChannel(channel.id)}
        >
          {verb}
        </Button>
      }
    />
  )
}

interface ChannelPickerProps extends Pick<Props, 'onEditChannel'> {
  channels: readonly ChannelRecord[]
  suggested: ChannelRecord
}

function ChannelPicker({ channels, suggested, onEditChannel }: ChannelPickerProps) {
  const [pickedId, setPickedId] = useState(suggested.id) // no other takes its place by itself
  // Undefined once the picked channel has been deleted. The select then falls to the empty value,
  // shown as "Deleted channel", and the button is unavailable until the user picks again, so a
  // click can't land on a channel they didn't choose.
  const picked = channels.find(({ id }) => id === pickedId)
  return (
    <div className={styles.picker}>
      <select
        className="select"
        aria-label="Channel"
        value={picked?.id ?? ''}
        onChange={(event) => setPickedId(event.target.value)}
      >
        {!picked && <option value="">Deleted channel</option>}
        {channels.map(({ id, kind, name }) => (
          <option key={id} value={id}>
            {kind === 'voice' ? `${isolate(name)} (voice)` : `# ${isolate(name)}`}
          </option>
        ))}
      </select>
      <Button
        type="button"
        variant="ghost"
        data-opens-channel
        unavailable={!picked}
        onClick={() => picked && onEditChannel(picked.id)}
      >
        Hide or open a channel for this role…
      </Button>
    </div>
  )
}

/** Where the focus goes when the button that opened a channel's permissions is gone. */
export function channelAccessButton(pane: HTMLElement): HTMLElement | null {
  // Tries the picker's button first. That one is missing when the role can't be edited or the
  // overrides haven't loaded, so the first button in the settings row is next, and null is
  // returned when there is none.
  return pane.querySelector('[data-opens-channel]') ?? pane.querySelector(`[data-setting-id="${ROW_ID}"] button`)
}
