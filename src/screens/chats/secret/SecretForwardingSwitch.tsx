import Forward from 'lucide-react/icons/forward'
import { useId, useState } from 'react'
import { Switch } from '../../../ground/ui/controls/index.ts'
import styles from './secret.module.css'
import { TEXT } from './text.ts'

interface SecretForwardingSwitchProps {
  mine: boolean
  /** Null while it isn't known. */
  peer: boolean | null
  peerName: string
  onChange(allow: boolean): Promise<void>
}

export function SecretForwardingSwitch({ mine, peer, peerName, onChange }: SecretForwardingSwitchProps) {
  const id = useId()
  const [isChanging, setChanging] = useState(false)
  const { label, hint, theyAllow, theyDont } = TEXT.forwarding
  const change = (allow: boolean) => {
    setChanging(true)
    void onChange(allow).finally(() => setChanging(false))
  }
  return (
    <label className={styles.forwarding} htmlFor={id} title={hint}>
      <Forward className={`icon s ${styles.glyph}`} aria-hidden />
      <span className={styles.words}>
        <span className="cut">{label}</span>
        <span id={`${id}-peer`} className={`cut ${styles.theirs}`}>
          {peer !== null && (peer ? theyAllow : theyDont)(peerName)}
        </span>
      </span>
      <Switch
        id={id}
        ariaLabel={label}
        ariaDescribedBy={`${id}-peer`}
        checked={mine}
        disabled={isChanging}
        onChange={change}
      />
    </label>
  )
}
