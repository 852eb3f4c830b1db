/*
 * Draws up to two rows on a profile card: the state of a contact's safety number, and a button
 * into the secret chat. Nothing is drawn unless secret chats are enabled and the vault is
 * certified. The first row asks the controller to fetch the contact, reads the resulting entry
 * from the shared state and derives both words and action from it. Verifying goes through a
 * dialog, while other actions run directly.
 */
import Lock from 'lucide-react/icons/lock'
import ShieldAlert from 'lucide-react/icons/shield-alert'
import ShieldCheck from 'lucide-react/icons/shield-check'
import ShieldQuestionMark from 'lucide-react/icons/shield-question-mark'
import { useEffect, useState } from 'react'
import {
  contactEntryText,
  type SecretContactEntry,
  type SecretSyncController,
  secretThreadText,
  secretVerifyText,
  useContactAction,
  useSecretApi,
  useSecretThreads,
} from '../../../domains/secret/index.ts'
import { Button, classNames } from '../../../ground/ui/controls/index.ts'
import { useProfileViewer } from '../../../widgets/people/index.ts'
import styles from './contact.module.css'
import { SecretVerifyModal } from './SecretVerifyModal.tsx'

const TEXT = secretThreadText('computer')

interface SecretContactRowProps {
  userId: string
  name: string
  onOpenChat?(): void
}

/** On a friend's profile card: how far their safety number is trusted, and the way into the secret chat. */
export function SecretContactRow(props: SecretContactRowProps) {
  // The selector hands out the controller only when the gate is passed, so one null check hides
  // both rows. It also keeps `SafetyNumber` unmounted, and with it the lookup that its effect
  // starts.
  const controller = useSecretApi(({ state, controller }) =>
    state?.enabled && state.vault?.kind === 'certified' ? controller : null,
  )
  return (
    controller && (
      <>
        <SafetyNumber {...props} controller={controller} />
        <OpenChat {...props} />
      </>
    )
  )
}

function SafetyNumber({ userId, name, controller }: SecretContactRowProps & { controller: SecretSyncController }) {
  const entry = useSecretApi(({ state }) => state?.contacts[userId])
  const { busy, run } = useContactAction(userId)
  const [isVerifying, setVerifying] = useState(false)
  // Runs again when the card changes to another person. `void` drops the return value, since React
  // would take whatever an effect returns for its cleanup.
  useEffect(() => void controller.fetchContact(userId), [controller, userId])

  const { action } = contactEntryText(entry)
  // A 'verify' action only opens the dialog, and `run` follows from there if the person chooses to
  // compare. An entry without an action leaves `button` undefined, and the row then has words
  // only.
  const button =
    action?.kind === 'verify'
      ? { label: secretVerifyText('computer', name).open, onClick: () => setVerifying(true) }
      : action && { label: action.label, onClick: () => run(action.kind) }
  return (
    <>
      <SecretContactRowView view={entry} button={button} busy={busy} />
      {isVerifying && (
        <SecretVerifyModal
          name={name}
          loadQr={() => controller.safetyQr(userId)}
          onCompare={() => run('verify')}
          onClose={() => setVerifying(false)}
        />
      )}
    </>
  )
}

interface RowViewProps {
  view?: SecretContactEntry
  button?: { label: string; onClick(): void }
  busy: boolean
}

function SecretContactRowView({ view, button, busy }: RowViewProps) {
  const { label, detail, tone } = contactEntryText(view)
  // A tone outranks a verified pin, so a contact who was verified but now has a warning gets the
  // alert shield. Without a tone, an unverified pin and an entry that has not arrived both get the
  // question mark.
  const Shield = tone ? ShieldAlert : view?.pin?.verified ? ShieldCheck : ShieldQuestionMark
  return (
    <div className={classNames(styles.row, tone && styles[tone])}>
      <Shield className="icon s" aria-hidden />
      <div className={styles.lines}>
        <p role="status">
          <b>{label}</b> {detail}
        </p>
        {button && (
          <Button type="button" className="small" disabled={busy} onClick={() => button.onClick()}>
            {button.label}
          </Button>
        )}
      </div>
    </div>
  )
}

function OpenChat({ userId, onOpenChat }: SecretContactRowProps) {
  const threads = useSecretThreads()
  const { openSecret } = useProfileViewer()
  // The row needs both a viewer that can open secret chats and the list of threads, because the
  // label depends on whether that list already holds this person.
  if (!openSecret || !threads) return null
  // The card's owner hears of it first, for example to close the card, and then the chat opens.
  const open = () => {
    onOpenChat?.()
    openSecret(userId)
  }
  return (
    <div className={classNames(styles.row, styles.single)}>
      <Lock className="icon s" aria-hidden />
      <Button type="button" className="small" onClick={open}>
        {threads.some(({ id }) => id === userId) ? TEXT.open : TEXT.start}
      </Button>
    </div>
  )
}
