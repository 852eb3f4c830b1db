/*
 * Draws a link of a message, with a warning beside it if its words name another host than its
 * address. A right-click hands the address and the words to the shared link menu.
 */
import type { ComponentProps, MouseEvent } from 'react'
import type { ExtraProps } from 'react-markdown'
import { deceptiveLinkHost, linkWarning } from '../../../../shared/markup/links.ts'
import { pointAnchor } from '../../../ground/ui/overlay/index.ts'
import { flattenText } from './drawn-words.ts'
import { useLinkMenu } from './link-menu.ts'

/** Asks for a new window, which the main process turns into the system's browser. A refused address arrives empty. */
export function SafeLink({ node: _node, href, children, ...attributes }: ComponentProps<'a'> & ExtraProps) {
  const openMenu = useLinkMenu()
  // The words remain, but nothing can be pressed.
  if (!href) return children

  const label = flattenText(children)
  // The words are compared as flat text, so formatting inside the link can't hide a false host
  // name.
  const warnHost = deceptiveLinkHost(label, href)
  const onContextMenu = (event: MouseEvent) => {
    event.preventDefault()
    // Handlers further out must not see the event, or a menu of theirs could open as well.
    event.stopPropagation()
    openMenu({ href, label }, pointAnchor(event.clientX, event.clientY, event.currentTarget))
  }
  return (
    <>
      <a
        {...attributes}
        href={href}
        title={href}
        target="_blank"
        rel="noreferrer noopener"
        onContextMenu={onContextMenu}
      >
        {children}
      </a>
      {warnHost && (
        <span className="md-link-warn" dir="ltr">
          {linkWarning(warnHost)}
        </span>
      )}
    </>
  )
}
