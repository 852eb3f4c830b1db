import type { ByKey } from '../state/records.ts'

/** `verb` is what the person does to try again. */
export function editRejectedNotice(reason: string, verb: string): string {
  const notices: ByKey<string> = {
    stale: `This message was edited somewhere else since you opened it — ${verb} to replace that edit.`,
    'too-long': 'Too long to save — shorten it.',
    throttled: `Too much long text sent just now — wait a moment, then ${verb} again.`,
  }
  return (Object.hasOwn(notices, reason) && notices[reason]) || `This edit wasn’t saved — ${verb} again.`
}
