/**
 * Keeps the fixed explanations of settings rows in one place, so that the rows and the search show
 * the same words. Most are looked up in HINTS by row id, which happens when section builds an
 * entry. That lookup goes through a map typed with plain string keys, so an id without a key
 * yields undefined and no type error; renaming a row means renaming its key here too. The sharing
 * texts stand apart as constants, and this first one speaks for both sharing rows, so it holds
 * only while both settings work in both directions.
 */
export const SHARING_SECTION_HINT =
  'Both of these work both ways: turning one off hides that information in both directions.'
/**
 * The label and hint of this row are constants because privacy.ts imports them and sets them on
 * the row directly. HINTS has no 'privacy.readReceipts' key, so the lookup gives undefined, and
 * the row's own hint then replaces it.
 */
export const READ_RECEIPTS_LABEL = 'Send read receipts'
/**
 * The text promises a two-way rule: switched off, the person neither sends nor sees “Seen”, while
 * “Delivered” stays. 'delivered' is also a search keyword of this row, so someone who looks for
 * that word lands here and needs the last remark to learn that this switch leaves it alone.
 */
export const READ_RECEIPTS_HINT =
  'Friends see when you’ve read their messages, and you see when they’ve read yours. Off, neither of you sees “Seen” (you’ll still see “Delivered”).'
/**
 * A 'privacy.lastSeen' key added to HINTS would change nothing in the search while the row carries
 * its own hint, because section spreads the row after the looked-up text. Edit the constants
 * instead.
 */
export const LAST_SEEN_LABEL = 'Share my last seen'
/**
 * The closing sentence separates the last-seen time from the online dot. The row is also found by
 * 'presence', 'offline' and 'hide', so people who want to appear offline arrive here, and without
 * that sentence they could take this switch for one that hides them.
 */
export const LAST_SEEN_HINT =
  'Friends can see when you were last online, and you can see theirs. Off, neither of you sees a last-seen time. It doesn’t hide that you’re online: friends still see your green dot while you’re using Palvorin.'

/** By row id: the explanations that never change. The rows show them and the search reads them. */
export const HINTS = {
  'profile.bio': 'A short line shown on your profile card. Friends can see this.',
  'profile.picture':
    'Shown on your profile and beside your messages. You choose the square; it’s scaled down before upload.',
  'profile.avatarColour': 'Your initials circle and profile banner. Friends see it too.',

  'general.closeToTray': 'Closing hides Palvorin instead of quitting, so calls and messages keep arriving.',
  'general.backgroundResponsive': 'Keeps timers running at full speed in the background. Uses a little more power.',
  'general.schedulingZone':
    'When you create an event, this is the zone its times mean — and a repeating event pins its schedule to that zone forever, so a standup you set up from a laptop in another country still lands where everyone expects. Applies to your account on every device. Times you read are always shown in the zone you’re sitting in.',
  'general.whatsNewAuto': 'A one-time summary of the changes, the first time you open a new version.',
  'general.whatsNewView': 'What changed in this version.',

  'chatMedia.autoDownload':
    'Off shows a tap-to-load preview for every image instead. Images from anyone who isn’t a friend always show a preview first.',
  'chatMedia.cleanup':
    'Old downloaded copies are removed automatically; images you sent are kept. A deleted copy reverts to its preview and downloads again if the server still has it. Files, videos and notes go too.',

  'appearance.theme': 'Applies immediately, everywhere.',
  'appearance.density':
    'Compact fits more conversations, messages and settings on screen. Text stays the same size. Message density, further down, still applies on top.',
  'chat.layout':
    'Every preset is the same message list styled differently — switching never reorders or reloads anything.',
  'chat.colouredNames':
    'Gives each person a colour of their own, so two similar-looking avatars stop being the only thing telling them apart. With enough people, two do eventually share a colour — it helps a lot, but it isn’t a guarantee.',
  'chat.align':
    'The conversation is capped to a readable width. Left sits it against the edge, Centred floats it in the middle, Full width uses all of it — at the cost of some very long lines on a wide monitor.',
  'chat.density': 'How much room each message gets.',
  'chat.ownTint': 'The tint on messages you sent.',
  'chat.peerTint': 'The tint on incoming messages.',
  'chat.mentionTint': 'The highlight when someone pings you.',
  'chat.reset': 'Layout, names, position, density and colours all back to their defaults.',

  'notify.master': 'The master switch. Off, Palvorin stays completely silent and shows nothing.',
  'notify.volume': 'How loud notification and cue sounds play.',
  'notify.duringCall': 'Off, only the in-call cues below are audible during a call.',
  'notify.mentionsBypassMute':
    'Someone pinging you directly still gets through. Never bypasses the master switch or Busy.',
  'notify.hideContent':
    'Notifications say who wrote, not what — secret chats included. Windows keeps notifications until you dismiss them.',

  'voice.mic':
    'Test it to see the level meter move — the test opens its own short-lived capture, so no light stays on afterwards.',
  'voice.speaker': 'Where call audio plays. Switching applies to everyone already in the call.',
  'voice.camera': 'The preview is off until you test it, so no webcam light comes on just from opening Settings.',
  'privacy.autoBusy':
    'While you’re in a call your status shows as Busy, which mutes message notifications on your phone. It reverts to your normal status the moment you leave.',
  'privacy.autoLeave':
    'A call you’re the last one in ends itself after a short countdown, with a “Stay in call” banner first — so it doesn’t keep running in the background with only you. Community voice channels are left running so you can wait for others. Either way your camera turns off the moment you’re alone.',
  'voice.noiseSuppression': 'Removes background noise from your mic before anyone hears it.',
  'voice.inputMode': 'Push to talk needs a key, which lives with every other shortcut under Keybinds.',

  'keybind.reset': 'Puts every shortcut back to its default.',

  'devices.sessions': 'Signing one out logs it out straight away and ends any call it’s in; the others stay signed in.',
  'devices.link':
    'Open the Android app, tap Scan QR to sign in, and point your phone at this code — it links your phone to this account with its own session, no password typing.',
  'mobile.download':
    'Friends, messages and calls on your phone. Point its camera at the code to download Palvorin for Android.',

  'developer.portal':
    'Create bots, give them a picture and a description, rotate their tokens, and generate install links. It opens in your browser — signed in automatically, so there’s no password to type.',

  'diag.autoUpload':
    'Off, you’re asked each time a report is ready. Reports include the app version, error details and recent logs, and go only to your own Palvorin server — never a third party.',
} as const
