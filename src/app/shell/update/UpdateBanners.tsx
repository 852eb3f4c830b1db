import CloudDownload from 'lucide-react/icons/cloud-download'
import PackageX from 'lucide-react/icons/package-x'
import { type InstallFailure, versionSuffix } from '../../../domains/update/index.ts'
import { Banner, Button } from '../../../ground/ui/controls/index.ts'

interface UpdateBannersProps {
  downloaded: boolean
  version: string | undefined
  failedInstall: InstallFailure | null
  cannotSelfUpdate: boolean
  onRestart(): void
  onRetry(): void
  onDismiss(): void
}

/** At most one banner. */
export function UpdateBanners(props: UpdateBannersProps) {
  const { downloaded, version, failedInstall, cannotSelfUpdate, onRestart, onRetry, onDismiss } = props
  if (cannotSelfUpdate) return <CannotUpdateBanner />
  if (downloaded) return <UpdateBanner version={version} onRestart={onRestart} />
  return failedInstall && <UpdateFailedBanner failure={failedInstall} onRetry={onRetry} onDismiss={onDismiss} />
}

function UpdateBanner({ version, onRestart }: Pick<UpdateBannersProps, 'version' | 'onRestart'>) {
  const restart = (
    <Button className="small" onClick={() => onRestart()}>
      Restart now
    </Button>
  )
  return (
    <Banner icon={CloudDownload} actions={restart}>
      Update{versionSuffix(version)} ready to install.
    </Banner>
  )
}

const failureText = ({ version, reason }: InstallFailure) =>
  reason === 'unverified'
    ? `Palvorin didn’t install update${versionSuffix(version)} because it couldn’t confirm the update came from ` +
      'Palvorin. Nothing was installed — you can keep using this version, and the next update will install as usual.'
    : `Palvorin couldn’t install update${versionSuffix(version)} — Windows may have blocked the installer. ` +
      'You’re still on this version and can keep using it.'

type FailedBannerProps = Pick<UpdateBannersProps, 'onRetry' | 'onDismiss'> & { failure: InstallFailure }

function UpdateFailedBanner({ failure, onRetry, onDismiss }: FailedBannerProps) {
  const actions = (
    <>
      <Button className="small" onClick={() => onRetry()}>
        Try again
      </Button>
      <Button variant="ghost" className="small" onClick={() => onDismiss()}>
        Dismiss
      </Button>
    </>
  )
  return (
    <Banner tone="warn" actions={actions}>
      {failureText(failure)}
    </Banner>
  )
}

function CannotUpdateBanner() {
  return (
    <Banner tone="warn" icon={PackageX}>
      This copy of Palvorin was run from a folder instead of being installed, so it can’t update itself. Install
      Palvorin to keep getting updates.
    </Banner>
  )
}
