import { useMemo, useState } from 'react'
import { InviteProvider } from '../domains/communities/index.ts'
import { DiagnosticsContext } from '../domains/diagnostics/index.ts'
import { MediaProvider } from '../domains/media/index.ts'
import { ErrorBoundary } from '../ground/ui/panes/index.ts'
import { AuthScreen, ConnectingCard } from '../screens/sign-in/index.ts'
import { GatewayProvider } from './contexts.tsx'
import { Home } from './Home.tsx'
import { ProfileViewerHost } from './ProfileViewerHost.tsx'
import { RootDialogs } from './RootDialogs.tsx'
import { ConnectionBanner } from './shell/ConnectionBanner.tsx'
import { CrashReportBanner } from './shell/CrashReportBanner.tsx'
import { AppFrame } from './shell/Frame.tsx'
import { TitleBar } from './shell/title-bar/TitleBar.tsx'
import { UpdateBanners } from './shell/update/UpdateBanners.tsx'
import { MinVersionHost } from './shell/update/UpdateRequiredScreen.tsx'
import type { Root } from './use-root.ts'

export function RootView({ root }: { root: Root }) {
  const { gateway, server, nav, transfers } = root
  const invites = useMemo(
    () => ({ inviteBase: server.inviteBase, openCommunity: nav.navCommunity }),
    [server.inviteBase, nav.navCommunity],
  )
  const mediaClient = gateway.features.mediaAttachments === true && transfers ? transfers.mediaClient : null

  return (
    <DiagnosticsContext value={root.debugAudio}>
      <GatewayProvider value={gateway.domains}>
        <InviteProvider value={invites}>
          <MediaProvider value={mediaClient}>
            <ProfileViewerHost selfId={root.self?.id ?? null} nav={nav} onCall={root.session?.onFriendCall}>
              <AppFrame>
                <TitleBar />
                <Banners root={root} />
                <ErrorBoundary resetKey={root.self?.id}>
                  <MainArea root={root} />
                </ErrorBoundary>
              </AppFrame>
              <RootDialogs root={root} />
            </ProfileViewerHost>
          </MediaProvider>
        </InviteProvider>
      </GatewayProvider>
    </DiagnosticsContext>
  )
}

function Banners({ root: { liveSelf, gateway, update, session, diagnostics } }: { root: Root }) {
  const [crashBannerDismissed, setCrashBannerDismissed] = useState(false)
  // The screen that demands an update says all of this itself.
  const optional = gateway.updateRequired === null
  return (
    <>
      <ConnectionBanner signedIn={liveSelf !== null} />
      <UpdateBanners
        downloaded={optional && update.downloaded}
        cannotSelfUpdate={optional && update.cannotSelfUpdate}
        version={update.version}
        failedInstall={update.failedInstall}
        onRestart={session?.restartForUpdate ?? update.restart}
        onRetry={update.retryFailedInstall}
        onDismiss={update.dismissFailedInstall}
      />
      {!diagnostics.autoUpload && diagnostics.pending > 0 && !crashBannerDismissed && (
        <CrashReportBanner diagnostics={diagnostics} onDismiss={() => setCrashBannerDismissed(true)} />
      )}
    </>
  )
}

function MainArea({ root }: { root: Root }) {
  const { auth, gateway, server, update, nav } = root
  // Nothing takes an open call off the screen.
  if (nav.inCall) return <Home root={root} />
  if (gateway.updateRequired) {
    return <MinVersionHost floor={gateway.updateRequired} update={update} url={server.serverApi.value} />
  }
  if (!auth.checked) return <ConnectingCard />
  return auth.self ? <Home root={root} /> : <AuthScreen auth={auth} serverApi={server.serverApi} />
}
