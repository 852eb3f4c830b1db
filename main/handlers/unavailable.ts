// The channels of what the program can't do yet, each with the answer that tells the page so. Whoever builds one
// takes it out of here; nothing is ever added.

import type { AnswerOf, Channel } from '../../bridge/channel.ts'
import { CH } from '../../bridge/channels.ts'
import { isRecord } from '../../shared/json.ts'
import { handle } from '../ipc.ts'

/**
 * The value is made once, at registration, and the same one is returned on every call. The type
 * ties it to the channel's real answer, so a changed channel fails to compile here.
 */
const answer = <C extends Channel<'request'>>(channel: C, value: AnswerOf<C>) => handle(channel, () => value)

/**
 * The call succeeds with no value. This suits requests to stop or discard something, which are
 * already fulfilled when nothing was ever begun.
 */
const ignore = (channel: Channel<'request' | 'send'>) => handle(channel, () => {})

/**
 * The error is made afresh on each call, so no rejected promise lies around unhandled before the
 * page asks.
 */
const refuse = (channel: Channel<'request'>) => handle(channel, () => Promise.reject(new Error('unavailable')))

/**
 * Collects the accelerators from whatever the page sent and skips what doesn't fit: `{ press: [{
 * accelerator: 'F8' }, {}, 3] }` gives `['F8']`, and anything without a `press` list gives an
 * empty list.
 */
function acceleratorsOf(keys: unknown): string[] {
  const press: unknown[] = isRecord(keys) && Array.isArray(keys.press) ? keys.press : []
  return press.filter(isRecord).flatMap(({ accelerator }) => (typeof accelerator === 'string' ? accelerator : []))
}

function callMedia() {
  answer(CH.audio.available, false)
  answer(CH.audio.listApps, [])
  answer(CH.audio.start, 0)
  ignore(CH.audio.stop)
  answer(CH.input.available, false)
  answer(CH.input.registerShare, false)
  answer(CH.input.setControl, false)
  ignore(CH.input.move)
  ignore(CH.input.button)
  ignore(CH.input.wheel)
  ignore(CH.input.key)
  ignore(CH.input.text)
  // Every accelerator comes back as refused, so the page can't believe that one of its keys works.
  handle(CH.keybinds.setConfig, (keys) => ({ holdHook: 'unavailable' as const, refused: acceleratorsOf(keys) }))
}

/**
 * Questions get an empty answer, but writing and hashing fail: an ignored write would look to the
 * page like a saved file.
 */
function files() {
  answer(CH.files.chooseSave, null)
  answer(CH.files.reveal, false)
  answer(CH.files.receipts, [])
  ignore(CH.files.writeAbort)
  refuse(CH.files.writeOpen)
  refuse(CH.files.writeAppend)
  refuse(CH.files.writeFinalize)
  refuse(CH.files.hash)
  refuse(CH.files.hashBegin)
  refuse(CH.files.hashChunk)
  refuse(CH.files.hashEnd)
}

function mediaStore() {
  // One object serves all the figures below, so nobody may change it.
  const nothing = { count: 0, bytes: 0 }
  answer(CH.media.readRange, null)
  answer(CH.media.read, null)
  answer(CH.media.has, false)
  answer(CH.media.readQuarantined, null)
  answer(CH.media.export, false)
  answer(CH.media.stats, { received: nothing, own: nothing, unsorted: nothing })
  answer(CH.media.clear, nothing)
  answer(CH.media.cleanup, nothing)
  ignore(CH.media.writeAbort)
  ignore(CH.media.partialDiscard)
  ignore(CH.media.partialClear)
  // Deleting succeeds because the store holds nothing; the writes below must fail, or the page
  // would count on media that was never kept.
  ignore(CH.media.delete)
  ignore(CH.media.unsent)
  refuse(CH.media.write)
  refuse(CH.media.writeBegin)
  refuse(CH.media.writeAppend)
  refuse(CH.media.writeFinish)
  refuse(CH.media.writeResume)
  refuse(CH.media.writeKeep)
}

/**
 * An empty account list is a true answer, so `accounts` gives one. The others reject, since a
 * made-up state or signature would mislead the page about its keys. Each step of a longer exchange
 * refuses by itself, not just the one that begins it.
 */
function secretVault() {
  answer(CH.secret.accounts, [])
  refuse(CH.secret.bind)
  refuse(CH.secret.state)
  refuse(CH.secret.claim)
  refuse(CH.secret.createIdentity)
  refuse(CH.secret.discardPending)
  refuse(CH.secret.applyOwnPage)
  refuse(CH.secret.ownHead)
  refuse(CH.secret.pin)
  refuse(CH.secret.contactHead)
  refuse(CH.secret.applyContactPage)
  refuse(CH.secret.acceptChange)
  refuse(CH.secret.setVerified)
  refuse(CH.secret.reverifyContact)
  refuse(CH.secret.approveBegin)
  refuse(CH.secret.approveExpectSession)
  refuse(CH.secret.approveHello)
  refuse(CH.secret.approveConsent)
  refuse(CH.secret.approveFinish)
  refuse(CH.secret.approveRetry)
  refuse(CH.secret.joinBegin)
  refuse(CH.secret.joinShow)
  refuse(CH.secret.safetyQr)
  refuse(CH.secret.unansweredAdded)
  refuse(CH.secret.ackAdded)
  refuse(CH.secret.joinOffer)
  refuse(CH.secret.joinKey)
  refuse(CH.secret.removeDevice)
  refuse(CH.secret.removeSelf)
  refuse(CH.secret.resetIdentity)
  refuse(CH.secret.vetoSig)
  refuse(CH.secret.resetCheckSig)
  // Refused rather than ignored: a quiet success would tell the page that something had been
  // wiped.
  refuse(CH.secret.wipe)
  refuse(CH.secret.endRun)
  refuse(CH.secret.messageContext)
  refuse(CH.secret.signMessage)
  refuse(CH.secret.openMessageKey)
  refuse(CH.secret.openKeySeals)
  refuse(CH.secret.ringStep)
  refuse(CH.secret.hkContext)
  refuse(CH.secret.openMessageHkKey)
  refuse(CH.secret.noteSplitView)
  refuse(CH.secret.noteHeadAlert)
  refuse(CH.secret.b2Alerts)
  refuse(CH.secret.ackB2Alert)
  refuse(CH.secret.upgradeV2)
  refuse(CH.secret.resealFor)
  refuse(CH.secret.lostOrStolen)
  refuse(CH.secret.answerKeysChanged)
  refuse(CH.secret.publishRefused)
  refuse(CH.secret.nudge)
  refuse(CH.secret.dismissNudge)
  refuse(CH.secret.recoverySave)
  refuse(CH.secret.recoverySaved)
  refuse(CH.secret.recoveryEnd)
  refuse(CH.secret.recoveryRemove)
  refuse(CH.secret.recoveryBegin)
  refuse(CH.secret.heldNext)
  refuse(CH.secret.approvePair)
  refuse(CH.secret.restoreFromWindow)
  refuse(CH.secret.restoreBlob)
  refuse(CH.secret.restorePage)
  refuse(CH.secret.restoreRingStep)
  refuse(CH.secret.restorePublish)
  refuse(CH.secret.restoreRefused)
  refuse(CH.secret.restoreEnd)
  refuse(CH.secret.restoreSeedContext)
  refuse(CH.secret.seedContact)
  refuse(CH.secret.seedEnd)
}

/**
 * The groups share no channel and keep no state, so their order doesn't matter. None of them needs
 * a login.
 */
export function registerUnavailableHandlers(): void {
  callMedia()
  files()
  mediaStore()
  secretVault()
}
