import Check from 'lucide-react/icons/check'
import Plus from 'lucide-react/icons/plus'
import X from 'lucide-react/icons/x'
import { type KeyboardEvent, type MouseEvent, type ReactNode, useRef, useState } from 'react'
import type { ChannelKind, ChannelRecord } from '../../../../shared/frames/index.ts'
import { MAX_CHANNEL_NAME_LEN } from '../../../../shared/limits.ts'
import { Field, IconButton } from '../../../ground/ui/controls/index.ts'
import { isComposing } from '../../../ground/ui/overlay/index.ts'
import { LongList } from '../../../ground/ui/rows/index.ts'
import { CHANNEL_ICON } from './ChannelRows.tsx'
import styles from './CommunitySidebar.module.css'

const WORDS = {
  text: { heading: 'Text channels', create: 'Create text channel', placeholder: 'new-channel' },
  voice: { heading: 'Voice channels', create: 'Create voice channel', placeholder: 'new-voice-channel' },
}

const idOf = ({ id }: ChannelRecord) => id

interface ChannelSectionProps {
  kind: ChannelKind
  channels: readonly ChannelRecord[]
  canManage: boolean
  /** The kind whose name field is open: only one of the sections has it. */
  creating?: ChannelKind
  onCreating(kind: ChannelKind | undefined): void
  onCreate(kind: ChannelKind, name: string): void
  children(channel: ChannelRecord): ReactNode
}

export function ChannelSection(props: ChannelSectionProps) {
  const { kind, channels, canManage, creating, onCreating, onCreate, children } = props
  const plus = useRef<HTMLButtonElement>(null)
  const open = canManage && creating === kind

  function close() {
    onCreating(undefined)
    plus.current?.focus()
  }
  function submit(name: string) {
    onCreate(kind, name)
    close()
  }

  return (
    <>
      <div className="list-head">
        <h3 className={styles.heading}>{WORDS[kind].heading}</h3>
        {canManage && (
          <IconButton
            ref={plus}
            small
            icon={Plus}
            label={WORDS[kind].create}
            aria-expanded={open}
            onClick={() => onCreating(open ? undefined : kind)}
          />
        )}
      </div>
      {open && <CreateChannelRow kind={kind} onSubmit={submit} onCancel={close} />}
      {kind === 'voice' && canManage && channels.length === 0 && (
        <p className={styles.nothing}>No voice channels yet.</p>
      )}
      <LongList label={WORDS[kind].heading} rows={channels} keyOf={idOf}>
        {children}
      </LongList>
    </>
  )
}

const keepFocus = (event: MouseEvent) => event.preventDefault()

function CreateChannelRow({
  kind,
  onSubmit,
  onCancel,
}: {
  kind: ChannelKind
  onSubmit(name: string): void
  onCancel(): void
}) {
  const [typed, setTyped] = useState('')
  const name = typed.trim()
  const submit = () => name && onSubmit(name)

  function onKeyDown(event: KeyboardEvent) {
    if (isComposing(event) || (event.key !== 'Enter' && event.key !== 'Escape')) return
    event.preventDefault() // or Enter also presses the button that gets the focus
    if (event.key === 'Enter') submit()
    else onCancel()
  }

  return (
    <div className={styles.create}>
      <Field
        className="grow"
        icon={CHANNEL_ICON[kind]}
        label="Channel name"
        labelHidden
        autoFocus
        placeholder={WORDS[kind].placeholder}
        maxLength={MAX_CHANNEL_NAME_LEN}
        value={typed}
        onChange={(event) => setTyped(event.target.value)}
        onKeyDown={onKeyDown}
      />
      <IconButton small icon={Check} label="Create channel" disabled={!name} onMouseDown={keepFocus} onClick={submit} />
      <IconButton small icon={X} label="Cancel" onMouseDown={keepFocus} onClick={onCancel} />
    </div>
  )
}
