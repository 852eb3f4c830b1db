import { useConfirm } from '../../../ground/ui/feedback/index.ts'
import { DISCARD_FAILED_SEND } from '../../../widgets/thread/index.ts'

/** A failed send is the only copy of its words, so it goes only after a question. */
export function useConfirmedDiscard(discard: (nonce: string) => void) {
  const confirm = useConfirm()
  return async (nonce: string) => {
    if (await confirm(DISCARD_FAILED_SEND)) discard(nonce)
  }
}
