import CloudOff from 'lucide-react/icons/cloud-off'
import WifiOff from 'lucide-react/icons/wifi-off'
import { useState } from 'react'
import { useConnectionApi } from '../../ground/gateway/connection-context.ts'
import { useLasting } from '../../ground/state/lasting.ts'
import { useNetworkOnline } from '../../ground/state/page.ts'
import { Banner } from '../../ground/ui/controls/index.ts'

const FIRST_CONNECTION_GRACE_MS = 3000 // after the sign-in form, the person is known before the connection is up

export const ConnectionBanner = ({ signedIn }: { signedIn: boolean }) => signedIn && <WhileSignedIn />

function WhileSignedIn() {
  const authed = useConnectionApi((api) => api.authed)
  const networkOnline = useNetworkOnline()
  const [hasConnected, setHasConnected] = useState(authed)
  const overdue = useLasting(!hasConnected, FIRST_CONNECTION_GRACE_MS)
  if (authed && !hasConnected) setHasConnected(true)

  return !authed && (hasConnected || overdue) && <ConnectionBannerView networkOnline={networkOnline} />
}

const ConnectionBannerView = ({ networkOnline }: { networkOnline: boolean }) =>
  networkOnline ? (
    <Banner tone="warn" icon={CloudOff}>
      Reconnecting… can't reach Palvorin right now. Friend status is hidden; messages will send when it's back.
    </Banner>
  ) : (
    <Banner tone="error" icon={WifiOff}>
      No internet connection — friend status is hidden and messages will send when you reconnect.
    </Banner>
  )
