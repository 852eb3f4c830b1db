import Lock from 'lucide-react/icons/lock'
import ShieldAlert from 'lucide-react/icons/shield-alert'
import X from 'lucide-react/icons/x'
import { Banner, Button, IconButton } from '../../../ground/ui/controls/index.ts'
import styles from './secret.module.css'
import { TEXT } from './text.ts'

export interface StripAction {
  label: string
  busy?: boolean
  onClick(): void
}

interface StripProps {
  text: string
  action?: StripAction
}

const ActionButton = ({ label, busy, onClick }: StripAction) => (
  <Button type="button" className="small" disabled={busy} onClick={() => onClick()}>
    {label}
  </Button>
)

/** Stands in the composer's place. */
export const SecretComposerBlock = ({ text, action }: StripProps) => (
  <Banner icon={Lock} tone={action && 'warn'} className={styles.block} actions={action && <ActionButton {...action} />}>
    {text}
  </Banner>
)

export const SecretTamperBanner = ({ text, action }: StripProps) => (
  <div className="banner error" role="alert">
    <ShieldAlert className="icon" aria-hidden />
    <span>{text}</span>
    {action && <ActionButton {...action} />}
  </div>
)

export const SecretLimitsLine = ({ text, action, onDismiss }: StripProps & { onDismiss(): void }) => (
  <div className="banner" role="note">
    <Lock className="icon" aria-hidden />
    <span>{text}</span>
    {action && <ActionButton {...action} />}
    <IconButton icon={X} small label={TEXT.limits.dismiss} title={TEXT.limits.dismiss} onClick={() => onDismiss()} />
  </div>
)
