import type { CommunityRecord } from '../../../../shared/frames/index.ts'
import { useAskSheet, useMyTime } from '../../../domains/time/index.ts'
import { ConfirmProvider } from '../../../ground/ui/feedback/index.ts'
import { AskSheetHost } from './AskLeaveSheet.tsx'
import { MyTimeHome } from './MyTimeHome.tsx'

/** The column and its sheet, as a calendar holds them. */
export function OwnTime({ community }: { community: CommunityRecord }) {
  const t = useMyTime(community, 'me')
  const ask = useAskSheet()
  return (
    <ConfirmProvider>
      <MyTimeHome community={community} t={t} onAsk={ask.open} />
      {ask.isOpen && <AskSheetHost community={community} t={t} ask={ask} />}
    </ConfirmProvider>
  )
}
