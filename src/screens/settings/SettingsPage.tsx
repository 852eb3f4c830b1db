import { useMemo } from 'react'
import { useSameRecord } from '../../ground/state/latest.ts'
import { usePreloadWhenIdle } from '../../ground/state/lazy-screen.tsx'
import { SettingsFrame } from '../../widgets/settings-frame/index.ts'
import type { AccountEntry } from './entries/entry.ts'
import { SETTINGS_INDEX } from './entries/index.ts'
import { type SettingsGate, type SettingsGates, settingsGates } from './gates.ts'
import type { SettingsPageProps, SettingsTab } from './page.ts'

import { PANES, PreviewDock } from './panes/index.ts'
import { TAB_GROUPS, TABS } from './tabs.ts'

const TEXTS = {
  dialog: 'Settings',
  nav: 'Settings categories',
  search: 'Search settings',
  close: 'Close settings',
  noun: 'setting',
}

const emptyHint = (example: string) =>
  `Try a shorter word — search covers each setting’s name, its explanation, and the names of its options (so “left”, “push to talk” or “${example}” all work).`

const OTHER_PANES = {
  async preload() {
    await Promise.all([...Object.values(PANES), PreviewDock].map((pane) => pane.preload()))
  },
}

const isOpen = (gate: SettingsGate | undefined, gates: SettingsGates) => gate === undefined || gates[gate]
const canOpenTab = (tab: SettingsTab, gates: SettingsGates) => isOpen(TABS[tab].gate, gates)
const canReachEntry = ({ tab, gate }: AccountEntry, gates: SettingsGates) =>
  canOpenTab(tab, gates) && isOpen(gate, gates)

export function SettingsPage({
  initialTab = 'general',
  initialJump,
  initialQuery,
  onClose,
  ...models
}: SettingsPageProps) {
  const { displayName, username } = models.profile.self
  const gates = useSameRecord(settingsGates(models))
  const index = useMemo(() => SETTINGS_INDEX.filter((entry) => canReachEntry(entry, gates)), [gates])
  usePreloadWhenIdle(OTHER_PANES)

  return (
    <SettingsFrame
      texts={{ ...TEXTS, emptyHint: emptyHint(canOpenTab('images', gates) ? '7 days' : 'dark') }}
      owner={{ name: displayName || username, tooltip: username }}
      tabs={TABS}
      groups={TAB_GROUPS}
      canOpen={(tab) => canOpenTab(tab, gates)}
      index={index}
      initialTab={initialTab}
      initialJump={initialJump}
      initialQuery={initialQuery}
      whenShut="stay"
      badge={(tab) => tab === 'aiAccess' && <WaitingCount count={models.ai?.settings?.drafts.length ?? 0} />}
      dock={(tab) => tab === 'appearance' && <PreviewDock chat={models.chat} />}
      onClose={onClose}
    >
      {({ tab, suspended, jumpToPane }) => {
        const Pane = PANES[tab]
        return <Pane {...models} suspended={suspended} onOpenPane={jumpToPane} />
      }}
    </SettingsFrame>
  )
}

function WaitingCount({ count }: { count: number }) {
  if (count === 0) return null
  return (
    <span className="badge" title={`${count} waiting for you`}>
      {count}
      <span className="sr"> waiting for you</span>
    </span>
  )
}
