/*
 * Runs uploads end to end: a device asks for a grant, puts the bytes to its address and commits,
 * then the picture is loaded from the address that others see. Profile pictures come first,
 * community icons second.
 */
import { expect, test } from 'vitest'
import { MAX_AVATAR_BYTES } from '../../shared/limits.ts'
import { answersTo, communityScene, errorOf } from '../testing/community-scene.ts'
import { answerOf } from '../testing/media-device.ts'

/**
 * Matches the bodies put below, each three characters long, such as 'new' or 'no0'.
 */
const IMAGE = { size: 3, mime: 'image/webp' }
const put = ({ url }: { url: string }, body: string) => fetch(url, { method: 'PUT', body })
const load = async (url = '') => (await fetch(url)).text()

test('friends get the newest of two quick profile pictures, and clearing it removes the bytes', async () => {
  const { service, ada, ben, device } = await communityScene()
  const [a, b] = [await device(ada), await device(ben)]
  const ask = { type: 'avatar-upload-request', ...IMAGE } as const
  // Too large, a wrong type, and a commit with nothing uploaded: none of them gets an answer.
  expect(
    await answersTo(
      a,
      { ...ask, size: MAX_AVATAR_BYTES + 1 },
      { ...ask, mime: 'text/html' },
      { type: 'avatar-commit' },
    ),
  ).toEqual([])
  // The first grant is the older one, whichever upload finishes first.
  const [slow, quick] = [await answerOf(a, ask, 'avatar-upload-grant'), await answerOf(a, ask, 'avatar-upload-grant')]
  await put(quick, 'new')
  await answersTo(a, { type: 'avatar-commit' })
  // The commit discarded the older grant and ended uploads to the newer one, so neither can change
  // the picture.
  expect([(await put(slow, 'old')).status, (await put(quick, 'bad')).status]).toEqual([403, 403])
  expect(await load((await b.takeOnly('friend-list'))[0]?.friends[0]?.avatarUrl)).toBe('new')
  await answersTo(a, { type: 'avatar-clear' })
  expect(await service.storedObjects()).toEqual([])
})

test('an icon needs the right to manage its community, and lands on that community', async () => {
  const { service, ada, ben, device, communityId } = await communityScene()
  const [a, b] = [await device(ada), await device(ben)]
  const ids = [communityId, service.createCommunity(ada.id).id]
  const ask = (communityId: string) => ({ type: 'community-icon-upload-request', communityId, ...IMAGE }) as const
  expect(await errorOf(b, ask(communityId))).toMatch(/permission/)
  for (const [at, id] of ids.entries()) await put(await answerOf(a, ask(id), 'community-icon-upload-grant'), `no${at}`)
  // Both uploads belong to one login and wait together, so the owner id alone keeps 'no0' and
  // 'no1' apart.
  await answersTo(a, ...ids.map((id) => ({ type: 'community-icon-commit', communityId: id }) as const))
  expect(await errorOf(b, { type: 'community-icon-clear', communityId })).toMatch(/permission/)
  expect(await Promise.all(ids.map((id) => load(service.community(ada.id, id).iconUrl)))).toEqual(['no0', 'no1'])
})
