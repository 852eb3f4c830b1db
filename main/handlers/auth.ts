import { shell } from 'electron'
import { CH } from '../../bridge/channels.ts'
import { systemClock } from '../../shared/clock.ts'
import { handle } from '../ipc.ts'
import { clearNotificationsFor } from '../notifications/index.ts'
import { noteSecretSignUp, secretVaultBoundTo, unbindSecretVault } from '../secret/index.ts'
import { Auth } from '../session/auth.ts'
import { authPost, getSession } from '../session/index.ts'

const PENDING_SIGN_OUT_RETRY_MS = 5 * 60_000

/** The empty text is no allowed address and no token, so whatever isn't text is refused further on. */
const text = (value: unknown) => (typeof value === 'string' ? value : '')

export function registerAuthHandlers({ onSignOut }: { onSignOut(): unknown }): void {
  const session = getSession()
  const auth = new Auth(session, {
    clock: systemClock,
    authPost,
    vault: { boundTo: secretVaultBoundTo, unbind: unbindSecretVault, noteSignUp: noteSecretSignUp },
    onSignOut,
    openExternal: (url) => shell.openExternal(url),
  })
  void auth.resume()
  setInterval(() => void auth.retryPendingSignOuts(), PENDING_SIGN_OUT_RETRY_MS).unref()

  handle(CH.auth.signup, (serverUrl, payload) => auth.signup(text(serverUrl), payload))
  handle(CH.auth.login, (serverUrl, payload, remember) => auth.login(text(serverUrl), payload, remember === true))
  handle(CH.auth.requestReset, (serverUrl, email) => authPost(text(serverUrl), '/auth/request-reset', { email }))
  handle(CH.auth.requestVerify, (serverUrl, email) => authPost(text(serverUrl), '/auth/request-verify', { email }))
  handle(CH.auth.logout, (serverUrl) => clearNotificationsFor(auth.logout(text(serverUrl))))
  handle(CH.auth.getToken, (serverUrl) => auth.tokenFor(text(serverUrl)))
  handle(CH.auth.storeRotatedToken, (token, serverUrl) => session.login.rotate(text(token), text(serverUrl)))
  handle(CH.auth.linkNew, (serverUrl) => auth.postWithToken(text(serverUrl), '/auth/link/new'))
  handle(CH.auth.linkStatus, (serverUrl, code) => auth.postWithToken(text(serverUrl), '/auth/link/status', { code }))
  handle(CH.auth.openDeveloperPortal, (serverUrl) => auth.openDeveloperPortal(text(serverUrl)))
  handle(CH.secret.httpPost, (serverUrl, path, body) => auth.secretHttpPost(serverUrl, path, body))
}
