import { isValidElement, type ReactNode } from 'react'
import { SPOILER_CLASS } from '../../../../shared/markup/tree.ts'

export const classNamesOf = (className = ''): string[] => className.split(/\s+/)

/** The words of what the renderer is about to draw, without those of spoilers. */
export function flattenText(node: ReactNode): string {
  if (typeof node === 'string' || typeof node === 'number') return String(node)
  if (Array.isArray(node)) return node.map(flattenText).join('')
  if (!isValidElement<{ className?: string; children?: ReactNode }>(node)) return ''
  return classNamesOf(node.props.className).includes(SPOILER_CLASS) ? '' : flattenText(node.props.children)
}
