import Check from 'lucide-react/icons/check'
import Copy from 'lucide-react/icons/copy'
import QrGlyph from 'lucide-react/icons/qr-code'
import UserPlus from 'lucide-react/icons/user-plus'
import type { SyntheticEvent } from 'react'
import { HANDLE_SHAPE_PROBLEM } from '../../domains/friends/index.ts'
import { Button, classNames, Field, IconButton, useCopyFeedback } from '../../ground/ui/controls/index.ts'
import { Handle } from '../../ground/ui/identity/index.ts'
import { FriendQr } from '../../widgets/people/index.ts'
import styles from './AddFriendPane.module.css'
import type { Adding } from './use-add-friend.ts'

export function AddFriendPane({ ownHandle, adding }: { ownHandle?: string; adding: Adding }) {
  const submit = (event: SyntheticEvent) => {
    event.preventDefault()
    adding.submit()
  }
  return (
    <div className="page-body">
      <section className={styles.pane}>
        <h2>Add a friend</h2>
        <form onSubmit={submit}>
          <Field
            className="tall"
            label="Add a friend by their handle"
            labelHidden
            placeholder="Add by handle — Name#1234"
            title="Enter a friend's full handle, e.g. Name#1234"
            autoFocus
            autoComplete="off"
            spellCheck={false}
            value={adding.text}
            onChange={(event) => adding.edit(event.target.value)}
            action={<IconButton type="submit" icon={UserPlus} label="Send friend request" className={styles.send} />}
            error={adding.misshapen && HANDLE_SHAPE_PROBLEM}
            hint={
              <>
                Friends are added by their full handle, e.g. <b>Name#1234</b>.
              </>
            }
          />
        </form>
        {ownHandle && <OwnHandle handle={ownHandle} qrShown={adding.qrShown} onToggleQr={adding.toggleQr} />}
      </section>
    </div>
  )
}

function OwnHandle({ handle, qrShown, onToggleQr }: { handle: string; qrShown: boolean; onToggleQr(): void }) {
  const { copied, copy } = useCopyFeedback()
  const CopyGlyph = copied ? Check : Copy
  return (
    <div className={styles.own}>
      <p className={classNames('grow', styles.handle)}>
        <span className={styles.caption}>Your handle</span> <Handle className={styles.value} handle={handle} />
      </p>
      <Button variant="ghost" className="small" aria-label="Copy your handle" onClick={() => copy(handle)}>
        <CopyGlyph className="icon" aria-hidden />
        {copied ? 'Copied' : 'Copy'}
      </Button>
      <Button
        variant="ghost"
        className="small"
        title={qrShown ? 'Hide your QR code' : 'Show a QR code a phone can scan to add you'}
        onClick={onToggleQr}
      >
        <QrGlyph className="icon" aria-hidden />
        {qrShown ? 'Hide code' : 'QR code'}
      </Button>
      {qrShown && <FriendQr handle={handle} who="you" />}
    </div>
  )
}
