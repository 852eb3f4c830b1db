/*
 * Draws the context menu of a link, for a web address or an email address. From the address and
 * the link's words it derives the values worth copying, then shows a row for each value there is.
 * It opens and copies nothing itself: the choice goes back through the callbacks.
 */
import AtSign from 'lucide-react/icons/at-sign'
import ExternalLink from 'lucide-react/icons/external-link'
import Globe from 'lucide-react/icons/globe'
import Link from 'lucide-react/icons/link'
import Type from 'lucide-react/icons/type'
import { hostOf, isWebLink } from '../../../../shared/markup/links.ts'
import { type Anchor, ContextMenu, MenuItem, MenuSeparator } from '../../../ground/ui/overlay/index.ts'
import styles from './LinkContextMenu.module.css'
import type { MenuLink } from './link-menu.ts'

/**
 * The order here is the order of the rows in the menu.
 */
const COPY_ROWS = [
  { kind: 'href', title: 'Copy link', icon: Link },
  { kind: 'email', title: 'Copy email address', icon: AtSign },
  { kind: 'text', title: 'Copy link text', icon: Type },
  { kind: 'domain', title: 'Copy domain', icon: Globe },
] as const

export type CopyKind = (typeof COPY_ROWS)[number]['kind']

const emailOf = (href: string) => href.replace(/^mailto:/i, '').replace(/\?.*/s, '')

interface LinkContextMenuProps extends MenuLink {
  anchor: Anchor
  onOpenLink(): void
  onCopy(kind: CopyKind, value: string): void
  onClose(): void
}

export function LinkContextMenu({ href, label, anchor, onOpenLink, onCopy, onClose }: LinkContextMenuProps) {
  const isWeb = isWebLink(href)
  const destination = isWeb ? href : emailOf(href)
  const words = label.trim()
  const values: Partial<Record<CopyKind, string>> = {
    ...(isWeb ? { href, domain: hostOf(href) } : { email: destination }),
    ...(words !== href && words !== destination && { text: words }),
  }
  return (
    <ContextMenu anchor={anchor} aria-label={`Link actions for ${destination}`} onClose={onClose}>
      <div className={`ctx-title ctx-url cut ${styles.destination}`} aria-hidden>
        {destination}
      </div>
      {isWeb && (
        <>
          <MenuItem icon={ExternalLink} onSelect={onOpenLink}>
            Open link
          </MenuItem>
          <MenuSeparator />
        </>
      )}
      {COPY_ROWS.map(({ kind, title, icon }) => {
        const value = values[kind]
        // An empty value drops its row just as a missing one does, for instance when a link has no
        // words.
        return value ? (
          <MenuItem key={kind} icon={icon} onSelect={() => onCopy(kind, value)}>
            {title}
          </MenuItem>
        ) : null
      })}
    </ContextMenu>
  )
}
