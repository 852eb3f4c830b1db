// A small window of Chromium that asks a person at a display. The program's pages can't reach it.
import { unlessGone } from '../chromium/pipe.ts'
import { windowEvents } from '../windows/browser-window.ts'
import { openTab, type Size } from '../windows/tab.ts'

/** `draw` runs in the window's own page. Without an answer, the window was closed. */
export function openBox<Input, Answer>(size: Size, draw: (input: Input) => Promise<Answer>, input: Input) {
  let onClosed = () => {}
  const closed = new Promise<undefined>((resolve) => {
    onClosed = () => resolve(undefined)
  })
  const opening = openTab(size, Promise.resolve(''), {
    console: () => {},
    responsive: () => {},
    mayNavigate: () => false,
    mayUnload: () => true,
    crashed: () => onClosed(),
    closed: () => onClosed(),
  })
  const expression = `document.documentElement.style.colorScheme = 'light dark'; (${draw})(${JSON.stringify(input)})`
  const drawn = opening
    .then(({ devTools }) => devTools.send('Runtime.evaluate', { expression, awaitPromise: true, returnByValue: true }))
    .then(
      ({ result }): Answer | undefined => result.value,
      () => undefined,
    )

  // As a modal dialog: behind the program's window it would never be answered.
  const raise = () => unlessGone(opening.then(({ devTools }) => devTools.send('Page.bringToFront')))
  windowEvents.on('focused', raise)
  return {
    answer: Promise.race([drawn, closed]),
    close() {
      windowEvents.off('focused', raise)
      unlessGone(opening.then((tab) => tab.close()))
    },
  }
}
