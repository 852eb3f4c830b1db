import { useEffect, useId, useState } from 'react'
import { httpBase } from '../../../../shared/server.ts'
import type { AutoUpdate } from '../../../domains/update/index.ts'
import { Button, StatusLine, styleVariables } from '../../../ground/ui/controls/index.ts'
import { SignInFrame } from '../../../screens/sign-in/index.ts'
import styles from './UpdateRequiredScreen.module.css'

interface MinVersionHostProps {
  floor: { minVersion: string }
  update: AutoUpdate
  /** The server in use. */
  url: string
}

/** Stands in for everything else while the server refuses this version. */
export function MinVersionHost({ floor, update, url }: MinVersionHostProps) {
  return (
    <UpdateRequiredScreen
      minVersion={floor.minVersion}
      downloaded={update.downloaded}
      downloadPercent={update.downloadPercent}
      cannotSelfUpdate={update.cannotSelfUpdate}
      downloadUrl={httpBase(url)}
      onRestart={update.restart}
      onCheck={update.retryFailedInstall}
    />
  )
}

interface WayOutProps extends Pick<AutoUpdate, 'downloaded' | 'downloadPercent' | 'cannotSelfUpdate'> {
  downloadUrl: string
  onRestart(): void
  onCheck(): void
}

function UpdateRequiredScreen({ minVersion, ...wayOut }: WayOutProps & { minVersion: string }) {
  const id = useId()
  const version = useAppVersion()
  return (
    <SignInFrame subtitle={<span id={`${id}-label`}>Update Palvorin to keep using it</span>}>
      <section className={styles.column} aria-labelledby={`${id}-label`} aria-describedby={`${id}-reason`}>
        <p id={`${id}-reason`} className={styles.reason}>
          This version{version && ` (${version})`} is no longer supported.
          {minVersion && ` Palvorin ${minVersion} or newer is needed.`}
        </p>
        <WayOut {...wayOut} />
      </section>
    </SignInFrame>
  )
}

function WayOut({ downloaded, downloadPercent, cannotSelfUpdate, downloadUrl, onRestart, onCheck }: WayOutProps) {
  const openWebsite = () => window.open(downloadUrl, '_blank', 'noopener')
  if (cannotSelfUpdate) {
    return (
      <>
        <div className="note warn">
          <StatusLine className={styles.notice}>
            This copy was run from a folder instead of being installed, so it can’t update itself.
          </StatusLine>
        </div>
        <Button variant="primary" className="wide" onClick={openWebsite}>
          Download Palvorin
        </Button>
      </>
    )
  }

  const isComing = downloaded || downloadPercent !== null
  // One button throughout, so that the focus is still on it when the update is ready.
  return (
    <>
      {downloadPercent !== null && <Progress percent={downloadPercent} />}
      <Button
        variant="primary"
        className="wide"
        unavailable={downloadPercent !== null}
        onClick={() => (downloaded ? onRestart() : onCheck())}
      >
        {isComing ? 'Restart to update' : 'Check for the update'}
      </Button>
      {!isComing && (
        <Button className={`link ${styles.link}`} onClick={openWebsite}>
          Or download it from the website
        </Button>
      )}
    </>
  )
}

/** The number stands outside the status line, or every percent would be spoken. */
function Progress({ percent }: { percent: number }) {
  return (
    <div className={styles.download}>
      <div className="progress">
        <i style={styleVariables({ '--value': `${percent}%` })} />
      </div>
      <StatusLine className={styles.notice}>Downloading the update…</StatusLine> {percent}%
    </div>
  )
}

function useAppVersion(): string {
  const [version, setVersion] = useState('')
  useEffect(() => {
    // The sentence reads well without it.
    window.palvorin?.getAppVersion().then(setVersion, () => {})
  }, [])
  return version
}
