/*
 * Lists the search entries of the general tab, grouped under the headings of its sections. Hints
 * are joined by row id inside section, so an id changed here without its key in HINTS loses its
 * explanation silently.
 */
import { section } from './entry.ts'

/**
 * The server address row passes undefined as its title, which gives it an entry without a section
 * name. The two rows about news share several keywords, so a search for 'changelog' can match
 * both, and the automatic summary, being earlier, is offered first on a tie.
 */
export const GENERAL_ENTRIES = [
  ...section('general', 'Window', [
    {
      id: 'general.closeToTray',
      label: 'Keep running in the tray when I close the window',
      keywords: ['tray', 'close', 'minimise', 'minimize', 'background', 'system tray', 'x', 'quit'],
    },
    {
      id: 'general.startOnLogin',
      label: 'Start Palvorin when I sign in to Windows',
      hintVaries: true,
      keywords: ['startup', 'autostart', 'boot', 'login', 'launch'],
    },
    {
      id: 'general.backgroundResponsive',
      label: 'Stay responsive while minimized',
      keywords: ['minimised', 'background', 'throttle', 'performance', 'battery', 'power'],
    },
  ]),
  ...section('general', 'Scheduling', [
    {
      id: 'general.schedulingZone',
      label: 'Time zone I schedule in',
      gate: 'schedulingZone',
      keywords: ['timezone', 'utc', 'calendar', 'events', 'travel', 'follow this device'],
    },
  ]),
  ...section('general', 'What’s new', [
    {
      id: 'general.whatsNewAuto',
      label: 'Show what’s new after an update',
      keywords: ['release notes', 'changelog', 'whats new', 'updates'],
    },
    {
      id: 'general.whatsNewView',
      label: 'View what’s new',
      keywords: ['release notes', 'changelog', 'whats new', 'version', 'read'],
    },
  ]),
  ...section('general', undefined, [
    {
      id: 'general.serverUrl',
      label: 'Server address',
      hintVaries: true,
      keywords: [
        'server',
        'url',
        'host',
        'wss',
        'endpoint',
        'self host',
        'advanced',
        'override',
        'connect',
        'address',
        'signaling',
        'signalling',
      ],
    },
  ]),
]
