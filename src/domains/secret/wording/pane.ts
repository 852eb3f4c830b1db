/*
 * Builds the texts of the settings pane for secret chats. `secretPaneText` calls one builder for
 * each part that names this device and adds `APPROVE`, which doesn't. Wording for a reset comes
 * from `reset.ts` and for an unfinished removal from `sign-out.ts`, so the pane can't drift from
 * the other places that use it. Sentences with a time are worked out when their function is
 * called, so call it again to refresh them.
 */
import { isolate } from '../../../../shared/bidi.ts'
import { secretResetWhen, VETO_TEXT } from './reset.ts'
import { secretStillListedText } from './sign-out.ts'

export const LIMITS_HINT = 'What secret chats protect, and what they don’t.'

/**
 * The hints differ in the way out they offer, so don't merge them. `redHint` allows approving
 * again or starting fresh at once. `displacedHint` requires removing secret chats from this device
 * before starting fresh, as `displacedHint` in `reset` also says. `redUnlistedHint` offers only a
 * new approval.
 */
const thisDevice = (here: string) => ({
  label: `This ${here}`,
  certifiedHint:
    'Approved: it can read your secret chats. When you approve a new device, it asks you to check these numbers:',
  leave: `Remove this ${here}…`,
  notApprovedHint:
    'Not approved yet. Finish on your phone: it scans a code this computer shows. No phone? Use a code instead, typed into another computer that has your secret chats.',
  showCode: 'Show a code',
  showOnPhone: 'Finish on your phone',
  useCode: 'Use a code instead',
  useCodeHint: 'No phone with Palvorin? Show a code to type into another computer that already has your secret chats.',
  noneHint: `Secret chats aren’t set up on your account yet. Set them up here, and this ${here} becomes the first device that can read them.`,
  checking: 'Checking your account…',
  redHint: `This ${here} was shown a list of your devices that doesn’t add up, so it stopped trusting it. If your other devices still work, approve it again from one of them. If none does, start fresh below — from this ${here} it takes effect at once.`,
  displacedHint: `This ${here} was shown a change to your devices that it couldn’t check, so it set its key aside in case the change was false. Approve it again from one of your other devices. If none of them still works, remove secret chats from this ${here}, then start fresh.`,
  removeDisplaced: `Remove secret chats from this ${here}…`,
  redUnlistedHint: `This ${here} was shown a list of your devices that doesn’t add up, and your account no longer lists it. Approve it again from one of your other devices.`,
  setUp: 'Set up',
})

/**
 * `left` and `leftUnpublished` both follow a removal of this device. The second is for when its
 * keys are gone but the account still lists it, so the user must finish from another device.
 */
const result = (here: string) => ({
  setUp: `This ${here} can now read your secret chats.`,
  left: `This ${here} was removed from your secret chats.`,
  leftUnpublished: secretStillListedText(here),
  // Removal alone doesn't undo what a lost device may have copied, so `lost` adds the advice to
  // start fresh.
  removed: (label: string, lost: boolean) =>
    lost
      ? `${isolate(label)} was removed. Because it was lost or stolen, start fresh below too — it may have copied your secret chats while it had them.`
      : `${isolate(label)} was removed.`,
  // Without `landsAt` the reset has already happened; with it, the reset is still waiting and can
  // be stopped. A time 48 hours ahead gives “Requested. Takes effect in 2 days unless one of your
  // devices stops it.” The test is for undefined, so 0 counts as a time.
  startFresh: (landsAt?: number) =>
    landsAt === undefined
      ? 'Started fresh. Approve your other devices again from here.'
      : `Requested. ${secretResetWhen(landsAt)} unless one of your devices stops it.`,
  vetoed: VETO_TEXT.cancelled,
  vetoFailed: VETO_TEXT.failed,
})

/**
 * Read through `selfEvent`, which covers kinds not listed. “tampered” is the one entry that
 * reports no change: the list was rejected.
 */
const SELF_EVENTS: ReadonlyMap<string, string> = new Map([
  ['added', 'A device was added to your secret chats.'],
  ['removed', 'A device was removed from your secret chats.'],
  ['reset', 'Your secret chats were started fresh.'],
  [
    'tampered',
    'The server showed this device a list of your devices that doesn’t add up. Nothing was trusted from it.',
  ],
])

/**
 * `hint` and `askBody` belong together, as do `hintV2` and `askBodyV2`. The first pair tells the
 * user to start fresh after a loss, the second says that the keys change and history stays. Mixing
 * them would announce one outcome and ask about another.
 */
const devices = (here: string) => ({
  title: 'Devices that can read secret chats',
  sectionHint: 'Only these can read your secret chats. Signing in is not enough on its own.',
  label: 'Approved devices',
  hint: 'Remove one you no longer use. If it was lost or stolen, start fresh afterwards too.',
  hintV2:
    'Remove one you no longer use. If it was lost or stolen, say so: your keys change and your history stays on your other devices.',
  notApproved: `Once this ${here} is approved, your devices are listed here.`,
  loading: 'Loading your devices…',
  online: 'Online now',
  offline: 'Not connected',
  thisDevice: 'This device',
  remove: 'Remove',
  lost: 'It was lost or stolen',
  justRemove: 'Just remove it',
  // Isolation keeps the question mark at the end even when the label is written right to left.
  askTitle: (label: string) => `Remove ${isolate(label)}?`,
  askBody: 'Was it lost or stolen? Then start fresh afterwards too.',
  askBodyV2: 'Was it lost or stolen? Then your keys change, and your history stays on your other devices.',
})

/**
 * Scanning and typing are two ways to enter the same code. `hint` promises a comparison of numbers
 * before anything is sent; the labels for those numbers are in `run`.
 */
const APPROVE = {
  title: 'Approve a new device',
  label: 'Approval code',
  hint: 'On the new device, open Secret chats and show a code, then enter it here. A dialog then asks you to compare numbers before anything is sent.',
  notCertifiedHint: 'Only a device that can already read your secret chats can approve another one.',
  scan: 'Scan its code',
  type: 'Type its code',
  approve: 'Approve',
  placeholder: 'XXXX-XXXX-XXXX-XXXX',
  notACode: 'That isn’t a valid approval code. Check it on the new device and try again.',
  scanTitle: 'Scan the new device’s code',
  scanHint: 'New device → Secret chats → Show a code',
  scanWhy: 'Palvorin uses the camera only to read the approval code on your other device.',
  scanBack: 'Back',
}

/**
 * Serves two stages: `pendingLabel`, `pendingHint`, `cancelIt` and `cancelling` while a request
 * waits, the rest before one is made.
 */
const reset = (here: string) => ({
  title: 'Start fresh',
  pendingLabel: (mine: boolean) => (mine ? 'Your request to start fresh' : 'Someone asked to start fresh'),
  // `secretResetWhen` returns no full stop, so it is added here. A request that isn't the user's
  // own also gets the advice to change the password.
  pendingHint: (mine: boolean, landsAt: number) =>
    mine
      ? `${secretResetWhen(landsAt)}. Your other devices can still stop it.`
      : `${secretResetWhen(landsAt)}. If you didn’t ask for it, stop it now and change your password.`,
  cancelIt: VETO_TEXT.cancel,
  cancelling: VETO_TEXT.cancelling,
  label: 'Start your secret chats fresh',
  // The first check wins: without an identity on the account there is nothing to reset, whatever
  // `certified` says.
  hint(accountHasIdentity: boolean, certified: boolean) {
    if (!accountHasIdentity) return 'Nothing to start fresh yet — secret chats aren’t set up on your account.'
    // The 3 days are plain text, not worked out from `landsAt`, so they must be changed by hand if
    // the waiting time changes.
    return certified
      ? 'Use this if a device was lost or stolen. Every other device must be approved again, and your contacts see that your safety number changed.'
      : 'Use this only if you have no device left that can read your secret chats. It waits 3 days, and any device that still has them can stop it.'
  },
  start: 'Start fresh',
  startAsk: 'Start fresh…',
  displacedHint: `Not from this ${here} yet: it set its key aside after a change it couldn’t check. Approve it again from another device, or remove secret chats from it first.`,
})

/**
 * `approverOwn` is for the approving device, which shows its own numbers for checking on the new
 * one. `approverNumbers` names the same numbers from the other side.
 */
const run = (here: string) => ({
  ownNumbers: `This ${here}’s numbers:`,
  approverNumbers: 'The approving device’s numbers:',
  approverOwn: `This ${here}’s numbers (the new device asks you to check them):`,
  cancel: 'Cancel',
  scanAgain: 'Scan again',
  scanAgainHint: 'Show a new code on the new device first (on a computer: “Finish on your phone”).',
  close: 'Close',
  done: 'Done',
  starting: 'Reading the code…',
  notNow: 'Not now',
  laterHint: 'You can scan it later too: You › Secret chats › Approve a new device.',
})

/** The settings pane. `here` is the word for this device, such as "computer". */
export const secretPaneText = (here: string) => ({
  intro:
    'Choose the devices that may read your secret chats. If someone adds a device without you, your other devices will warn you. The server still sees who you talk to and when.',
  thisDevice: thisDevice(here),
  result: result(here),
  // An unknown kind still gets a neutral line, whereas `secretNoticeText` returns undefined for
  // one.
  selfEvent: (kind: string) => SELF_EVENTS.get(kind) ?? 'Your secret-chats devices changed.',
  devices: devices(here),
  approve: APPROVE,
  reset: reset(here),
  run: run(here),
  recent: { title: 'Recent', label: 'What changed', hint: 'Changes to your secret-chats devices, newest first.' },
})
