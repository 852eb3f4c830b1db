import type { ServedKeySeal } from '../shared/frames/secret.ts'
import type { HeadAlert } from '../shared/secret/message/head-audit.ts'
import type { PageResult, RosterPin } from '../shared/secret/pins/types.ts'
import type { SecretPlatform } from '../shared/secret/platform.ts'
import { push, request } from './channel.ts'
import type { HttpResult } from './records.ts'
import type {
  ApproveBegun,
  ApproveHow,
  ContactHead,
  DeviceClaim,
  DeviceSeal,
  Fingerprint,
  FirstIdentityRequest,
  HelloResult,
  HkContext,
  HkWrappedKey,
  JoinBegun,
  JoinShown,
  LostFrame,
  OpenedSeals,
  OwnHead,
  OwnPageResult,
  RecoveryNudge,
  RepinAnswer,
  ResetFrame,
  RestoreBegun,
  RestoreBlobResult,
  RestoreFrame,
  RestorePageResult,
  RingReply,
  RingStep,
  SecretMessageContext,
  SecretVaultState,
  SeedContext,
  SeedRow,
  ServedPage,
  SignedEnvelope,
  SuccessorFrame,
  UnansweredAddition,
  VaultAlert,
  WrappedKey,
} from './secret-records.ts'

/** The `secret` group of the channel table: the verbs of the secret-chat vault. */
export const SECRET_CHANNELS = {
  bind: request<(userId: string, sessionId: string) => true>('secret:bind', 2),
  /** `shownServer`, here and below: the sign-in screen's address, which counts while nobody is signed in. */
  accounts: request<(shownServer?: string) => string[]>('secret:accounts', 1),
  httpPost: request<(serverUrl: string, path: string, body: object) => HttpResult>('secret:http-post', 3),
  protect: request<(on: boolean) => true>('secret:protect', 1),
  state: request<(userId: string) => SecretVaultState>('secret:state', 1),
  claim: request<(userId: string, sessionId: string, nonce: string) => DeviceClaim | null>('secret:claim', 3),

  createIdentity: request<
    (
      userId: string,
      sessionId: string,
      nonce: string,
      label: string,
      platform: SecretPlatform,
      options?: { silent?: boolean },
    ) => FirstIdentityRequest | null
  >('secret:create-identity', 6),
  discardPending: request<(userId: string) => void>('secret:discard-pending', 1),
  applyOwnPage: request<(userId: string, page: ServedPage) => OwnPageResult>('secret:apply-own-page', 2),
  ownHead: request<(userId: string) => OwnHead | null>('secret:own-head', 1),
  unansweredAdded: request<(userId: string) => UnansweredAddition[]>('secret:unanswered-added', 1),
  ackAdded: request<(userId: string, sdId: string) => void>('secret:ack-added', 2),

  pin: request<(userId: string, contactId: string) => RosterPin | null>('secret:pin', 2),
  contactHead: request<(userId: string, contactId: string) => ContactHead | null>('secret:contact-head', 2),
  applyContactPage: request<(userId: string, contactId: string, page: ServedPage) => PageResult>(
    'secret:apply-contact-page',
    3,
  ),
  acceptChange: request<(userId: string, contactId: string) => RosterPin | null>('secret:accept-change', 2),
  setVerified: request<(userId: string, contactId: string, verified: boolean) => RosterPin | null>(
    'secret:set-verified',
    3,
  ),
  reverifyContact: request<(userId: string, contactId: string, page: ServedPage) => RepinAnswer>(
    'secret:reverify-contact',
    3,
  ),
  safetyQr: request<(userId: string, contactId: string) => string | null>('secret:safety-qr', 2),

  messageContext: request<(userId: string, peerId: string) => SecretMessageContext | null>('secret:message-context', 2),
  signMessage: request<(userId: string, header: string, ctHash: string) => string | null>('secret:sign-message', 3),
  openMessageKey: request<(userId: string, message: WrappedKey) => string | null>('secret:open-message-key', 2),
  openMessageHkKey: request<(userId: string, message: HkWrappedKey) => string | null>('secret:open-message-hk-key', 2),
  hkContext: request<(userId: string) => HkContext | null>('secret:hk-context', 1),
  noteSplitView: request<(userId: string, contactId: string, envelope: SignedEnvelope) => RosterPin | null>(
    'secret:note-split-view',
    3,
  ),
  noteHeadAlert: request<(userId: string, alert: HeadAlert, peerId: string) => void>('secret:note-head-alert', 3),
  b2Alerts: request<(userId: string) => VaultAlert[]>('secret:b2-alerts', 1),
  ackB2Alert: request<(userId: string, kind: string, key: string) => void>('secret:ack-b2-alert', 3),

  openKeySeals: request<(userId: string, seals: ServedKeySeal[]) => OpenedSeals>('secret:open-key-seals', 2),
  ringStep: request<(userId: string, step: RingStep) => RingReply>('secret:ring-step', 2),
  resealFor: request<(userId: string, sdId: string) => DeviceSeal[]>('secret:reseal-for', 2),
  answerKeysChanged: request<(userId: string, yes: boolean, aikPub?: string) => void>('secret:answer-keys-changed', 3),
  publishRefused: request<(userId: string) => void>('secret:publish-refused', 1),
  nudge: request<(userId: string) => RecoveryNudge | null>('secret:nudge', 1),
  dismissNudge: request<(userId: string, kind: RecoveryNudge['kind']) => void>('secret:dismiss-nudge', 2),

  approveBegin: request<(userId: string, how: ApproveHow) => ApproveBegun>('secret:approve-begin', 2),
  approvePair: request<(userId: string, ticket: string) => { ownFingerprint: Fingerprint }>('secret:approve-pair', 2),
  approveExpectSession: request<(sessionId: string) => 'ok' | 'compromised' | 'none'>(
    'secret:approve-expect-session',
    1,
  ),
  approveHello: request<(fromSession: string, data: string) => HelloResult>('secret:approve-hello', 2),
  approveConsent: request<() => { toSession: string; key: string } | null>('secret:approve-consent', 0),
  approveFinish: request<(fromSession: string, data: string) => SuccessorFrame | null>('secret:approve-finish', 2),
  approveRetry: request<(userId: string) => SuccessorFrame | 'listed' | null>('secret:approve-retry', 1),
  endRun: request<() => void>('secret:end-run', 0),

  joinBegin: request<(userId: string, label: string, platform: SecretPlatform) => JoinBegun>('secret:join-begin', 3),
  joinShow: request<(userId: string, label: string, platform: SecretPlatform) => JoinShown>('secret:join-show', 3),
  joinOffer: request<(fromSession: string, data: string) => { hello: string; approverFingerprint: Fingerprint } | null>(
    'secret:join-offer',
    2,
  ),
  joinKey: request<(fromSession: string, data: string) => { confirm: string; aikPub: string } | null>(
    'secret:join-key',
    2,
  ),

  removeDevice: request<(userId: string, sdId: string) => SuccessorFrame | null>('secret:remove-device', 2),
  lostOrStolen: request<(userId: string, sessionId: string, nonce: string, lostSdIds: string[]) => LostFrame | null>(
    'secret:lost-or-stolen',
    4,
  ),
  removeSelf: request<(userId: string) => SuccessorFrame | 'local' | null>('secret:remove-self', 1),
  wipe: request<(userId: string) => void>('secret:wipe', 1),

  recoveryBegin: request<(userId: string) => { shown: true } | null>('secret:recovery-begin', 1),
  recoverySave: request<(userId: string) => SuccessorFrame | null>('secret:recovery-save', 1),
  recoverySaved: request<(userId: string) => boolean>('secret:recovery-saved', 1),
  recoveryEnd: request<(userId: string) => void>('secret:recovery-end', 1),
  recoveryRemove: request<(userId: string) => SuccessorFrame | null>('secret:recovery-remove', 1),

  restoreFromWindow: request<(userId: string, label: string, platform: SecretPlatform) => RestoreBegun>(
    'secret:restore-from-window',
    3,
  ),
  restoreBlob: request<(userId: string, blob: string | null, updatedAt?: number) => RestoreBlobResult>(
    'secret:restore-blob',
    3,
  ),
  restorePage: request<(userId: string, page: ServedPage) => RestorePageResult>('secret:restore-page', 2),
  restoreRingStep: request<(userId: string, step: RingStep) => RingReply<{ held: number }>>(
    'secret:restore-ring-step',
    2,
  ),
  restorePublish: request<
    (userId: string, sessionId: string, nonce: string, options?: { oldClaims?: string[] }) => RestoreFrame | null
  >('secret:restore-publish', 4),
  restoreRefused: request<(userId: string, reason: string) => void>('secret:restore-refused', 2),
  restoreEnd: request<(userId: string) => void>('secret:restore-end', 1),
  restoreSeedContext: request<(userId: string) => SeedContext | null>('secret:restore-seed-context', 1),
  seedContact: request<(userId: string, contactId: string, row: SeedRow) => boolean>('secret:seed-contact', 3),
  seedEnd: request<(userId: string) => void>('secret:seed-end', 1),

  upgradeV2: request<(userId: string) => SuccessorFrame | null>('secret:upgrade-v2', 1),
  heldNext: request<(userId: string) => SuccessorFrame | null>('secret:held-next', 1),
  resetIdentity: request<
    (userId: string, sessionId: string, nonce: string, label: string, platform: SecretPlatform) => ResetFrame | null
  >('secret:reset-identity', 5),
  vetoSig: request<(userId: string, resetId: string, shownServer?: string) => string | null>('secret:veto-sig', 3),
  resetCheckSig: request<(userId: string, ts: number, shownServer?: string) => { aikPub: string; sig: string } | null>(
    'secret:reset-check-sig',
    3,
  ),

  qrClosed: push<[kind: 'join' | 'pair' | 'recovery']>('secret:qr-closed'),
}
