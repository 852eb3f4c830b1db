import type { QrPayload } from '../../shared/code-windows.ts'
import { encodeQr, QR_MODULE_FILL, type QrDrawing } from '../../src/ground/ui/panes/qr.ts'
import { addStyleSheet, button, element, install, popoutRoot, svgElement } from '../view.ts'
import rules from './views.css?inline'

const image = ({ viewBox, path }: QrDrawing, label: string) =>
  svgElement(
    'svg',
    { viewBox, role: 'img', 'aria-label': label, 'shape-rendering': 'crispEdges' },
    svgElement('path', { d: path, fill: QR_MODULE_FILL }),
  )

function underTheCode({ ownLabel, own, code, copy }: QrPayload): HTMLElement[] {
  if (ownLabel) {
    const numbers = element('p', ownLabel)
    numbers.append(element('span', own, 'numbers'))
    return [numbers]
  }
  const lines: HTMLElement[] = code ? [element('p', code, 'code')] : []
  if (!copy) return lines
  const copyButton = button(copy.label, () => location.assign(copy.url), 'ghost')
  copyButton.setAttribute('aria-live', 'polite')
  return [...lines, copyButton]
}

function draw(payload: QrPayload) {
  const root = popoutRoot()
  if (!root) return
  document.title = payload.title
  root.className = 'qr'
  const words = [element('h1', payload.title), element('p', payload.body)]
  if (!payload.qr) return root.replaceChildren(...words)

  const drawing = encodeQr(payload.qr)
  if (!drawing) return
  const copyHadFocus = document.activeElement === root.querySelector('button')
  root.replaceChildren(
    ...words,
    image(drawing, payload.title),
    ...underTheCode(payload),
    element('p', payload.hidden, 'dim'),
  )
  if (copyHadFocus) root.querySelector('button')?.focus()
}

export function startSecretQr(): void {
  document.documentElement.dataset.theme = 'light'
  addStyleSheet(rules)
  install({ __palvorinSecretQr: draw })
}
