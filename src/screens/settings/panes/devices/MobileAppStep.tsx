/*
 * Draws the step for getting the Android app: a QR code and a copy button for the download, with
 * version and size, and below them the prompts to expect while installing. The state decides
 * whether a loading note, an error with a retry or the download is shown. The prompts are there in
 * all three cases.
 */
import Check from 'lucide-react/icons/check'
import Copy from 'lucide-react/icons/copy'
import { formatBytes } from '../../../../domains/media/index.ts'
import { Button, useCopyFeedback } from '../../../../ground/ui/controls/index.ts'
import { FocusKeeper } from '../../../../ground/ui/overlay/index.ts'
import { QrCode } from '../../../../ground/ui/panes/index.ts'
import { SettingsNote, SettingsRetry, SettingsRow } from '../../../../ground/ui/rows/index.ts'
import { HINTS } from '../../entries/hints.ts'
import styles from './devices.module.css'
import type { MobileAppInfo, MobileAppState } from './mobile-app.ts'

/**
 * The three conditions exclude each other, so one view is drawn at a time. They share one live
 * FocusKeeper, which stays mounted and so can announce the step from loading to ready.
 */
export function MobileAppStep({ state, retry }: { state: MobileAppState; retry(): void }) {
  return (
    <SettingsRow
      id="mobile.download"
      label="1 · Get the app"
      hint={HINTS['mobile.download']}
      wide
      control={
        <FocusKeeper live>
          {state.at === 'loading' && <SettingsNote>Fetching app details…</SettingsNote>}
          {state.at === 'error' && (
            <SettingsNote tone="error" action={<SettingsRetry onRetry={retry} />}>
              {state.message}
            </SettingsNote>
          )}
          {state.at === 'ready' && <Download {...state.info} />}
        </FocusKeeper>
      }
      below={<InstallPrompts />}
    />
  )
}

/**
 * The QR code and the copy button carry the same address, so scanning and pasting lead to the same
 * file.
 */
function Download({ versionName, apkUrl, size }: MobileAppInfo) {
  const { copied, copy } = useCopyFeedback()
  // The capital letter matters: JSX would take a lower-case name for an HTML tag. Glyph and
  // wording both follow `copied`, so they change together.
  const Glyph = copied ? Check : Copy
  return (
    <div className={styles.scan}>
      <QrCode value={apkUrl} />
      <div className={styles.beside}>
        <b>Palvorin for Android · v{versionName}</b>
        <SettingsNote>APK download · {formatBytes(size)}</SettingsNote>
        <Button variant="ghost" onClick={() => void copy(apkUrl)}>
          <Glyph className="icon s" aria-hidden />
          {copied ? 'Copied' : 'Copy download link'}
        </Button>
      </div>
    </div>
  )
}

/**
 * The list is numbered because the prompts come in this order: the browser's at the download, then
 * the permission to install, then the scan. Keep that order when the text changes.
 */
function InstallPrompts() {
  return (
    <>
      <SettingsNote>
        Palvorin isn’t in the Play Store, so Android is (rightly!) suspicious of it. Expect three prompts the first time
        — all normal for an app installed this way:
      </SettingsNote>
      <ol className={styles.prompts}>
        <li>
          <b>The download warning.</b> Your browser may say the file “might be harmful” — that’s its blanket warning for
          any APK. Choose <em>Download anyway</em>.
        </li>
        <li>
          <b>“Install unknown apps.”</b> Android asks once to let your browser install apps. Flip the toggle for it and
          go back — you won’t be asked again.
        </li>
        <li>
          <b>The Play Protect check.</b> Google may warn about an “unsafe app” or an unknown developer and offer to scan
          it. Scanning is fine — send it, or pick <em>More details → Install without scanning</em>.
        </li>
      </ol>
    </>
  )
}
