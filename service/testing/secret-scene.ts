// The scene, with secret identities for Ada and Ben, and bare clients that hold device keys.
import type { SealedFields, SecretWriteFrame, ServerFrame } from '../../shared/frames/index.ts'
import { newMessageUuid } from '../../shared/secret/ids.ts'
import { decodeHeaderB64 } from '../../shared/secret/message/header.ts'
import { type MessageToSeal, sealMessage } from '../../shared/secret/message/seal-message.ts'
import { signMessage } from '../../shared/secret/message/signature.ts'
import { signClaim } from '../../shared/secret/roster/account-signatures.ts'
import type { SignedRoster } from '../../shared/secret/roster/types.ts'
import { extendChain, makeDevice, startChain, type TestChain, type TestDevice } from '../../shared/secret/testing.ts'
import type { TestAccount } from '../index.ts'
import { scene } from './scene.ts'

/**
 * Entries stand oldest first, so the last one is the roster to publish after a chain was started
 * or extended.
 */
export function newest({ entries }: TestChain): SignedRoster {
  const entry = entries.at(-1)
  if (!entry) throw new Error('an empty chain')
  return entry
}

/**
 * The type guard narrows the frames to the one asked for, so that fields such as `secretNonce` can
 * be read without a cast.
 */
export const only = <Type extends ServerFrame['type']>(frames: ServerFrame[], type: Type) =>
  frames.filter((frame): frame is Extract<ServerFrame, { type: Type }> => frame.type === type)

/** A version-2 message from that device to every device of the two chains. */
export function sealed(keys: TestDevice, from: TestChain, to: TestChain, change: Partial<MessageToSeal> = {}) {
  const party = ({ userId, current: { aikPub, epoch } }: TestChain) => ({ userId, aikPub, epoch })
  // `change` is spread last and replaces whole fields: a changed `from` must bring its own `sdId`.
  // The history key wraps go to the last of each chain's `hks`, so a chain with two gives one wrap
  // and a chain with none gives none. `ctHash` is taken out of the result, as it is needed for the
  // signature and is no field of the frame.
  const { headerB64, ctHash, ...fields } = sealMessage({
    ...{ kind: 'send', uuid: newMessageUuid(), editSeq: 0, sentAt: 1, from: { ...party(from), sdId: keys.sdId } },
    to: party(to),
    audience: [...from.head.roster.devices, ...to.head.roster.devices],
    payload: { text: 'the words', allowForwardOut: false },
    heads: { from: from.current.hash, to: to.current.hash },
    hkWrapsTo: [from, to].flatMap(({ userId, hks }) => hks.slice(-1).map(({ hkPub }) => ({ userId, hkPub }))),
    ...change,
  })
  // The signature covers the decoded header bytes and not their base64 text, together with
  // `ctHash`. A test that alters either one after this has to sign again, or the signature no
  // longer fits.
  const sig = signMessage(keys.edSk, decodeHeaderB64(headerB64).bytes, ctHash)
  return { ...fields, header: headerB64, sig } satisfies SealedFields
}

export async function secretScene(options?: Parameters<typeof scene>[0]) {
  const plain = await scene(options)

  /** Signed in, and not claimed yet. */
  async function install(account: TestAccount, keys = makeDevice()) {
    const client = await plain.device(account, { secretV2: true })
    const nonce = only(client.greeting, 'auth-ok')[0]?.secretNonce ?? ''
    // The claim is bound to this session and its nonce, so a signature from one install doesn't
    // fit another, even with the same keys.
    const claimSig = signClaim(keys.edSk, account.id, client.sessionId, keys.sdId, nonce)
    return {
      ...{ ...client, keys, nonce, claimSig },
      claim() {
        client.send({ type: 'secret-device-claim', sdId: keys.sdId, sig: claimSig })
        return client.take()
      },
      /** Returns "ok", "waits" or the refusal. */
      async write(frame: SecretWriteFrame) {
        client.send(frame)
        const [result] = await client.takeOnly('secret-result')
        // The order matters: a refusal wins, and `landsAt` is tested before `ok`, so a write that
        // is accepted but lands later reads as "waits". Without any result this gives undefined.
        return result?.refused ?? (result?.landsAt ? 'waits' : result?.ok && 'ok')
      },
    }
  }

  async function firstDevice(account: TestAccount) {
    const client = await install(account)
    // The chain starts with the keys of the client that publishes it. The claim signature goes
    // along with the roster, which is why the first device never calls `claim`.
    const chain = startChain(account.id, { version: 2, device: client.keys })
    await client.write({ type: 'secret-identity-publish', ...newest(chain), claimSig: client.claimSig })
    return { client, chain }
  }

  const adaFirst = await firstDevice(plain.ada)
  const { client: bens, chain: benChain } = await firstDevice(plain.ben)
  // The desktop is installed before the chain is extended, because its keys go into Ada's second
  // roster.
  const [laptop, desktop] = [adaFirst.client, await install(plain.ada)]
  const adaChain = extendChain(adaFirst.chain, { add: [desktop.keys] })
  await laptop.write({ type: 'secret-roster-publish', ...newest(adaChain) })
  // Comes after the publish above, so that the newest roster already lists the desktop when it
  // claims its place.
  await desktop.claim()
  // Takes the frames that the setup has pushed to these two, so that a test's next `take` doesn't
  // begin with them. The desktop's were taken by its claim.
  await Promise.all([laptop.take(), bens.take()])
  return { ...plain, install, laptop, desktop, bens, adaChain, benChain }
}
