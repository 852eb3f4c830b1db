import { useState } from 'react'
import { SettingsRow } from '../../../../ground/ui/rows/index.ts'
import { Act } from '../../Act.tsx'
import shared from '../../secret.module.css'
import { unlessDeclined } from '../../use-act.ts'
import { HISTORY, type SectionProps } from '../pane.ts'
import styles from '../settings.module.css'
import { useOpen } from '../use-open.ts'

const WORDS = HISTORY.lost

interface LostRowProps extends SectionProps {
  others: readonly { sdId: string; label: string }[]
}

export function LostRow({ actions, busy, act, others }: LostRowProps) {
  const { open, setOpen, focusRef } = useOpen()
  const [ticked, setTicked] = useState<string[]>([])
  // Another device may have removed a ticked one meanwhile.
  const lost = others.map(({ sdId }) => sdId).filter((sdId) => ticked.includes(sdId))

  const tick = (sdId: string, on: boolean) => setTicked(on ? [...ticked, sdId] : ticked.filter((id) => id !== sdId))
  function close() {
    setOpen(false)
    setTicked([])
  }
  const go = () => act(async () => unlessDeclined(await actions.lostOrStolen(lost).finally(close), WORDS.result))

  const control = open ? (
    <fieldset className={styles.picker} disabled={busy}>
      <legend>{WORDS.pick}</legend>
      {others.map(({ sdId, label }, index) => (
        <label key={sdId} className="check">
          <input
            ref={index === 0 ? focusRef : undefined}
            type="checkbox"
            checked={ticked.includes(sdId)}
            onChange={(event) => tick(sdId, event.target.checked)}
          />
          <bdi>{label}</bdi>
        </label>
      ))}
      <div className={shared.buttons}>
        <Act label={WORDS.cancel} onAct={close} />
        <Act label={WORDS.go} primary danger off={busy || lost.length === 0} onAct={go} />
      </div>
    </fieldset>
  ) : (
    <Act label={WORDS.button} off={busy || others.length === 0} btnRef={focusRef} onAct={() => setOpen(true)} />
  )
  return <SettingsRow id="secretChats.lost" label={WORDS.label} hint={WORDS.hint} wide={open} control={control} />
}
