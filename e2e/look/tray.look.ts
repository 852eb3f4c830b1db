import { test } from 'vitest'
import { barriersOn } from '../support/accessibility.ts'
import { expect, openKit, photograph } from '../support/index.ts'

test('staged attachments and the storage pane', async () => {
  const open = await openKit('tray')
  const trays = await open()
  await trays.getByRole('progressbar').waitFor()
  await photograph(trays, 'tray')

  const storage = await open('storage')
  await storage.getByRole('list').waitFor()
  await photograph(storage, 'storage')
  expect([await barriersOn(trays), await barriersOn(storage)]).toEqual([[], []])
})
