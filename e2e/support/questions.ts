// The vault's questions and code windows, read and answered as a person would.
import type { Page } from 'playwright'
import type { CodeView } from '../../shared/code-windows.ts'
import type { Client } from './client.ts'
import { expect } from './expect.ts'

/** The oldest open dialog, once it is there and its message contains the text. `numbers` are its digit groups. */
export async function openQuestion({ desk }: Client, text = '') {
  const oldest = async () => (await desk.record()).dialogs[0]
  await expect.poll(oldest).toMatchObject({ message: expect.stringContaining(text) })
  const dialog = await oldest()
  return { ...dialog, numbers: [...(dialog?.detail?.match(/\b\d{5}\b/g) ?? [])] }
}

/** Waits for the question, presses the button, and returns what was asked. */
export async function answerQuestion(client: Client, text: string, button: string, ticked?: boolean) {
  const question = await openQuestion(client, text)
  await client.desk.answerDialog(button, ticked)
  return question
}

/** The page of that code window, once it is drawn. */
export async function codeWindow(client: Client, view: CodeView): Promise<Page> {
  const page = await client.otherPage(`#${view}`)
  await page.getByRole('heading').waitFor()
  return page
}

export const codeWindowCount = async ({ desk }: Client) =>
  (await desk.record()).windows.slice(1).filter((window) => window.contentProtected).length

/** Presses a button that ends its window; the window may be gone before the click is confirmed. */
async function pressToClose(page: Page, name: string) {
  const closed = page.waitForEvent('close')
  await Promise.race([
    closed,
    page
      .getByRole('button', { name })
      .click({ noWaitAfter: true })
      .catch(() => {}),
  ])
  await closed
}

/** Answers "Do the numbers match?", and returns the numbers that it showed. */
export async function answerJoin(client: Client, button: 'Finish' | 'Cancel'): Promise<string[]> {
  const page = await codeWindow(client, 'secret-join')
  const numbers = await page.getByRole('group').locator('span').allTextContents()
  await expect
    .poll(async () => {
      // A Finish that comes too early is ignored, and the person presses again.
      if (!page.isClosed())
        await page
          .getByRole('button', { name: button })
          .click({ noWaitAfter: true })
          .catch(() => {})
      return page.isClosed()
    })
    .toBe(true)
  return numbers
}

export async function typeRecoveryCode(client: Client, code: string): Promise<void> {
  const page = await codeWindow(client, 'secret-restore')
  await page.getByRole('textbox', { name: 'Recovery key' }).fill(code)
  await pressToClose(page, 'Restore')
}

export const shownRecoveryCode = async (client: Client): Promise<string> =>
  (await codeWindow(client, 'secret-qr')).locator('.code').innerText()

/** What a phone's camera reads off the QR window. */
export async function scanQrWindow(client: Client): Promise<string | undefined> {
  const { default: jsQR } = await import('jsqr')
  const image = (await codeWindow(client, 'secret-qr')).getByRole('img')
  const picture = await image.screenshot()
  const { pixels, width, height } = await image.evaluate(
    async (_, bytes) => {
      const bitmap = await createImageBitmap(new Blob([new Uint8Array(bytes)]))
      const canvas = new OffscreenCanvas(bitmap.width, bitmap.height).getContext('2d')
      canvas?.drawImage(bitmap, 0, 0)
      const { width, height } = bitmap
      return { pixels: canvas?.getImageData(0, 0, width, height).data.join() ?? '', width, height }
    },
    [...picture],
  )
  return jsQR(Uint8ClampedArray.from(pixels.split(','), Number), width, height)?.data
}
