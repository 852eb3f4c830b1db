// Signs a socket in by its hello, and answers the frames about the connection itself.

import { cleanDisplayName } from '../../shared/display-name.ts'
import type { HelloFrame, ServerFrame } from '../../shared/frames/index.ts'
import { cutText } from '../../shared/text.ts'
import { cmpVersion } from '../../shared/version.ts'
import { flag, optional, text, textUpTo } from '../core/check.ts'
import type { Context } from '../core/context.ts'
import { type Domain, on, onAnySocket } from '../core/domain.ts'
import { admit, type Caller, type Peer } from '../core/peers.ts'
import { hashToken, newToken } from '../core/secrets.ts'
import { deviceKeys } from '../media/keyring.ts'
import { updateRow } from '../store/table.ts'
import { accountOf, selfOf } from './accounts.ts'
import { confirmToken, endLogin, hasExpired, type Login, loginByToken, logins, offerToken } from './logins.ts'

type Hello = Pick<HelloFrame, 'token' | 'appVersion' | 'sessionToken' | 'deviceLabel'> & {
  platform?: string
  rotateTokens?: boolean
  secretV2?: boolean
}

const ROTATE_AFTER_MS = 7 * 24 * 3_600_000
const MAX_LABEL_LEN = 64
const TURN_TTL_SEC = 3600

/**
 * A peer that hasn't said hello has no version yet and doesn't count as too old.
 */
export const isTooOld = ({ settings: { minVersion } }: Context, { appVersion }: Peer): boolean =>
  minVersion !== null && appVersion !== undefined && cmpVersion(appVersion, minVersion) < 0

/**
 * The join token is checked first, so a client without it isn't told the minimum version.
 */
function refusalOfBuild(ctx: Context, peer: Peer, hello: Hello): ServerFrame | undefined {
  const { joinToken, minVersion } = ctx.settings
  if (joinToken && hello.token !== joinToken) return { type: 'rejected', reason: 'unauthorized' }
  if (minVersion && isTooOld(ctx, peer)) return { type: 'auth-failed', reason: 'update-required', minVersion }
  return undefined
}

function welcome(ctx: Context, peer: Peer, { id, label, platform }: Login, hello: Hello) {
  // Restarts the idle time. A label that is missing, or empty once cleaned, keeps the stored one,
  // and so does a missing platform.
  const login = updateRow(logins(ctx), id, {
    lastUsed: ctx.clock.now(),
    label: cutText(cleanDisplayName(hello.deviceLabel ?? ''), MAX_LABEL_LEN) || label,
    platform: hello.platform ?? platform,
  })
  // `claims` holds the names of the hello's fields that are exactly true: { rotateTokens: true,
  // appVersion: '2.0.0' } gives only 'rotateTokens'. `tokenOffers` starts empty, so an
  // acknowledgement can confirm only what was offered on this connection.
  const caller: Caller = {
    userId: login.userId,
    sessionId: login.id,
    platform: login.platform,
    rotatesTokens: hello.rotateTokens === true,
    claims: new Set(Object.entries(hello).flatMap(([name, value]) => (value === true ? name : []))),
    secretNonce: newToken(),
    speaksSecretV2: hello.secretV2 === true,
    tokenOffers: [],
    send: peer.send,
  }
  const self = selfOf(ctx, accountOf(ctx, login.userId))
  admit(ctx, peer, caller, {
    type: 'auth-ok',
    self,
    sessionId: login.id,
    deviceKeyId: deviceKeys(ctx).get(login.id)?.keyId,
    secretNonce: caller.secretNonce,
    features: ctx.settings.features,
  })
  // Comes after admit, so that auth-ok goes out before the new token. The age is renewed only by a
  // confirmation, so a token that the client never confirms leads to another offer at the next
  // hello.
  if (ctx.clock.now() - login.tokenIssuedAt >= ROTATE_AFTER_MS) offerToken(ctx, caller)
}

function answerHello(ctx: Context, peer: Peer, hello: Hello) {
  // A signed-in socket keeps its login; a second hello can't change it.
  if (peer.caller) return
  // Set before the check, which reads it from the peer. A hello without a version counts as '0',
  // older than any real minimum.
  peer.appVersion = hello.appVersion ?? '0'
  const refusal = refusalOfBuild(ctx, peer, hello)
  if (refusal) return peer.send(refusal)
  if (!hello.sessionToken) return

  const login = loginByToken(ctx, hello.sessionToken)
  if (!login) return peer.send({ type: 'auth-failed', reason: 'invalid' })
  if (hasExpired(ctx, login)) {
    // The login is gone after this, so a further hello with the same token is answered 'invalid'
    // instead of 'expired'.
    endLogin(ctx, login.id)
    return peer.send({ type: 'auth-failed', reason: 'expired' })
  }
  // Must come before welcome: confirming an offered token renews its age, and welcome would
  // otherwise offer a replacement at once. For the current token it changes nothing.
  confirmToken(ctx, login, hashToken(hello.sessionToken))
  welcome(ctx, peer, login, hello)
}

export const connection: Domain = {
  frames: [
    onAnySocket('ping', {}, (_, peer) => peer.send({ type: 'pong' })),
    onAnySocket<Hello>(
      'hello',
      {
        token: optional(text),
        appVersion: optional(textUpTo(64)),
        sessionToken: optional(text),
        deviceLabel: optional(text),
        platform: optional(textUpTo(32)),
        rotateTokens: optional(flag),
        secretV2: optional(flag),
      },
      answerHello,
    ),
    on('session-token-ack', {}, (ctx, caller) => {
      const login = logins(ctx).get(caller.sessionId)
      // The frame doesn't say which token it means, so acknowledgements are matched to offers in
      // the order they were sent.
      const offer = caller.tokenOffers.shift()
      if (login && offer) confirmToken(ctx, login, offer)
    }),
    on('turn-request', {}, (ctx, caller) =>
      caller.send({ type: 'turn-credentials', iceServers: ctx.settings.iceServers, ttlSec: TURN_TTL_SEC }),
    ),
  ],
  // Idle time thus counts from the end of the connection, not from its hello. The login may have
  // been ended already, and then there is no row to update.
  farewell(ctx, { sessionId }) {
    if (logins(ctx).has(sessionId)) updateRow(logins(ctx), sessionId, { lastUsed: ctx.clock.now() })
  },
}
