import { useStable } from '../../../ground/state/latest.ts'
import type { MentionCandidate } from '../../../widgets/composer/index.ts'
import { pendingRowProps, usePendingActions } from '../../../widgets/messages/index.ts'
import type { ThreadRow, ThreadScaffold } from '../../../widgets/thread/index.ts'
import type { ChatProps } from './types.ts'

/** The same function for as long as the host gives any. */
export function useStableIfGiven<Args extends unknown[]>(callback?: (...args: Args) => void) {
  const stable = useStable((...args: Args) => callback?.(...args))
  return callback && stable
}

/** What every bubble gets. Each value keeps its identity, so that only a row that changed redraws. */
export function useRowProps(props: ChatProps, t: ThreadScaffold, mentionCandidates: readonly MentionCandidate[]) {
  const actions = {
    onEdit: useStable(props.onEdit),
    onDelete: useStable(props.onDelete),
    onReact: useStable(props.onReact),
    onPin: useStableIfGiven(props.onPin),
  }
  const pendingActions = usePendingActions(
    useStableIfGiven(props.onRetryFailedSend),
    useStableIfGiven(props.onDiscardFailedSend),
  )
  return ({ m, startsGroup, pending }: Omit<ThreadRow, 'dividerLabel'>) => ({
    ...t.row(m),
    ...actions,
    ...(pending && pendingRowProps(pending, pendingActions, props.waitingForConnection)),
    startsGroup,
    senderName: t.resolveAuthor(m.fromUserId).name,
    mentionCandidates: t.editingId === m.id ? mentionCandidates : undefined,
  })
}
