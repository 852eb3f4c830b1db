import type { Element, ElementContent, Root, RootContent, Text } from 'hast'

/** In the renderer's tree. What `replace` returns is not replaced again. */
export function replaceTexts(parent: Root | Element, replace: (text: Text) => ElementContent[]) {
  for (const child of parent.children) if (child.type === 'element') replaceTexts(child, replace)
  const children = parent.children.flatMap((child): RootContent[] => (child.type === 'text' ? replace(child) : [child]))
  Object.assign(parent, { children })
}
