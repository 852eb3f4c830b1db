/*
 * Draws the settings pane for people who write bots: a panel with their bots, a button that opens
 * the developer portal, and a text on what a bot is. The section asks for the bot list while it is
 * mounted and releases it afterwards. It holds one portal state, and both panels are handed the
 * same function to open the portal, so an opening asked for by the bots panel also shows as busy
 * or failed in the developer panel.
 */
import ExternalLink from 'lucide-react/icons/external-link'
import { useEffect, useState } from 'react'
import { Button } from '../../../../ground/ui/controls/index.ts'
import { SettingsNote, SettingsRow, SettingsSection } from '../../../../ground/ui/rows/index.ts'
import { HINTS } from '../../entries/hints.ts'
import type { PaneProps } from '../../page.ts'
import { BotsPanel } from './BotsPanel.tsx'

const UNREACHABLE = 'Couldn’t reach the server. Are you online?'
const EXPIRED = 'Your session has expired — sign out and back in, then try again.'

type PortalState = { phase: 'idle' | 'opening' } | { phase: 'error'; message: string }

/** The main process opens the address: whoever holds it is signed in, so it never reaches the page. */
async function openPortal(serverUrl: string): Promise<PortalState> {
  // A missing bridge and a rejected call both end as undefined, so they come out below as an error
  // state and not as an exception.
  const answer = await window.palvorin?.auth.openDeveloperPortal(serverUrl).catch(() => undefined)
  if (answer?.ok) return { phase: 'idle' }
  // Only an expired session has its own words. Any other reason, such as 'network', or no answer
  // at all reads as unreachable.
  return { phase: 'error', message: answer?.reason === 'not-authenticated' ? EXPIRED : UNREACHABLE }
}

export function DeveloperSettingsSection({ dev }: Pick<PaneProps, 'dev'>) {
  const { serverUrl, bots, botsFetchedAt, requestBots, releaseBots } = dev
  const [state, setState] = useState<PortalState>({ phase: 'idle' })

  // Asking and releasing are a pair. Both functions need to keep their identity between renders,
  // or each redraw would release the list and ask for it again.
  useEffect(() => {
    requestBots()
    return releaseBots
  }, [requestBots, releaseBots])

  async function open() {
    // The guard is here and not just on the portal button, since BotsPanel gets this function too.
    if (state.phase === 'opening') return
    // This also replaces an earlier error, so its message goes away while the new attempt runs.
    setState({ phase: 'opening' })
    setState(await openPortal(serverUrl))
  }

  return (
    <>
      <BotsPanel bots={bots} fetchedAt={botsFetchedAt} onRefresh={requestBots} onOpenPortal={open} />
      <DeveloperPanel state={state} onOpen={open} />
    </>
  )
}

/**
 * The aria-live box stays mounted while it is empty, because screen readers announce changes
 * within a region that is already there.
 */
function DeveloperPanel({ state, onOpen }: { state: PortalState; onOpen(): void }) {
  const opening = state.phase === 'opening'
  return (
    <>
      <SettingsSection title="Building your own">
        <SettingsRow
          id="developer.portal"
          label="Developer portal"
          hint={HINTS['developer.portal']}
          wide
          control={
            <div>
              <Button type="button" variant="primary" loading={opening} unavailable={opening} onClick={onOpen}>
                {!opening && <ExternalLink className="icon" aria-hidden />}
                {opening ? 'Opening…' : 'Open developer portal'}
              </Button>
            </div>
          }
        >
          <div className="below live-region" aria-live="polite">
            {state.phase === 'error' && <SettingsNote tone="error">{state.message}</SettingsNote>}
          </div>
        </SettingsRow>
      </SettingsSection>
      <SettingsSection
        title="What a bot is"
        hint="A bot is a small program you host yourself — a script on your PC, a Raspberry Pi, anywhere. It talks to Palvorin over one WebSocket."
      >
        <SettingsNote>
          A bot can read and post in the channels a community manager grants it, and nothing else. It can never join a
          call, never see your DMs, and never hold moderation permissions — those aren’t un-granted, they’re
          unreachable. To get yours into a community, send whoever manages it the <b>install link</b> from the portal —
          opening that link shows them your bot and adds it with one confirmation. The portal also hosts the full{' '}
          <b>bot API documentation</b>, which needs no sign-in.
        </SettingsNote>
      </SettingsSection>
    </>
  )
}
