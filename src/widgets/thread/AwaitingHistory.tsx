import { WAITING_FOR_CONNECTION } from '../messages/index.ts'

/** Stands in for the empty state until the server has said that the conversation is empty. */
export const AwaitingHistory = ({ offline }: { offline: boolean }) => (
  <p className="thread-awaiting" role="status">
    {offline && WAITING_FOR_CONNECTION}
  </p>
)
