/*
 * Lends all links below it a function that opens the link menu, and draws that menu itself. A link
 * calls `open` with its address, label and anchor; that fills `menu`, and closing empties it.
 */
import { type ReactNode, useCallback, useEffect, useState } from 'react'
import { forgetAtSignOut } from '../../../ground/state/private-memory.ts'
import { writeClipboard } from '../../../ground/ui/controls/index.ts'
import { useToast } from '../../../ground/ui/feedback/index.ts'
import type { Anchor } from '../../../ground/ui/overlay/index.ts'
import { type CopyKind, LinkContextMenu } from './LinkContextMenu.tsx'
import { LinkMenuContext, type MenuLink } from './link-menu.ts'

/**
 * `satisfies` makes a new kind of copy without its own message a type error.
 */
const COPIED = {
  href: 'Link copied',
  text: 'Link text copied',
  domain: 'Domain copied',
  email: 'Email address copied',
} as const satisfies Record<CopyKind, string>

/** Holds the one menu that all links below share. */
export function LinkMenuProvider({ children }: { children: ReactNode }) {
  const toast = useToast()
  const [menu, setMenu] = useState<MenuLink & { anchor: Anchor }>()
  // Stays the same function for good. As the context's value, a new one on each render would
  // redraw every link that reads it.
  const open = useCallback((link: MenuLink, anchor: Anchor) => setMenu({ ...link, anchor }), [])
  // A menu left open would otherwise keep showing a link from a private message after sign-out.
  useEffect(() => forgetAtSignOut(() => setMenu(undefined)), [])

  const copy = (kind: CopyKind, value: string) =>
    writeClipboard(value).then(
      () => toast(COPIED[kind], 'info'),
      () => {}, // the missing toast says that it failed
    )
  return (
    <LinkMenuContext value={open}>
      {children}
      {menu && (
        <LinkContextMenu
          {...menu}
          onOpenLink={() => window.open(menu.href, '_blank', 'noopener,noreferrer')}
          onCopy={copy}
          onClose={() => setMenu(undefined)}
        />
      )}
    </LinkMenuContext>
  )
}
