import Monitor from 'lucide-react/icons/monitor'
import Smartphone from 'lucide-react/icons/smartphone'
import { useRef, useState } from 'react'
import { isSecretV2Head, type VerifiedDevice, verifiedDevices } from '../../../domains/secret/index.ts'
import { classNames } from '../../../ground/ui/controls/index.ts'
import {
  SettingsChip,
  SettingsList,
  SettingsListItem,
  SettingsRow,
  SettingsSection,
} from '../../../ground/ui/rows/index.ts'
import { Act } from '../Act.tsx'
import shared from '../secret.module.css'
import { outcomeText, unlessDeclined } from '../use-act.ts'
import { PANE } from '../words.ts'
import { HISTORY, type SectionProps } from './pane.ts'
import styles from './settings.module.css'

const WORDS = PANE.devices

export function DevicesSection({ state, actions, busy, act }: SectionProps) {
  const [asked, setAsked] = useState<string | null>(null)
  const v2 = isSecretV2Head(state)
  const ownId = state.vault?.kind === 'certified' && state.vault.sdId

  const remove = ({ sdId, label }: VerifiedDevice, lost: boolean) =>
    act(async () =>
      lost && v2
        ? unlessDeclined(await actions.lostOrStolen([sdId]), HISTORY.lost.result)
        : outcomeText(await actions.removeDevice(sdId), PANE.result.removed(label, lost)),
    )

  const list = (
    <SettingsList label={WORDS.label}>
      {verifiedDevices(state).map((device) => (
        <DeviceItem
          key={device.sdId}
          device={device}
          own={device.sdId === ownId}
          busy={busy}
          question={asked === device.sdId && (v2 ? WORDS.askBodyV2 : WORDS.askBody)}
          onAsk={(open) => setAsked(open ? device.sdId : null)}
          onRemove={(lost) => remove(device, lost)}
        />
      ))}
    </SettingsList>
  )
  return (
    <SettingsSection title={WORDS.title} hint={WORDS.sectionHint}>
      <SettingsRow
        id="secretChats.devices"
        label={WORDS.label}
        hint={v2 ? WORDS.hintV2 : WORDS.hint}
        wide
        control={list}
      />
    </SettingsSection>
  )
}

interface DeviceItemProps {
  device: VerifiedDevice
  own: boolean
  busy: boolean
  /** The text of the open question. */
  question: string | false
  onAsk(open: boolean): void
  onRemove(lost: boolean): void
}

function DeviceItem({ device: { label, platform, online }, own, busy, question, onAsk, onRemove }: DeviceItemProps) {
  const Glyph = platform === 'android' ? Smartphone : Monitor
  const opener = useRef<HTMLButtonElement>(null)
  const close = () => {
    onAsk(false)
    opener.current?.focus()
  }
  const answer = (lost: boolean) => () => {
    close()
    onRemove(lost)
  }
  return (
    <SettingsListItem
      current={own}
      lead={<Glyph className={classNames('icon', online && styles.online)} aria-hidden />}
      title={
        <>
          <bdi>{label}</bdi>
          {own && <SettingsChip tone="accent">{WORDS.thisDevice}</SettingsChip>}
        </>
      }
      meta={online ? WORDS.online : WORDS.offline}
      actions={
        !own && (
          <Act
            label={WORDS.remove}
            ariaLabel={`Remove ${label}`}
            danger
            small
            off={busy}
            btnRef={opener}
            onAct={() => onAsk(true)}
          />
        )
      }
    >
      {question && (
        <div className={styles.question}>
          <p role="alert">
            <b>{WORDS.askTitle(label)}</b> {question}
          </p>
          <div className={shared.buttons}>
            <Act label={WORDS.lost} primary danger small off={busy} onAct={answer(true)} />
            <Act label={WORDS.justRemove} small off={busy} onAct={answer(false)} />
            <Act label={PANE.run.cancel} small onAct={close} />
          </div>
        </div>
      )}
    </SettingsListItem>
  )
}
