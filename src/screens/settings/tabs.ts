/*
 * Describes the settings tabs as plain data: `TABS` says how each one looks and which gate it has,
 * if any, and `TAB_GROUPS` gives their headings and order. The two are joined by the tab's key, so
 * a new tab needs an entry in both.
 */
import Bell from 'lucide-react/icons/bell'
import Bot from 'lucide-react/icons/bot'
import Bug from 'lucide-react/icons/bug'
import CircleUserRound from 'lucide-react/icons/circle-user-round'
import Eye from 'lucide-react/icons/eye'
import Image from 'lucide-react/icons/image'
import Keyboard from 'lucide-react/icons/keyboard'
import LockKeyhole from 'lucide-react/icons/lock-keyhole'
import Mic from 'lucide-react/icons/mic'
import MonitorSmartphone from 'lucide-react/icons/monitor-smartphone'
import Palette from 'lucide-react/icons/palette'
import SlidersHorizontal from 'lucide-react/icons/sliders-horizontal'
import Sparkles from 'lucide-react/icons/sparkles'
import type { TabGroup, TabMeta } from '../../widgets/settings-frame/index.ts'
import type { SettingsGate } from './gates.ts'
import type { SettingsTab } from './page.ts'

/**
 * The `Record` type makes the compiler ask for an entry for every `SettingsTab`. A gate has its
 * own name, which can differ from the tab's key: `images` is gated by `chatMedia` and `aiAccess`
 * by `aiDms`. Labels can differ from keys too, as `voice` is shown as "Calls". Icons are given as
 * components, not as rendered elements.
 */
export const TABS: Record<SettingsTab, TabMeta & { gate?: SettingsGate }> = {
  profile: { label: 'Profile', icon: CircleUserRound, blurb: 'How you appear to your friends.' },
  privacy: { label: 'Privacy', icon: Eye, blurb: 'What you share, and what you see in return.' },
  devices: {
    label: 'Devices & sign-in',
    icon: MonitorSmartphone,
    blurb: 'Where you’re signed in, what else is connected, and your phone.',
  },
  secretChats: {
    label: 'Secret chats',
    icon: LockKeyhole,
    blurb: 'The devices that can read your end-to-end encrypted chats.',
    gate: 'secretChats',
  },
  notifications: { label: 'Notifications', icon: Bell, blurb: 'What gets your attention, and how loudly.' },
  voice: { label: 'Calls', icon: Mic, blurb: 'Your devices, what happens during a call, and how your mic sounds.' },
  images: {
    label: 'Images & storage',
    icon: Image,
    blurb: 'What downloads, how long the server keeps what you send, and the space it takes.',
    gate: 'chatMedia',
  },
  aiAccess: {
    label: 'AI access',
    icon: Sparkles,
    blurb: 'Let an AI tool send messages to your friends for you.',
    gate: 'aiDms',
  },
  general: {
    label: 'General',
    icon: SlidersHorizontal,
    blurb: 'Window behaviour, startup, scheduling, and release notes.',
  },
  appearance: { label: 'Appearance', icon: Palette, blurb: 'The look of the app, and of your conversations.' },
  keybinds: {
    label: 'Keybinds',
    icon: Keyboard,
    blurb: 'Global shortcuts — they work even when Palvorin isn’t focused.',
  },
  developer: { label: 'Developer', icon: Bot, blurb: 'Build a bot that reads and posts in your communities.' },
  diagnostics: { label: 'Diagnostics', icon: Bug, blurb: 'Local logs and opt-in crash reports.' },
}

/**
 * Each key in `TABS` stands in exactly one group here. The type only checks that the keys are
 * valid, so a tab that is left out, or listed twice, still compiles. The order of the groups, and
 * of the keys within them, is set by these arrays and not by the order in `TABS`.
 */
export const TAB_GROUPS: readonly TabGroup<SettingsTab>[] = [
  { title: 'Account', keys: ['profile', 'privacy', 'devices', 'secretChats'] },
  { title: 'Messages & calls', keys: ['notifications', 'voice', 'images', 'aiAccess'] },
  { title: 'App', keys: ['general', 'appearance', 'keybinds'] },
  { title: 'Advanced', keys: ['developer', 'diagnostics'] },
]
