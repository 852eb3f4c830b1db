// Files that go from device to device, and the link that they take.
import { createHash, randomBytes } from 'node:crypto'
import { appendFileSync, createReadStream, readdirSync, statSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import type { Page } from 'playwright'
import type { Client } from './client.ts'
import { button } from './controls.ts'
import { answerSaveDialog } from './files.ts'
import { tempFolder } from './lifetime.ts'
import { adaAndBea } from './outage.ts'
import { messageList } from './thread.ts'

export const MIB = 2 ** 20

/** Returns the path of a new file of random bytes. */
export function newFile(name: string, size: number): string {
  const path = join(tempFolder(), name)
  writeFileSync(path, '')
  for (let left = size; left > 0; left -= MIB) appendFileSync(path, randomBytes(Math.min(left, MIB)))
  return path
}

export async function hashOfFile(path: string): Promise<string> {
  const hash = createHash('sha256')
  await pipeline(createReadStream(path), hash)
  return hash.digest('hex')
}

/** Two friends on a server that takes no files as attachments, so that each file is offered. */
export async function friendsWhoOfferFiles() {
  const scene = await adaAndBea()
  scene.service.setFeatures({ unifiedFiles: false, videoAttachments: false })
  return scene
}

export const offerFile = (page: Page, path: string) => page.locator('.composer input[type=file]').setInputFiles(path)

export const transferStatus = (page: Page, status: string) => messageList(page).getByText(new RegExp(` · ${status}$`))

/** Takes the offered file into an empty folder. `written` tells how much of it is there. */
export async function takeFile(client: Client, way: 'Accept' | 'Save') {
  const path = join(tempFolder(), 'taken')
  await button(client.page, way).click()
  await answerSaveDialog(client, path)
  const sizeOf = (name: string) => statSync(join(dirname(path), name), { throwIfNoEntry: false })?.size ?? 0
  return { path, written: () => Math.max(0, ...readdirSync(dirname(path)).map(sizeOf)) }
}

/** Runs in the page. */
function watchChannels(deadAfterBytes: number) {
  const link: { sent: number; dead?: RTCDataChannel } = { sent: 0 }
  const { send } = RTCDataChannel.prototype
  RTCDataChannel.prototype.send = function (data: string | Blob | ArrayBuffer | ArrayBufferView) {
    if (this === link.dead) return
    Reflect.apply(send, this, [data])
    if (typeof data === 'object' && 'byteLength' in data) link.sent += data.byteLength
    if (link.sent >= deadAfterBytes) link.dead ??= this
  }
  return link
}

/** The sender's link carries that many of a file's bytes and then nothing. The next link works. */
export async function linkDiesAfter(sender: Page, bytes: number) {
  const link = await sender.evaluateHandle(watchChannels, bytes)
  return {
    close: () => link.evaluate(({ dead }) => dead?.close()),
    /** Over all links. */
    bytesSent: () => link.evaluate(({ sent }) => sent),
  }
}
