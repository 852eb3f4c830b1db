import type { CodeViewEntries } from '../shared/code-windows.ts'

export const popoutRoot = () => document.getElementById('popout-root')

/** The text goes in as text, never as markup. */
export function element<Tag extends keyof HTMLElementTagNameMap>(tag: Tag, text = '', className = '') {
  const made = document.createElement(tag)
  made.textContent = text
  if (className) made.className = className
  return made
}

export function button(label: string, onPress: () => void, className = ''): HTMLButtonElement {
  const made = element('button', label, className)
  made.type = 'button'
  made.addEventListener('click', onPress)
  return made
}

export function group(className: string, ...children: Node[]): HTMLDivElement {
  const made = element('div', '', className)
  made.append(...children)
  return made
}

export function svgElement(tag: 'svg' | 'path', attributes: Record<string, string>, ...children: Node[]) {
  const made = document.createElementNS('http://www.w3.org/2000/svg', tag)
  for (const [name, value] of Object.entries(attributes)) made.setAttribute(name, value)
  made.append(...children)
  return made
}

/** Each view brings its own, since all share one page. */
export const addStyleSheet = (rules: string): void => document.head.append(element('style', rules))

export const install = (entries: Partial<CodeViewEntries>): void => void Object.assign(window, entries)
