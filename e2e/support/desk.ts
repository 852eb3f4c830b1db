// What the operating system sees of a client, and what a person does there.
import type { Client } from './client.ts'
import { expect } from './expect.ts'

export const mainWindow = async ({ desk }: Client) => (await desk.record()).windows[0]

export const clipboardText = async ({ desk }: Client) => (await desk.record()).clipboard.text

/** The bridge keeps its order, so after one round trip all that was on its way has arrived, in both directions. */
export const bridgeIsDrained = ({ page }: Client) => page.evaluate(() => palvorin.notifications.isFocused())

/** Until the page knows that it is no longer in front. */
export async function goToAnotherProgram(client: Client) {
  await client.desk.blurWindow()
  await expect.poll(() => bridgeIsDrained(client)).toBe(false)
  await client.page.evaluate(() => new Promise((drawn) => requestAnimationFrame(() => setTimeout(drawn))))
}
