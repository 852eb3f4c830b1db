/*
 * Kills a real writer process at random moments and then opens what it left behind. The writer is
 * bundled into one program, and each lane reuses its own folder, so every round starts from the
 * remains of the last kill.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { build } from 'rolldown'
import { expect, test } from 'vitest'
import { testFolder } from '../../test-folder.ts'
import { VaultCore } from '../vault/core.ts'
import { createFileStore } from './file-store.ts'
import { pinKeysOf } from './keys.ts'
import { plainKeychain } from './test-keychain.ts'

const LANES = 4
const KILLS_PER_LANE = 50

/** Returns the last round that the writer reported as stored. */
async function killWhileWriting(program: string, folder: string): Promise<number> {
  const writer = spawn(process.execPath, [program, folder], { stdio: ['ignore', 'pipe', 'inherit'] })
  // Listened for at once, so that an early end isn't missed.
  const closed = once(writer, 'close')
  let printed = ''
  writer.stdout.on('data', (chunk) => {
    printed += chunk
  })
  // Waits until the writer has reported something, or has ended without a word.
  await Promise.race([once(writer.stdout, 'data'), closed])
  await sleep(Math.random() * 15)
  writer.kill('SIGKILL')
  await closed
  // False if the writer was already gone when the signal was sent, and then the round would prove
  // nothing.
  expect(writer.killed, 'the writer ended by itself').toBe(true)
  return Number(printed.trim().split('\n').at(-1))
}

test('killed during writes 200 times, the store is readable and no contact is red', { timeout: 180_000 }, async () => {
  const program = join(testFolder(), 'writer.mjs')
  await build({ input: join(import.meta.dirname, 'test-writer.ts'), platform: 'node', output: { file: program } })

  async function lane(folder: string) {
    for (let kills = 0; kills < KILLS_PER_LANE; kills++) {
      const reported = await killWhileWriting(program, folder)
      const store = createFileStore(folder, plainKeychain, () => true)
      const core = new VaultCore({ store, confirm: async () => false })
      const { certifiedAt, pinIds = [] } = (await core.load('ada')) ?? {}
      // May be higher than reported, since the kill can fall between storing a round and printing
      // it. Lower would be a lost write.
      expect(certifiedAt).toBeGreaterThanOrEqual(reported)
      expect(pinKeysOf('ada', await store.keys())).toHaveLength(pinIds.length)
      for (const contactId of pinIds) expect(await core.pin('ada', contactId)).not.toHaveProperty('tampered')
    }
  }
  // Four lanes of 50 kills make the 200.
  await Promise.all(Array.from({ length: LANES }, testFolder).map(lane))
})
