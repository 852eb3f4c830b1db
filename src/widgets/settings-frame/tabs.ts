import type { LucideIcon } from 'lucide-react'

export interface TabMeta {
  label: string
  icon: LucideIcon
  /** One line under the pane's title. */
  blurb: string
}

export interface TabGroup<Tab extends string> {
  title: string
  keys: readonly Tab[]
}

/** Each group with the tabs that may open; a group left empty is dropped. */
export const openGroups = <Tab extends string>(groups: readonly TabGroup<Tab>[], canOpen: (tab: Tab) => boolean) =>
  groups.map(({ title, keys }) => ({ title, keys: keys.filter(canOpen) })).filter(({ keys }) => keys.length > 0)
