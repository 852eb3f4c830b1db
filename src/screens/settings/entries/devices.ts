/*
 * Lists the search entries of the devices tab: sessions and connected tools first, then linking a
 * phone and getting the app.
 */
import { section } from './entry.ts'

/**
 * The id 'mobile.download' lacks the devices prefix, yet the entry belongs to this tab: the tab
 * comes from the argument to section, and the id serves to find the hint.
 */
export const DEVICES_ENTRIES = [
  ...section('devices', 'Active sessions', [
    {
      id: 'devices.sessions',
      label: 'Your signed-in devices',
      keywords: ['sessions', 'logged in', 'sign out', 'log out', 'logout', 'computers', 'security'],
    },
    {
      id: 'devices.sessions.revokeOthers',
      label: 'Sign out everywhere else',
      hintVaries: true,
      keywords: ['log out', 'logout', 'all devices', 'revoke', 'hacked', 'compromised', 'stolen', 'lost'],
    },
    {
      id: 'devices.connected',
      label: 'Also connected to your account',
      hintVaries: true,
      keywords: ['ai tools', 'bots', 'apps', 'tokens', 'integrations'],
    },
  ]),
  ...section('devices', 'Your phone', [
    {
      id: 'devices.link',
      label: 'Link a phone',
      keywords: ['qr', 'scan', 'code', 'pair', 'mobile', 'android', 'sign it in'],
    },
    {
      id: 'mobile.download',
      label: 'Get Palvorin for Android',
      keywords: ['download', 'apk', 'install', 'mobile', 'phone', 'get the app'],
    },
  ]),
]
