import { loadPanePrefs, savePanePref } from '../../prefs/index.ts'
import { createStore, useStore } from '../../state/store.ts'

const collapsed = createStore(loadPanePrefs().railColumn?.collapsed === true)

export const getSidebarCollapsed = collapsed.get
export const useSidebarCollapsed = (): boolean => useStore(collapsed)

export function setSidebarCollapsed(next: boolean): void {
  collapsed.set(next)
  savePanePref('railColumn', { collapsed: next })
}
