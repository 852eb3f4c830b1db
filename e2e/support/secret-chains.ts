// Secret identities without a screen: a friend who writes hundreds of messages, or a thief who holds a client's keys.

import { keysOf } from '../../main/secret/vault/keys.ts'
import type { Service, TestAccount } from '../../service/index.ts'
import { helloWith, openClient } from '../../service/testing/client.ts'
import { newest, sealed } from '../../service/testing/secret-scene.ts'
import { signClaim } from '../../shared/secret/roster/account-signatures.ts'
import { openAnyRoster } from '../../shared/secret/roster/signed.ts'
import {
  extendChain,
  makeDevice,
  makeHk,
  startChain,
  type TestChain,
  type TestDevice,
} from '../../shared/secret/testing.ts'
import { expect } from './expect.ts'
import { atEnd } from './lifetime.ts'
import { type SecretUser, vaultRecordOf } from './secret.ts'

async function connectDevice(service: Service, { id }: TestAccount, keys: TestDevice) {
  const connection = await openClient(service.url)
  atEnd(connection.close)
  connection.send(helloWith(service.signIn(id).token, { secretChats: true, secretV2: true, secretText: true }))
  const [accepted] = await connection.takeOnly('auth-ok')
  const claimSig = signClaim(keys.edSk, id, accepted?.sessionId ?? '', keys.sdId, accepted?.secretNonce ?? '')
  return { connection, claimSig }
}

type Connected = Awaited<ReturnType<typeof connectDevice>>

function playDevice({ connection }: Connected, keys: TestDevice, start: TestChain) {
  let chain = start
  return {
    chain: () => chain,
    async addDevices(count: number) {
      for (let added = 0; added < count; added++) {
        chain = extendChain(chain, { add: [makeDevice()] })
        connection.send({ type: 'secret-roster-publish', ...newest(chain) })
        expect(await connection.takeOnly('secret-result')).toMatchObject([{ ok: true }])
      }
    },
    async write(to: TestChain, texts: string[]) {
      for (const text of texts) {
        const fields = sealed(keys, chain, to, { sentAt: Date.now(), payload: { text, allowForwardOut: false } })
        connection.send({ type: 'secret-dm-send', toUserId: to.userId, clientNonce: crypto.randomUUID(), ...fields })
        expect(await connection.takeOnly('dm-rejected')).toEqual([])
      }
    },
  }
}

/** Gives the account its identity. */
export async function playFirstDevice(service: Service, account: TestAccount) {
  const keys = makeDevice()
  const connected = await connectDevice(service, account, keys)
  const chain = startChain(account.id, { version: 2, device: keys })
  connected.connection.send({ type: 'secret-identity-publish', ...newest(chain), claimSig: connected.claimSig })
  expect(await connected.connection.takeOnly('secret-result')).toMatchObject([{ ok: true }])
  return playDevice(connected, keys, chain)
}

/** A second connection with the keys out of that client's vault. The chain must fit one page, and is known from its head on. */
export async function playCopyOf(service: Service, { account, client }: SecretUser) {
  // The service has the new identity before the client's vault takes it over.
  await expect.poll(() => vaultRecordOf(client, account.id).hk?.current).toBeTruthy()
  const record = vaultRecordOf(client, account.id)
  const keys: TestDevice = { ...keysOf(record), label: 'Copy', platform: 'desktop' }
  const connected = await connectDevice(service, account, keys)
  const { connection, claimSig } = connected
  connection.send({ type: 'secret-device-claim', sdId: keys.sdId, sig: claimSig })
  connection.send({ type: 'secret-roster-req', userId: account.id })
  const [page] = await connection.takeOnly('secret-roster')
  const head = openAnyRoster([page?.entries].flat().at(-1))
  if (!record.aikSk || !record.hk?.current) throw new Error('The client holds no identity')
  const { aikPub, epoch } = head.roster
  return playDevice(connected, keys, {
    ...{ userId: account.id, aikPub, head, devices: [keys], entries: [] },
    aikSk: Buffer.from(record.aikSk, 'base64url'),
    current: { aikPub, epoch, hash: head.hash },
    hks: [makeHk(Buffer.from(record.hk.current.sk, 'base64url'))],
  })
}
