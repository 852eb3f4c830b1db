import { createContext, useContext } from 'react'
import type { Anchor } from '../../../ground/ui/overlay/index.ts'

export interface MenuLink {
  href: string
  /** The link's words. */
  label: string
}

type OpenLinkMenu = (link: MenuLink, anchor: Anchor) => void

export const LinkMenuContext = createContext<OpenLinkMenu>(() => {})

export const useLinkMenu = (): OpenLinkMenu => useContext(LinkMenuContext)
