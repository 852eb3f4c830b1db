import { useRef } from 'react'
import { secretThreadText, useSecretApi } from '../../domains/secret/index.ts'
import { Button } from '../../ground/ui/controls/index.ts'
import { Modal } from '../../ground/ui/overlay/index.ts'
import styles from './secret.module.css'
import { HERE } from './words.ts'

const { limits } = secretThreadText(HERE)

export function SecretLimitsModal({ onClose }: { onClose(): void }) {
  const ok = useRef<HTMLButtonElement>(null)
  const keepsHistory = useSecretApi(({ state }) => ({ v2: state?.vault?.kind === 'certified' && state.vault.v2 })).v2
  return (
    <Modal title={limits.title} ariaLabel={limits.title} className="w3" initialFocusRef={ok} onClose={onClose}>
      <div className={`body ${styles.limits}`}>
        {(keepsHistory ? limits.bodyV2 : limits.body).map((paragraph) => (
          <p key={paragraph}>{paragraph}</p>
        ))}
      </div>
      <footer>
        <Button ref={ok} type="button" variant="primary" onClick={onClose}>
          {limits.ok}
        </Button>
      </footer>
    </Modal>
  )
}
