import Check from 'lucide-react/icons/check'
import RefreshCw from 'lucide-react/icons/refresh-cw'
import Smartphone from 'lucide-react/icons/smartphone'
import { Button } from '../../../../ground/ui/controls/index.ts'
import { QrCode } from '../../../../ground/ui/panes/index.ts'
import { SettingsNote, SettingsRow } from '../../../../ground/ui/rows/index.ts'
import { buildLinkQrPayload, type LinkState } from './device-link.ts'
import styles from './devices.module.css'
import { FocusKeeper } from './FocusKeeper.tsx'
import { TryAgain } from './TryAgain.tsx'

interface LinkStepProps {
  serverUrl: string
  state: LinkState
  refresh(): void
}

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

function Code({ serverUrl, state, refresh }: LinkStepProps) {
  if (state.at === 'error') return <TryAgain message={state.message} onRetry={refresh} />
  if (state.at === 'redeemed') return <Redeemed onLinkAnother={refresh} />
  if (state.at === 'minting') {
    return (
      <div className={styles.scan}>
        <div className={styles.blank} />
        <SettingsNote>Generating a code…</SettingsNote>
      </div>
    )
  }
  return (
    <div className={styles.scan}>
      <QrCode
        value={buildLinkQrPayload({ url: serverUrl, code: state.code })}
        ariaLabel="QR code to sign in on your phone"
      />
      <div className={styles.beside}>
        <b>Scan to sign in</b>
        <SettingsNote>This code expires in about a minute and refreshes itself.</SettingsNote>
        <Button variant="ghost" onClick={refresh}>
          <RefreshCw className="icon s" aria-hidden /> New code
        </Button>
      </div>
    </div>
  )
}

function Redeemed({ onLinkAnother }: { onLinkAnother(): void }) {
  return (
    <div className={styles.scan}>
      <div className={styles.done}>
        <Check aria-hidden />
      </div>
      <div className={styles.beside}>
        <b>Your phone is signed in.</b>
        <SettingsNote>That was a one-time code — it can’t be used again.</SettingsNote>
        <Button variant="ghost" onClick={onLinkAnother}>
          <Smartphone className="icon s" aria-hidden /> Link another device
        </Button>
      </div>
    </div>
  )
}
