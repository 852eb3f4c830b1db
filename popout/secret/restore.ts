import { answerUrl, type RestorePayload } from '../../shared/code-windows.ts'
import { addStyleSheet, button, element, group, install, popoutRoot } from '../view.ts'
import rules from './views.css?inline'

function errorLine(text: string, field: HTMLInputElement) {
  const line = element('p', text, 'field-note error')
  line.id = 'code-error'
  line.setAttribute('role', 'alert')
  field.setAttribute('aria-invalid', 'true')
  field.setAttribute('aria-describedby', line.id)
  return line
}

function draw(payload: RestorePayload) {
  const root = popoutRoot()
  if (!root) return
  document.title = payload.title
  const field = element('input', '', 'input')
  Object.assign(field, { id: 'code', autocomplete: 'off', spellcheck: false, value: payload.value })
  const label = element('label', payload.label)
  label.htmlFor = field.id

  const cancel = () => location.assign(answerUrl(payload, 'cancel'))
  function submit() {
    // Half of a surrogate pair can't be percent-encoded.
    const code = field.value.trim().toWellFormed()
    if (code) location.assign(`${answerUrl(payload, 'submit')}/${encodeURIComponent(code)}`)
  }
  field.addEventListener('keydown', ({ key, isComposing }) => key === 'Enter' && !isComposing && submit())
  document.addEventListener('keydown', ({ key }) => key === 'Escape' && cancel())

  root.className = 'restore'
  root.replaceChildren(
    element('h1', payload.title),
    element('p', payload.body),
    ...(payload.error ? [errorLine(payload.error, field)] : []),
    group('field', label, field),
    group('actions', button(payload.cancel, cancel, 'ghost'), button(payload.ok, submit, 'primary')),
  )
  field.focus()
  field.select()
}

export function startSecretRestore(): void {
  document.documentElement.dataset.theme = 'light'
  addStyleSheet(rules)
  install({ __palvorinSecretRestore: draw })
}
