/*
 * Shows a QR code for comparing safety numbers in person, with a way over to comparing the numbers
 * themselves. The code is loaded once when the dialog mounts, and the dialog can be used while
 * that is pending.
 */
import { useEffect, useState } from 'react'
import { secretVerifyText } from '../../../domains/secret/index.ts'
import { useOnce } from '../../../ground/state/store.ts'
import { Button } from '../../../ground/ui/controls/index.ts'
import { Modal } from '../../../ground/ui/overlay/index.ts'
import { QrCode } from '../../../ground/ui/panes/index.ts'
import styles from './contact.module.css'

const QR_PX = 196

interface SecretVerifyModalProps {
  name: string
  /** Null when there is nothing to compare. Only the first one given is used. */
  loadQr(): Promise<string | null>
  onCompare(): void
  onClose(): void
}

export function SecretVerifyModal({ name, loadQr, onCompare, onClose }: SecretVerifyModalProps) {
  const text = secretVerifyText('computer', name)
  // The parent passes a new arrow function on each render. Keeping the first one holds the
  // effect's dependency steady, so a redraw does not load the code again.
  const load = useOnce(() => loadQr)
  // Undefined while loading, null when there is no code or loading failed, otherwise the text to
  // encode.
  const [qr, setQr] = useState<string | null>()
  useEffect(() => void load().then(setQr, () => setQr(null)), [load])

  // The vault's own question follows, and must not stand on top of this dialog.
  const compare = () => {
    onClose()
    onCompare()
  }
  return (
    <Modal className="w2" title={text.title} ariaLabel={text.title} onClose={onClose}>
      <div className={`body ${styles.verify}`}>
        <p>{qr === undefined ? '…' : qr === null ? text.unavailable : text.show}</p>
        {qr && <QrCode value={qr} size={QR_PX} ariaLabel={text.yourCode} />}
      </div>
      <footer>
        <Button onClick={compare}>{text.compare}</Button>
        <Button variant="primary" autoFocus onClick={onClose}>
          {text.close}
        </Button>
      </footer>
    </Modal>
  )
}
