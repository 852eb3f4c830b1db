// The banner and the request dialog of remote control. Both only draw; the call holds the state.
import Hand from 'lucide-react/icons/hand'
import MousePointerClick from 'lucide-react/icons/mouse-pointer-click'
import { useId } from 'react'
import { Banner, Button } from '../../ground/ui/controls/index.ts'
import { Modal } from '../../ground/ui/overlay/index.ts'
import styles from './RemoteControl.module.css'

interface ControlBannerProps {
  controlledByName?: string | null
  controllingName?: string | null
  /** The person's own mouse has taken over, and the other's input is held back. */
  paused: boolean
  onStop(): void
  onRelease(): void
}

export function ControlBanner({ controlledByName, controllingName, paused, onStop, onRelease }: ControlBannerProps) {
  if (controlledByName) {
    const name = <b dir="auto">{controlledByName}</b>
    return (
      <div className={paused ? 'banner warn' : 'banner error'} role="alert">
        <Hand className="icon" aria-hidden />
        <span>
          {paused ? (
            <>Control paused — release your mouse to let {name} resume</>
          ) : (
            <>{name} is controlling your screen</>
          )}
        </span>
        <Button type="button" variant="danger" className="small" onClick={() => onStop()}>
          Stop
        </Button>
      </div>
    )
  }
  if (!controllingName) return null

  const release = (
    <Button type="button" className="small" onClick={() => onRelease()}>
      Release (Esc)
    </Button>
  )
  return (
    <Banner icon={MousePointerClick} actions={release}>
      Controlling <b dir="auto">{controllingName}</b>'s screen
    </Banner>
  )
}

interface ControlRequestModalProps {
  name: string
  onGrant(): void
  onDeny(): void
}

/** Neither button starts with the focus: a key meant for something else must not answer. */
export function ControlRequestModal({ name, onGrant, onDeny }: ControlRequestModalProps) {
  const warning = useId()
  return (
    <Modal
      className="w1"
      ariaLabel={`${name} requests control`}
      ariaDescribedBy={warning}
      dismissable={false}
      blocksBack
      onClose={() => onDeny()}
    >
      <div className={styles.request}>
        <span className={styles.disc}>
          <MousePointerClick className="icon xl" aria-hidden />
        </span>
        <h2 dir="auto">{name}</h2>
        <p id={warning}>
          wants to control your screen. They'll be able to move your mouse and type until you stop sharing or click
          Stop.
        </p>
      </div>
      <footer className={styles.answers}>
        <Button type="button" variant="ghost" onClick={() => onDeny()}>
          Deny
        </Button>
        <Button type="button" variant="primary" onClick={() => onGrant()}>
          Allow control
        </Button>
      </footer>
    </Modal>
  )
}
