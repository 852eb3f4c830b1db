/*
 * Draws the step that signs a phone in with a QR code. It keeps no state of its own: the link
 * state picks one of four views, namely an error, a finished sign-in, a blank while a code is
 * made, or the code itself. The buttons in these views all lead to the same refresh. A
 * secret-chats approval is followed alongside and can hold that button back while it is live.
 */
import Check from 'lucide-react/icons/check'
import RefreshCw from 'lucide-react/icons/refresh-cw'
import Smartphone from 'lucide-react/icons/smartphone'
import { runLive, type SecretRun, secretRunText } from '../../../../domains/secret/index.ts'
import { Button } from '../../../../ground/ui/controls/index.ts'
import { FocusKeeper } from '../../../../ground/ui/overlay/index.ts'
import { QrCode } from '../../../../ground/ui/panes/index.ts'
import { SettingsNote, SettingsRow } from '../../../../ground/ui/rows/index.ts'
import { buildLinkQrPayload, type LinkState } from './device-link.ts'
import styles from './devices.module.css'
import { TryAgain } from './TryAgain.tsx'

/**
 * Shown only beside a code that carries a secret.
 */
const SECRET_LINK_QR_NOTE =
  'It also lets your phone read your secret chats — you’ll be asked to compare numbers first. It’s hidden from screen shares while it’s here.'

interface LinkStepProps {
  serverUrl: string
  state: LinkState
  /** The secret-chats approval that a sign-in code opened. */
  approval: SecretRun | null
  refresh(): void
}

/**
 * The live FocusKeeper stays mounted around the changing views, so that a change is announced and
 * the focus has somewhere to go when a pressed button disappears.
 */
export function LinkStep(props: LinkStepProps) {
  return (
    <SettingsRow
      id="devices.link"
      label="2 · Sign it in"
      hint={
        <>
          Open the Android app, tap <b>Scan QR to sign in</b>, and point your phone at <em>this</em> code — it links
          your phone to this account with its own session, no password typing.
        </>
      }
      wide
      control={
        <FocusKeeper live>
          <Code {...props} />
        </FocusKeeper>
      }
    />
  )
}

function Code({ serverUrl, state, approval, refresh }: LinkStepProps) {
  if (state.at === 'error') return <TryAgain message={state.message} onRetry={refresh} />
  if (state.at === 'redeemed') return <Redeemed approval={approval} onLinkAnother={refresh} />
  if (state.at === 'minting') {
    return (
      <div className={styles.scan}>
        <div className={styles.blank} />
        <SettingsNote>Generating a code…</SettingsNote>
      </div>
    )
  }
  // The returns above leave only the ready state, so code and secret can be read here. “New code”
  // is held back once a live approval has moved past 'waiting': from then on a phone is busy with
  // it. While it still waits, the code may be replaced.
  return (
    <div className={styles.scan}>
      <QrCode
        value={buildLinkQrPayload({ url: serverUrl, code: state.code, secret: state.secret })}
        ariaLabel="QR code to sign in on your phone"
      />
      <div className={styles.beside}>
        <b>Scan to sign in</b>
        <SettingsNote>This code expires in about a minute and refreshes itself.</SettingsNote>
        {state.secret && <SettingsNote>{SECRET_LINK_QR_NOTE}</SettingsNote>}
        <Button variant="ghost" unavailable={runLive(approval) && approval?.phase !== 'waiting'} onClick={refresh}>
          <RefreshCw className="icon s" aria-hidden /> New code
        </Button>
      </div>
    </div>
  )
}

/**
 * Stricter than the view with the code: any live approval holds the button back, 'waiting'
 * included. Without an approval, the line with its title is left out.
 */
function Redeemed({ approval, onLinkAnother }: { approval: SecretRun | null; onLinkAnother(): void }) {
  return (
    <div className={styles.scan}>
      <div className={styles.done}>
        <Check aria-hidden />
      </div>
      <div className={styles.beside}>
        <b>Your phone is signed in.</b>
        <SettingsNote>That was a one-time code — it can’t be used again.</SettingsNote>
        {approval && <SettingsNote>{secretRunText(approval).title}</SettingsNote>}
        <Button variant="ghost" unavailable={runLive(approval)} onClick={onLinkAnother}>
          <Smartphone className="icon s" aria-hidden /> Link another device
        </Button>
      </div>
    </div>
  )
}
