import type { ReactNode } from 'react'

/** Will offer the menu of a link to every screen below. Messages have no links yet. */
export const LinkMenuProvider = ({ children }: { children: ReactNode }): ReactNode => children
