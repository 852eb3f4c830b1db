import { act, render } from '@testing-library/react'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { FriendRecord, ServerFeatures, UserRecord } from '../../../shared/frames/index.ts'
import { playDomains } from '../../app/test-domains.tsx'
import { usePresencePrefs } from '../../domains/account/index.ts'
import { useChatAppearance, useTheme } from '../../domains/appearance/index.ts'
import { useAppBehavior } from '../../domains/behavior/index.ts'
import { useCallPrefs } from '../../domains/calls/index.ts'
import { useDiagnostics } from '../../domains/diagnostics/index.ts'
import { useKeybinds } from '../../domains/keybinds/index.ts'
import { useMediaPrefs } from '../../domains/media/index.ts'
import { useNotificationPrefs } from '../../domains/notifications/index.ts'
import { useServerConfig } from '../../domains/session/index.ts'
import { friend } from '../../widgets/forwarding/test-forwards.ts'
import { registerStatusEditor } from '../../widgets/people/index.ts'
import type { SettingsPageProps, SettingsTarget } from './page.ts'
import { SettingsHost } from './SettingsHost.tsx'
import { useWhatsNew } from './whats-new/use-whats-new.ts'

const SELF = { id: 'me', username: 'Mirel#2070', displayName: 'Mirel' }
const SERVER = 'wss://chat.example'

// The page is a mock; the domains and the preferences are the real ones.
let page: SettingsPageProps
vi.mock('./SettingsPage.tsx', () => ({
  SettingsPage(props: SettingsPageProps) {
    page = props
    return null
  },
}))

const closeSettings = vi.fn()
beforeEach(() => void vi.clearAllMocks())

interface Situation {
  self?: UserRecord
  features?: ServerFeatures
  target?: SettingsTarget
}

function Root({ self = SELF, target }: Situation) {
  return (
    <SettingsHost
      SecretPane={() => null}
      uploadAvatar={vi.fn()}
      clearAvatar={vi.fn()}
      self={self}
      overlays={{ settingsTarget: target ?? null, closeSettings }}
      prefs={useNotificationPrefs()}
      behavior={useAppBehavior()}
      theme={useTheme()}
      chat={useChatAppearance()}
      keybinds={useKeybinds({ inCall: false })}
      whatsNew={useWhatsNew()}
      presencePrefs={usePresencePrefs()}
      callPrefs={useCallPrefs()}
      diagnostics={useDiagnostics({ serverUrl: SERVER, self: null })}
      mediaPrefs={useMediaPrefs()}
      serverUrl={SERVER}
      inviteBase="https://chat.example"
      serverApi={useServerConfig().serverApi}
    />
  )
}

function open({ features = {}, ...situation }: Situation = {}) {
  const { wrapper, takeSent, hear } = playDomains({ connection: { features } })
  render(<Root {...situation} />, { wrapper })
  return { takeSent, hear }
}

test('what the server has not offered is hidden, and what it has not said of the person has its default', () => {
  open()
  expect(page).toMatchObject({
    initialTab: undefined,
    scheduling: { zone: null, available: false },
    privacy: { readReceipts: true, shareLastSeen: true },
    profile: { avatarsEnabled: false },
    chatMedia: { enabled: false, tiersEnabled: false, directEnabled: false },
    secret: null,
    ai: null,
    aiPrivacy: null,
  })
  expect(page.chatMedia).not.toHaveProperty('requestUsage')
})

test("the page gets its target, the server's features and the person's choices", () => {
  const self = { ...SELF, readReceipts: false, schedulingZone: 'Europe/Riga', aiAllowAll: true }
  const features = {
    schedulingZone: true,
    avatars: true,
    mediaAttachments: true,
    mediaTiers: true,
    aiDms: true,
    aiReach: true,
  }
  open({ self, features, target: { tab: 'profile', id: 'profile.identity' } })
  expect(page).toMatchObject({
    initialTab: 'profile',
    initialJump: 'profile.identity',
    scheduling: { zone: 'Europe/Riga', available: true },
    privacy: { readReceipts: false, shareLastSeen: true },
    profile: { self, avatarsEnabled: true },
    chatMedia: { enabled: true, tiersEnabled: true, directEnabled: false },
    mobile: { serverUrl: SERVER, webBase: 'https://chat.example' },
    ai: { mcpUrl: 'https://chat.example/mcp' },
    aiPrivacy: { entries: null, allowAll: { on: true } },
  })
})

test("this computer's choices show at once; the account's only go to the server", () => {
  const { takeSent } = open()
  const before = page
  act(() => {
    page.presence.setAutoBusyInCall(!before.presence.autoBusyInCall)
    page.calls.setAutoLeaveWhenAlone(!before.calls.autoLeaveWhenAlone)
    page.chatMedia.setAutoDownload(false)
    page.scheduling.setZone('Europe/Riga')
    page.privacy.setReadReceipts(false)
    page.privacy.setShareLastSeen(false)
  })
  expect(page).toMatchObject({
    presence: { autoBusyInCall: !before.presence.autoBusyInCall },
    calls: { autoLeaveWhenAlone: !before.calls.autoLeaveWhenAlone },
    chatMedia: { autoDownloadFromFriends: false },
    scheduling: { zone: null },
  })
  expect(takeSent().map((frame) => frame.type)).toEqual([
    'set-scheduling-zone',
    'set-read-receipts',
    'set-share-last-seen',
  ])
})

test('editing the status closes the page, then opens the editor', () => {
  const openEditor = vi.fn()
  onTestFinished(registerStatusEditor(openEditor))
  open()
  page.profile.editStatus()
  expect(openEditor).toHaveBeenCalledOnce()
  expect(closeSettings).toHaveBeenCalledBefore(openEditor)
})

test('the page is redrawn for a friend’s name, but not for their presence', () => {
  const { hear } = open({ features: { aiDms: true, aiSettings: true } })
  const hearOfKit = (fields: Partial<FriendRecord>) =>
    hear({ type: 'friend-list', friends: [{ ...friend('Kit'), ...fields }], incoming: [], outgoing: [] })
  hearOfKit({ status: 'offline' })
  const before = page
  hearOfKit({ status: 'online' })
  expect(page).toBe(before)
  hearOfKit({ displayName: 'Kitty' })
  expect(page.ai?.settings?.people).toEqual([{ userId: 'kit', name: 'Kitty' }])
})
