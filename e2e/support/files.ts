// A client's media store and its save dialog.
import { existsSync, readdirSync } from 'node:fs'
import { basename, join } from 'node:path'
import type { Client } from './client.ts'
import { expect } from './expect.ts'

type StoreFolder = 'own' | 'received' | 'quarantine' | '.staging' | '.direct-partial'

/** The paths of the files in one folder of the media store. */
export function storedMedia({ userData }: Client, folder: StoreFolder): string[] {
  const path = join(userData, 'media', folder)
  return existsSync(path) ? readdirSync(path).map((name) => join(path, name)) : []
}

/** Waits for the save dialog and picks that path; `null` cancels. Returns the file name that it suggested. */
export async function answerSaveDialog({ desk }: Client, path: string | null): Promise<string> {
  const oldest = async () => (await desk.record()).dialogs[0]
  await expect.poll(oldest).toMatchObject({ kind: 'save' })
  const suggested = basename((await oldest())?.defaultPath ?? '')
  await desk.answerDialog(path)
  return suggested
}
