/*
 * Lists the search entries of the notifications tab: the basic switches, the table of events and
 * the in-call sounds. The basic rows get their hints from HINTS by id, whereas the other two have
 * no text there and so carry an undefined hint.
 */
import { section } from './entry.ts'

/**
 * The last two entries each stand for a whole group of choices, so their keywords name the single
 * events, such as 'friend requests' or 'hand raised'. A new event needs its words added here, or a
 * search for it will not match through the keywords. 'meeting' belongs to both the in-call switch
 * and the events, and the switch is earlier.
 */
export const NOTIFICATION_ENTRIES = [
  ...section('notifications', 'Basics', [
    {
      id: 'notify.master',
      label: 'Enable notifications & sounds',
      keywords: ['mute all', 'silent', 'quiet', 'do not disturb', 'turn off', 'alerts'],
    },
    { id: 'notify.volume', label: 'Volume', keywords: ['loud', 'louder', 'quieter', 'sound level'] },
    {
      id: 'notify.duringCall',
      label: 'Play notification sounds while in a call',
      keywords: ['during a call', 'meeting', 'interrupt'],
    },
    {
      id: 'notify.mentionsBypassMute',
      label: '@mentions and replies bypass muted conversations',
      keywords: ['mention', 'ping', 'reply', 'override'],
    },
    {
      id: 'notify.hideContent',
      label: 'Hide message content in notifications',
      keywords: ['preview', 'previews', 'privacy', 'private', 'lock screen'],
    },
  ]),
  ...section('notifications', 'Per event', [
    {
      id: 'notify.events',
      label: 'Sound and notification per event',
      keywords: [
        'incoming calls',
        'direct messages',
        'dm',
        'friend requests',
        'friend request accepted',
        'friend comes online',
        'scheduled event starting',
        'calendar',
        'meeting',
        'reminder',
        'sound',
        'notify',
        'toast',
        'popup',
        'banner',
      ],
    },
  ]),
  ...section('notifications', 'In-call sounds', [
    {
      id: 'sounds.cues',
      label: 'In-call sound cues',
      keywords: [
        'mute',
        'unmute',
        'joins',
        'leaves',
        'call connected',
        'call ended',
        'connection lost',
        'connection restored',
        'declined',
        'in-call chat',
        'hand raised',
        'deafen',
        'beep',
        'cue',
        'chime',
      ],
    },
  ]),
]
