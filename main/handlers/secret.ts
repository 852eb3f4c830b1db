/*
 * Registers the channels through which the page reaches the secret vault, and turns its untyped
 * arguments into tested ones. Most go through `serve`, which hands over the vault of the current
 * service; the handler then tests the arguments, has the user id matched with the bound login, and
 * calls one part of the vault. Arguments of the wrong shape fail with 'bad input', a wrong user or
 * session with the error of the binding. State lives in the binding and the vault, not here.
 */
import { CH } from '../../bridge/channels.ts'
import { isRecord } from '../../shared/json.ts'
import { SECRET_CT_V2_B64_MAX } from '../../shared/secret/limits.ts'
import { handle } from '../ipc.ts'
import { getWindow } from '../main-window.ts'
import { binding, storedAccounts } from '../secret/host.ts'
import { setLinkQrUp } from '../secret/index.ts'
import { confirmKeysChanged } from '../secret/questions/index.ts'
import { protectFromCapture } from '../shell/capture-protection.ts'
import {
  checked,
  checkedFields,
  hasFields,
  isB64,
  isData,
  isEpoch,
  isFlag,
  isId,
  isKey,
  isLabel,
  isListOf,
  isOneOf,
  isOptional,
  isPage,
  isPlatform,
  isRingStep,
  isSafeInteger,
  mine,
  mySession,
  serve,
  textOf,
} from './secret-rules.ts'

const SEALS_MAX = 64
/**
 * A table of tests for `checkedFields`, which copies just these members, so extras sent by the
 * page go no further. `editSeq` may be negative, and `wrap` is tested for length, not for its
 * alphabet.
 */
const WRAPPED_KEY = { fromUserId: isId(), uuid: isId(22), editSeq: isSafeInteger, wrap: isId(124) }
/**
 * The spread has to come first: the `wrap` after it replaces the 124-character test with one for
 * up to 200 base64url characters.
 */
const HK_WRAPPED_KEY = { ...WRAPPED_KEY, hkId: isKey, wrap: isB64(200) }
const ENVELOPE = { header: isData, sig: isB64(86), ct: isId(SECRET_CT_V2_B64_MAX) }
/**
 * `hasFields` tests without copying, so members not named here stay on the items. A list of 64
 * seals passes, one of 65 fails, and an empty one passes.
 */
const isSeals = isListOf(hasFields({ aikPub: isKey, epoch: isEpoch, hkId: isKey, seal: isB64(4000) }), SEALS_MAX)
const isHeadAlert = isOneOf('shown-other-list', 'peer-on-old-keys', 'unknown-own-aik', 'own-head-differs')

/**
 * Throws for anything but a string of 1 to 128 characters.
 */
const id = (value: unknown) => checked(value, isId())

/** The bound user id, followed by the arguments: these are thus checked before the login is. */
const asMine = <Args extends unknown[]>(userId: unknown, ...args: Args): [string, ...Args] => [mine(userId), ...args]

function serveHost() {
  handle(CH.secret.bind, async (userId, sessionId) => {
    await binding.bind(id(userId), id(sessionId))
    return true as const
  })
  // No user id is checked, since the sign-in screen asks this before anybody is bound.
  handle(CH.secret.accounts, (shownServer) => storedAccounts(textOf(shownServer)))
  // Anything but true counts as off. The flag is set even when there is no window to protect.
  handle(CH.secret.protect, (on) => {
    setLinkQrUp(on === true)
    const window = getWindow()
    if (window) protectFromCapture(window, on === true)
    return true as const
  })
}

function serveIdentity() {
  serve(CH.secret.state, ({ identity }, userId) => identity.state(mine(userId)))
  serve(CH.secret.claim, ({ identity }, userId, sessionId, nonce) => {
    // Tested on its own line because arguments are evaluated from left to right: inside the call,
    // `mine` would run before it.
    const connection = id(nonce)
    return identity.claim(mine(userId), mySession(sessionId), connection)
  })
  serve(CH.secret.createIdentity, ({ identity }, userId, sessionId, nonce, label, platform, options) => {
    // Tested ahead of the login for the same reason as the nonce in `claim`. The label may have at
    // most 40 characters.
    const device = [id(nonce), checked(label, isLabel), checked(platform, isPlatform)] as const
    // Malformed options are not refused; they just mean a creation that isn't silent.
    const silent = isRecord(options) && options.silent === true
    return identity.createIdentity(mine(userId), mySession(sessionId), ...device, { silent })
  })
  serve(CH.secret.discardPending, ({ identity }, userId) => identity.discardPending(mine(userId)))
  serve(CH.secret.applyOwnPage, ({ own }, userId, page) => own.applyOwnPage(mine(userId), checked(page, isPage)))
  serve(CH.secret.ownHead, ({ own }, userId) => own.ownHead(mine(userId)))
  serve(CH.secret.unansweredAdded, ({ own }, userId) => own.unansweredAdded(mine(userId)))
  serve(CH.secret.ackAdded, ({ own }, userId, sdId) => own.ackAdded(...asMine(userId, id(sdId))))
}

/**
 * Each call names two people: `userId` must be the bound login, while `contactId` is tested for
 * its shape alone.
 */
function serveContacts() {
  serve(CH.secret.pin, ({ contacts }, userId, contactId) => contacts.pin(...asMine(userId, id(contactId))))
  serve(CH.secret.contactHead, ({ contacts }, userId, contactId) =>
    contacts.contactHead(...asMine(userId, id(contactId))),
  )
  serve(CH.secret.applyContactPage, ({ contacts }, userId, contactId, page) =>
    contacts.applyContactPage(...asMine(userId, id(contactId)), checked(page, isPage)),
  )
  serve(CH.secret.acceptChange, ({ contacts }, userId, contactId) =>
    contacts.acceptChange(...asMine(userId, id(contactId))),
  )
  serve(CH.secret.setVerified, ({ contacts }, userId, contactId, verified) =>
    contacts.setVerified(...asMine(userId, id(contactId), checked(verified, isFlag))),
  )
  serve(CH.secret.reverifyContact, ({ contacts }, userId, contactId, page) =>
    contacts.reverifyContact(...asMine(userId, id(contactId)), checked(page, isPage)),
  )
  serve(CH.secret.safetyQr, ({ contacts }, userId, contactId) => contacts.safetyQr(...asMine(userId, id(contactId))))
}

function serveMessages() {
  serve(CH.secret.messageContext, ({ messages }, userId, peerId) =>
    messages.messageContext(...asMine(userId, id(peerId))),
  )
  // The header must be base64url of up to 40,000 characters; the hash may be any string of 1 to
  // 43.
  serve(CH.secret.signMessage, ({ messages }, userId, header, ctHash) =>
    messages.signMessage(...asMine(userId, checked(header, isData), checked(ctHash, isId(43)))),
  )
  serve(CH.secret.openMessageKey, ({ messages }, userId, message) =>
    messages.openMessageKey(...asMine(userId, checkedFields(message, WRAPPED_KEY))),
  )
  serve(CH.secret.openMessageHkKey, ({ messages }, userId, message) =>
    messages.openMessageHkKey(...asMine(userId, checkedFields(message, HK_WRAPPED_KEY))),
  )
  serve(CH.secret.hkContext, ({ messages }, userId) => messages.hkContext(mine(userId)))
  // The envelope is cut down to `header`, `sig` and `ct` before the vault sees it.
  serve(CH.secret.noteSplitView, ({ messages }, userId, contactId, envelope) =>
    messages.noteSplitView(...asMine(userId, id(contactId), checkedFields(envelope, ENVELOPE))),
  )
}

function serveHistoryKeys() {
  serve(CH.secret.openKeySeals, ({ seals }, userId, served) =>
    seals.openKeySeals(...asMine(userId, checked(served, isSeals))),
  )
  serve(CH.secret.resealFor, ({ seals }, userId, sdId) => seals.resealFor(...asMine(userId, checked(sdId, isKey))))
  serve(CH.secret.publishRefused, ({ seals }, userId) => seals.publishRefused(mine(userId)))
  // The step is passed on as the page sent it, not as a copy of the tested members.
  serve(CH.secret.ringStep, ({ ring }, userId, step) => ring.ringStep(...asMine(userId, checked(step, isRingStep))))
}

function serveAlerts() {
  serve(CH.secret.b2Alerts, ({ alerts }, userId) => alerts.b2Alerts(mine(userId)))
  serve(CH.secret.noteHeadAlert, ({ alerts }, userId, alert, peerId) =>
    alerts.noteHeadAlert(...asMine(userId, checked(alert, isHeadAlert), id(peerId))),
  )
  // Both are free text with a length limit, so an unknown kind is left to the vault.
  serve(CH.secret.ackB2Alert, ({ alerts }, userId, kind, key) =>
    alerts.ackB2Alert(...asMine(userId, checked(kind, isId(32)), checked(key, isId(200)))),
  )
  serve(CH.secret.nudge, ({ alerts }, userId) => alerts.nudge(mine(userId)))
  serve(CH.secret.dismissNudge, ({ alerts }, userId, kind) =>
    alerts.dismissNudge(...asMine(userId, checked(kind, isOneOf('single', 'dropped')))),
  )
  // A yes adds trust, so the person gives it in a dialog that the page can't answer.
  serve(CH.secret.answerKeysChanged, async ({ alerts }, userId, answer, named) => {
    const [user, yes, aikPub] = asMine(userId, checked(answer, isFlag), checked(named, isOptional(isKey)))
    if (yes) {
      // Taken before the first await and called after each one, since the login can change while
      // the vault works or the dialog is open. A yes meant for one login must not be stored under
      // the next.
      const ensureSameLogin = binding.watch()
      const isAsked = await alerts.awaitsKeysAnswer(user, aikPub)
      ensureSameLogin()
      // The order keeps the page from raising the dialog at will: it opens only while an answer is
      // awaited. A declined dialog ends the call without an error and stores nothing.
      if (!isAsked || !(await confirmKeysChanged())) return
      ensureSameLogin()
    }
    // A no arrives here directly, without a dialog.
    await alerts.answerKeysChanged(user, yes, aikPub)
  })
}

/**
 * Loads no vault; `serve` sees to that when a call comes in.
 */
export function registerSecretVaultHandlers(): void {
  serveHost()
  serveIdentity()
  serveContacts()
  serveMessages()
  serveHistoryKeys()
  serveAlerts()
}
