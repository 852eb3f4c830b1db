import Lock from 'lucide-react/icons/lock'
import ShieldAlert from 'lucide-react/icons/shield-alert'
import X from 'lucide-react/icons/x'
import { Banner, Button, classNames, IconButton } from '../../../ground/ui/controls/index.ts'
import styles from './secret.module.css'
import { TEXT } from './text.ts'

interface StripAction {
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

/** Stands in the composer's place. `isBrief`: mostly for a few frames only. */
export const SecretComposerBlock = ({ text, action, isBrief }: StripProps & { isBrief: boolean }) => (
  <Banner
    icon={Lock}
    tone={action && 'warn'}
    className={classNames(styles.block, isBrief && styles.late)}
    actions={action && <ActionButton {...action} />}
  >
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
