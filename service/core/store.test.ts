/*
 * Runs the service on a temporary folder to check what a restart keeps, what must stay out of the
 * file, and that unreadable content is refused without being overwritten.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { startService } from '../index.ts'
import { scene } from '../testing/scene.ts'

function folder() {
  const dataDir = mkdtempSync(join(tmpdir(), 'palvorin-service-'))
  onTestFinished(() => rmSync(dataDir, { recursive: true }))
  return { dataDir, file: join(dataDir, 'service.json') }
}

test('logins, messages and nonces outlive a restart, and the file holds no secret', async () => {
  const { dataDir, file } = folder()
  const { service, ada, ben, device, post } = await scene({ dataDir })
  const laptop = await device(ada)
  // Sent once before the restart and once after it with the same nonce, so the thread may hold
  // "kept" only once.
  const send = { type: 'dm-send', toUserId: ben.id, body: 'kept', clientNonce: 'n' } as const
  await post('/auth/request-reset', ada)
  laptop.send(send)
  await expect.poll(() => readFileSync(file, 'utf8')).toContain('kept')
  // Posted right before the close, without waiting for the file, so it survives only if closing
  // saves what is still pending.
  service.post(ben.id, ada.id, 'in the last moment')
  await service.close()

  // The token is what follows the first "=" in the mailed link.
  const resetToken = service.mails()[0]?.link.split('=')[1]
  for (const secret of [ada.password, laptop.token, resetToken])
    expect(readFileSync(file, 'utf8')).not.toContain(secret)

  const next = await scene({ dataDir })
  const again = await next.hello(laptop.token)
  again.send(send)
  expect(await again.takeOnly('dm')).toHaveLength(1)
  expect(next.service.thread(ada.id, ben.id).map(({ body }) => body)).toEqual(['kept', 'in the last moment'])
  expect((await next.post('/auth/login', ada)).status).toBe(200)
})

test('a damaged file stops the start and is left as it is', async () => {
  const { dataDir, file } = folder()
  // Cut off in the middle of an array, so it can't parse as JSON.
  writeFileSync(file, '{"accounts":[')
  await expect(startService({ dataDir })).rejects.toThrow('is damaged')
  expect(readFileSync(file, 'utf8')).toBe('{"accounts":[')
})
