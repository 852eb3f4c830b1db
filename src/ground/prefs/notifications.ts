import { SK } from './keys.ts'
import { between, flag, recordOf } from './readers.ts'
import { readStored, writeStored } from './storage.ts'

const alert = (sound: boolean, notify: boolean) => recordOf({ sound: flag(sound), notify: flag(notify) })

const notificationPrefs = recordOf({
  master: flag(true),
  volume: between(0, 1, 0.7),
  soundsDuringCall: flag(false),
  mentionsBypassMute: flag(true),
  hideContent: flag(false),
  calls: alert(true, true),
  dms: alert(true, true),
  friendRequests: alert(true, true),
  friendAccepted: alert(true, true),
  friendOnline: alert(false, false),
  events: alert(false, true),
  interaction: recordOf({
    mute: flag(true),
    joinLeave: flag(true),
    callState: flag(true),
    connection: flag(true),
    callDeclined: flag(true),
    inCallChat: flag(true),
    handRaised: flag(true),
    deafen: flag(true),
  }),
})

export type NotificationPrefs = ReturnType<typeof notificationPrefs>

export const DEFAULT_NOTIFICATION_PREFS = notificationPrefs(undefined)

export const loadNotificationPrefs = () => readStored(SK.notifyPrefs, notificationPrefs)
export const saveNotificationPrefs = (prefs: NotificationPrefs) => writeStored(SK.notifyPrefs, prefs)
