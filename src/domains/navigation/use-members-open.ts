import { useMemo } from 'react'
import { loadPanePrefs, savePanePref, useStored } from '../../ground/prefs/index.ts'

const loadPane = () => ({ collapsed: loadPanePrefs().memberList?.collapsed === true })
const savePane = (changes: { collapsed?: boolean }) => savePanePref('memberList', changes)

/** Whether the member list is open: one choice for every community, kept on this device. */
export function useMembersOpen() {
  const [{ collapsed }, change] = useStored(loadPane, savePane)
  return useMemo(
    () => ({
      membersOpen: !collapsed,
      toggleMembers: () => change({ collapsed: !collapsed }),
      closeMembers: () => change({ collapsed: true }),
    }),
    [collapsed, change],
  )
}
