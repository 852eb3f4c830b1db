import { answerUrl, type JoinPayload } from '../../shared/code-windows.ts'
import { addStyleSheet, button, element, group, install, popoutRoot, svgElement } from '../view.ts'
import rules from './views.css?inline'

const PADLOCK = 'M5 11h14a2 2 0 0 1 2 2v7a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2v-7a2 2 0 0 1 2-2zM7 11V7a5 5 0 0 1 10 0v4'

function kicker() {
  const line = element('p', 'Palvorin · Secret chats', 'kicker')
  line.prepend(svgElement('svg', { viewBox: '0 0 24 24', 'aria-hidden': 'true' }, svgElement('path', { d: PADLOCK })))
  return line
}

function digitRow(digits: string[]) {
  const row = group('digits', ...digits.map((digitGroup) => element('span', digitGroup)))
  row.setAttribute('role', 'group')
  row.setAttribute('aria-label', digits.join(' '))
  return row
}

function draw(root: HTMLElement, payload: JoinPayload) {
  document.documentElement.dataset.theme = payload.theme
  document.title = payload.windowTitle
  const cancel = button(payload.cancel, () => location.assign(answerUrl(payload, 'cancel')), 'ghost')
  const finish = button(payload.ok, () => location.assign(answerUrl(payload, 'finish')), 'primary')
  root.className = 'join'
  root.replaceChildren(
    kicker(),
    element('h1', payload.title),
    element('p', payload.lead),
    digitRow(payload.digits),
    ...(payload.takeover ? [element('p', payload.takeover, 'warning')] : []),
    element('p', payload.foot, 'dim'),
    group('actions', cancel, finish),
  )
  cancel.focus()

  let timer: number | undefined
  function arm() {
    finish.disabled = true
    window.clearTimeout(timer)
    timer = window.setTimeout(() => {
      finish.disabled = false
    }, payload.armMs)
  }
  arm()
  install({ __palvorinSecretJoinRearm: arm })
}

export function startSecretJoin(): void {
  let drawn = false
  addStyleSheet(rules)
  // The window takes the height of the first drawing, so the faces must be there before the page counts as loaded.
  for (const font of ['1em "IBM Plex Sans Variable"', '1em "JetBrains Mono Variable"']) void document.fonts?.load(font)
  install({
    __palvorinSecretJoin(payload) {
      const root = popoutRoot()
      if (!root || drawn) return null
      drawn = true
      draw(root, payload)
      return { height: root.getBoundingClientRect().height }
    },
  })
}
