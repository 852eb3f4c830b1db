import Lock from 'lucide-react/icons/lock'
import { useId } from 'react'
import { isolate } from '../../../../shared/bidi.ts'
import type { ChannelRecord } from '../../../../shared/frames/index.ts'
import type { Person } from '../../../domains/communities/index.ts'
import { RadioButtons } from '../../../ground/ui/controls/index.ts'
import styles from './EventForm.module.css'
import { EventInviteePicker } from './EventInviteePicker.tsx'
import { GONE_CHANNEL } from './fields.ts'
import { Note, type SectionProps } from './parts.tsx'

const CHANNEL_GROUPS = [
  { kind: 'text', label: 'Text channels', nameOf: (name: string) => `#${name}` },
  { kind: 'voice', label: 'Voice channels', nameOf: (name: string) => `${name} (voice)` },
] as const

const VISIBILITY_CHOICES = [
  { value: 'channel', label: 'Everyone with access' },
  {
    value: 'invitees',
    label: (
      <>
        <Lock className="icon xs" aria-hidden />
        Invite only
      </>
    ),
  },
] as const

function channelNote({ reading, abilities }: SectionProps, chosen: ChannelRecord | undefined): string {
  if (reading.marker && abilities.allDayEnabled) return 'Context only — this event has no call.'
  return chosen?.kind === 'voice'
    ? 'Context only — the call happens in the event’s own room, not in this voice channel.'
    : 'Context only — the call happens in its own room, not in a channel.'
}

export function ChannelSection(props: SectionProps & { channels: readonly ChannelRecord[] }) {
  const { fields, channels, set } = props
  const id = useId()
  const chosen = channels.find((channel) => channel.id === fields.channelId)
  return (
    <div className="field">
      <label htmlFor={id}>Related channel</label>
      <select
        id={id}
        className="select"
        aria-describedby={`${id}-note`}
        value={fields.channelId}
        onChange={(event) => set({ channelId: event.target.value })}
      >
        <option value="">None</option>
        {fields.channelId === GONE_CHANNEL && <option value={GONE_CHANNEL}>Deleted channel</option>}
        {CHANNEL_GROUPS.map(({ kind, label, nameOf }) => {
          const group = channels.filter((channel) => channel.kind === kind).sort((a, b) => a.position - b.position)
          if (group.length === 0) return null
          return (
            <optgroup key={kind} label={label}>
              {group.map((channel) => (
                <option key={channel.id} value={channel.id}>
                  {nameOf(isolate(channel.name))}
                </option>
              ))}
            </optgroup>
          )
        })}
      </select>
      <Note id={`${id}-note`}>{channelNote(props, chosen)}</Note>
    </div>
  )
}

function audienceNote({ fields, reading }: SectionProps): string {
  if (fields.repeats) return 'A repeating event can’t be invite-only yet — every sitting shares one list.'
  if (!reading.offersVisibility) return 'Sittings of a repeating event follow the schedule’s own visibility.'
  if (reading.inviteOnly)
    return 'Only the people below. Nobody else in the community sees it at all — not the title, not the agenda, not who’s coming.'
  return fields.channelId ? 'Anyone who can see the channel above.' : 'Anyone in the community.'
}

export function AudienceSection(props: SectionProps & { members: readonly Person[]; loading: boolean }) {
  const { fields, reading, members, loading, set, update } = props
  const noteId = useId()
  const toggle = (userId: string) =>
    update(({ invitees, ...rest }) => ({
      ...rest,
      invitees: invitees.includes(userId) ? invitees.filter((id) => id !== userId) : [...invitees, userId],
    }))
  return (
    <div className={`field ${styles.audience}`}>
      <span className="name">Who can see it</span>
      {reading.offersVisibility && (
        <RadioButtons
          label="Who can see it"
          describedBy={noteId}
          options={VISIBILITY_CHOICES}
          value={fields.visibility}
          onPick={(visibility) => set({ visibility })}
        />
      )}
      <Note id={noteId}>{audienceNote(props)}</Note>
      {reading.inviteOnly && (
        <EventInviteePicker {...{ members, loading }} selected={new Set(fields.invitees)} onToggle={toggle} />
      )}
      {reading.inviteOnly && fields.invitees.length === 0 && (
        <Note>Nobody is invited yet, so only you will see it until you add someone.</Note>
      )}
    </div>
  )
}
