// A message box for a person at a display.
import { openBox } from './box-window.ts'

const SIZE = { width: 520, height: 340 }

export interface Box {
  title?: string
  message?: string
  detail?: string
  buttons?: string[]
  defaultId?: number
  checkbox?: { label: string; checked: boolean }
}

/** Without a button, the box was closed. */
interface BoxAnswer {
  button?: string
  checked?: boolean
}

/** Runs in the box's own page. */
function drawBox({ title = 'Question', message, detail, buttons = [], defaultId = 0, checkbox }: Box) {
  function add<Tag extends keyof HTMLElementTagNameMap>(parent: Element, tag: Tag, text = '', style = '') {
    const made = parent.appendChild(document.createElement(tag))
    made.textContent = text
    made.style.cssText = style
    return made
  }
  const { body } = document
  document.title = title
  body.style.cssText = 'margin: 24px; font: 14px / 20px system-ui'
  add(body, 'h3', message)
  add(body, 'p', detail, 'white-space: pre-wrap')
  const tick = Object.assign(document.createElement('input'), { type: 'checkbox', checked: checkbox?.checked })
  if (checkbox) add(body, 'label', ` ${checkbox.label}`).prepend(tick)
  const row = add(body, 'p', '', 'display: flex; justify-content: end; gap: 8px')

  return new Promise<BoxAnswer>((answer) => {
    addEventListener('keydown', ({ key }) => key === 'Escape' && answer({}))
    for (const button of buttons) {
      add(row, 'button', button, 'padding: 6px 16px').onclick = () => answer({ button, checked: tick.checked })
    }
    row.querySelectorAll('button')[defaultId]?.focus()
  })
}

/** Returns the function that takes the box off the screen. */
export function showMessageWindow(box: Box, onAnswer: (given: BoxAnswer) => void): () => void {
  const { answer, close } = openBox(SIZE, drawBox, box)
  void answer.then((given = {}) => onAnswer(given))
  return close
}
