/*
 * Passes a question from a page's document to the code that can answer it, and sends the outcome
 * back under the question's `id`. `answerTo` picks that code by subject, and `answer` turns its
 * result or failure into one message.
 */
import { deliverRequest } from '../bridge/ipc-main.ts'
import type { Question } from '../bridge/messages.ts'
import type { PageDocument } from '../bridge/sockets.ts'
import { clipboard } from '../system/shell.ts'
import { checkPermission, requestDisplayMedia, requestPermission } from './session.ts'

function answerTo(question: Question, contents: Electron.WebContents): unknown {
  switch (question.about) {
    case 'invoke':
      return deliverRequest(contents, question.channel, question.args)
    case 'permission':
      return requestPermission(contents, question.permission, question.mediaTypes)
    case 'permission-check':
      return checkPermission(contents, question.permission)
    case 'display-media':
      return requestDisplayMedia(contents, question.audio)
    case 'clipboard':
      // Only `undefined` means reading: an empty string is still written.
      return question.write === undefined ? clipboard.readText() : clipboard.writeText(question.write)
  }
}

/** The answer goes to the document that asked, never to one that has taken its place. */
export async function answer(asker: PageDocument, id: number, question: Question, contents: Electron.WebContents) {
  try {
    // The `await` must stay inside the `try`, or a rejected promise would not become a refusal.
    asker.tell({ kind: 'answer', id, value: await answerTo(question, contents) })
  } catch (error) {
    asker.tell({ kind: 'refusal', id, message: error instanceof Error ? error.message : String(error) })
  }
}
