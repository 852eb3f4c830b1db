import { useEffect, useMemo, useRef } from 'react'
import { secretLabelOf } from '../../../shared/secret/device-label.ts'
import { JOIN_TOKEN } from '../../../shared/server.ts'
import { guardedAnswer } from '../../ground/gateway/guarded.ts'
import { useOnce } from '../../ground/state/store.ts'
import type { SecretHost, SecretHttpPost } from './host.ts'
import type { SecretDevice } from './identity/core.ts'

const FALLBACK_LABEL = 'Computer'

/** The vault of the main process. A code that gives away keys is drawn and typed there, never in the page. */
export function desktopSecretHost(): SecretHost | undefined {
  const vault = window.palvorin?.secret
  if (!vault) return undefined
  return {
    ...vault,
    async approveBegin(userId, how) {
      if (how.kind === 'qr') throw new Error('bad input')
      return how.kind === 'pair' ? vault.approvePair(userId, how.ticket) : vault.approveBegin(userId, how)
    },
    async restoreBegin(userId, input, label, platform) {
      if (!('main' in input)) throw new Error('the recovery code is typed in main’s own window')
      return vault.restoreFromWindow(userId, label, platform)
    },
    joinFromLink: () => Promise.reject(new Error('a desktop does not scan link QRs')),
  }
}

/** For the two requests that need no login. Never rejects. */
export const secretHttpPost =
  (serverUrl: string | null): SecretHttpPost =>
  async (path, body) => {
    const post = () => window.palvorin?.secret?.httpPost(serverUrl ?? '', path, { ...body, token: JOIN_TOKEN })
    return (await guardedAnswer(`posting to ${path}`, post)) ?? { status: 0, body: null }
  }

/** The person closed a code window of the main process. Returns the function that stops listening. */
export const onSecretQrClosed = (callback: (kind: 'join' | 'pair' | 'recovery') => void): (() => void) =>
  window.palvorin?.secret?.onQrClosed((kind) => callback(kind === 'pair' || kind === 'recovery' ? kind : 'join')) ??
  (() => {})

/** What `useSecretSync` needs of the desktop. */
export function useDesktopSecrets(serverUrl: string | null) {
  const host = useOnce(desktopSecretHost)
  const httpPost = useMemo(() => secretHttpPost(serverUrl), [serverUrl])
  const label = useRef(FALLBACK_LABEL)
  useEffect(() => {
    if (!host) return
    void guardedAnswer('reading the computer’s name', () => window.palvorin?.getDeviceLabel()).then((name) => {
      label.current = secretLabelOf(name, FALLBACK_LABEL)
    })
  }, [host])
  return { host, httpPost, device: (): SecretDevice => ({ label: label.current, platform: 'desktop' }) }
}
