import { test } from 'vitest'
import { pageOf } from '../../shared/secret/pins/test-pages.ts'
import { extendChain, makeDevice } from '../../shared/secret/testing.ts'
import {
  composer,
  expect,
  messagesOnScreen,
  newFriendOf,
  openSecretChat,
  signUpWithSecretChats,
  startService,
} from '../support/index.ts'
import { playCopyOf, playFirstDevice } from '../support/secret-chains.ts'
import { redBanner } from './steps.ts'

test('a friend whose device list was forked for this reader turns red at their next message', async () => {
  const service = await startService()
  const ada = await signUpWithSecretChats(service, 'Ada')
  const adaChain = (await playCopyOf(service, ada)).chain()
  const beaAccount = newFriendOf(service, ada.account, 'Bea')
  const bea = await playFirstDevice(service, beaAccount)
  await bea.write(adaChain, ['Before the fork'])

  // Correctly signed and served, so no walk of the chain can tell.
  const fork = extendChain(bea.chain(), { add: [makeDevice('Listener')] })
  service.faults.rewrite({ who: ada.account.id, type: 'secret-roster' }, ({ userId }) => {
    const asked = service.faults.received({ type: 'secret-roster-req' }).findLast((frame) => frame.userId === userId)
    const ask = asked?.aikPub ? { aikPub: fork.aikPub, sinceEpoch: Number(asked.sinceEpoch) } : {}
    return userId === beaAccount.id ? { ...pageOf([fork], ask), type: 'secret-roster' } : undefined
  })
  service.faults.lose({ who: ada.account.id, type: 'secret-roster-changed' })
  await bea.addDevices(1)
  await openSecretChat(await ada.client.restart(), 'Bea')
  await expect(messagesOnScreen(ada.client.page)).toHaveText(['Before the fork'])
  const pinned = () =>
    ada.client.page.evaluate(([own, other]) => palvorin.secret.pin(own, other), [
      ada.account.id,
      beaAccount.id,
    ] as const)
  await expect.poll(pinned).toMatchObject({ rosterHash: fork.current.hash })
  await expect(composer(ada.client.page)).toBeVisible()

  await bea.write(adaChain, ['After the fork'])
  await expect(redBanner(ada.client.page)).toBeVisible()
  await expect(composer(ada.client.page)).toBeHidden()
  expect(await pinned()).toMatchObject({ tampered: { reason: 'split-view' } })
})
