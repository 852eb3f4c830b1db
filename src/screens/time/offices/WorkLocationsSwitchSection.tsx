import { useState } from 'react'
import { type CommunityRecord, useChannelPerms, useNonceWrite } from '../../../domains/communities/index.ts'
import { useWorkLocationsApi } from '../../../domains/time/index.ts'
import { SettingsNote, SettingsRow, SettingsSection } from '../../../ground/ui/rows/index.ts'
import { useOnline } from '../common/TimeCard.tsx'

export function WorkLocationsSwitchSection({ community: { id, workLocationsOff } }: { community: CommunityRecord }) {
  const setEnabled = useWorkLocationsApi((api) => api.setWorkLocationsEnabled)
  const { canManageCommunity } = useChannelPerms(id)
  const online = useOnline()
  const enabled = workLocationsOff !== true
  const [asked, setAsked] = useState(enabled)
  const write = useNonceWrite({ confirmed: asked === enabled })

  function change(next: boolean) {
    if (write.busy) return
    setAsked(next)
    write.start('work-locations-policy-set', (nonce) => setEnabled(id, next, nonce))
  }

  return (
    <SettingsSection title="Where people work">
      <SettingsRow
        id="community.workLocations"
        label="Where people work"
        hint="Everyone can mark the days they work from home, an office or somewhere else, and sees where colleagues are on the calendar. Off hides it for everyone; what was marked is kept and comes back when it is on again."
        checked={write.busy ? asked : enabled}
        disabled={!canManageCommunity || !online}
        onChange={change}
      />
      {write.error && (
        <div role="alert">
          <SettingsNote tone="error">{write.error}</SettingsNote>
        </div>
      )}
    </SettingsSection>
  )
}
