/*
 * Photographs each code window in the states a person can meet: the QR code to join, answered, to
 * pair and expired, then the recovery code, the join question and the restore prompt. One client
 * serves the whole run, and each `call` sets up the window that the next `take` finds, so the
 * order of the steps decides what every picture shows.
 */
import { test } from 'vitest'
import { SECRET_PAIR_QR_WINDOW_TEXT, SECRET_RESTORE_CODE_ERROR } from '../../main/secret/windows/texts.ts'
import type { CodeView } from '../../shared/code-windows.ts'
import { NUMBERS, RECOVERY, RECOVERY_CODE, startCodeWindows } from '../secret/code-windows/start.ts'
import { answerJoin, codeWindow, expect, photographWindow, typeRecoveryCode } from '../support/index.ts'

test('the code windows, each in its one size', async () => {
  const { client, call } = await startCodeWindows()
  // Polls until the window's text contains `text`, so that no picture shows the state before, then
  // gives the page the size last recorded for a window. Without a recorded size the viewport stays
  // as it is.
  async function take(view: CodeView, name: string, text: string) {
    const page = await codeWindow(client, view)
    await expect.poll(() => page.evaluate(() => document.body.textContent)).toContain(text)
    const size = (await client.desk.record()).windows.at(-1)?.size
    if (size) await page.setViewportSize(size)
    await photographWindow(page, `code-${name}`)
    return page
  }

  await call('showQr', 'j'.repeat(120), NUMBERS)
  await take('secret-qr', 'qr-join', 'On your phone')
  await call('answeredSecretQr')
  await take('secret-qr', 'qr-answered', 'A device answered')
  await call('showQr', 'p'.repeat(230), NUMBERS, { kind: 'pair', text: SECRET_PAIR_QR_WINDOW_TEXT })
  await take('secret-qr', 'qr-pair', 'Add your phone')
  await call('expireSecretQr')
  await take('secret-qr', 'qr-expired', 'has ended')
  await call('showQr', 'r'.repeat(110), [], RECOVERY)
  const recovery = await take('secret-qr', 'recovery', RECOVERY_CODE)
  await recovery.getByRole('button').click({ noWaitAfter: true })
  await take('secret-qr', 'recovery-copied', 'Copied')

  for (const theme of ['dark', 'light']) {
    await client.page.evaluate((theme) => document.documentElement.setAttribute('data-theme', theme), theme)
    // Kept without awaiting, so that the window can be photographed while the question is open; it
    // settles after Cancel. Only the dark round asks with `takeover`, so the two pictures differ
    // in more than theme.
    const asked = call('confirm', { kind: 'join', approver: NUMBERS, takeover: theme === 'dark' })
    await (await codeWindow(client, 'secret-join')).getByRole('button', { name: 'Finish', disabled: false }).waitFor()
    await take('secret-join', `join-${theme}`, 'numbers')
    await answerJoin(client, 'Cancel')
    await asked
  }

  for (const error of ['', SECRET_RESTORE_CODE_ERROR.chars]) {
    // With an error, the recovery code goes along as the third argument and the picture is named
    // `restore-refused`.
    const asked = call('askCode', error, error && RECOVERY_CODE)
    await take('secret-restore', error ? 'restore-refused' : 'restore', 'Recovery key')
    await typeRecoveryCode(client, 'x')
    await asked
  }
})
