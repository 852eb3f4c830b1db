import { refusalRef } from '../../../shared/communities/refusals.ts'
import type { ClientFrame, ServerFrameOf } from '../../../shared/frames/index.ts'

/** Knows which reads the page sent by itself after a reconnect. Nobody needs to hear that one of these is refused. */
export class RepeatedReads {
  /** As a refusal names them, and whether the page asked on the strength of what an earlier socket said. */
  private readonly reads = new Map<string, boolean>()
  /** Whether this socket has said which communities there still are. */
  private isListed = false

  noteRead(frame: ClientFrame): void {
    for (const name of [frame.type, `${frame.type}|${refusalRef(frame)}`]) {
      if (!this.isListed || !this.reads.has(name)) this.reads.set(name, !this.isListed)
    }
  }

  communitiesListed(): void {
    this.isListed = true
  }

  socketLost(): void {
    this.isListed = false
    for (const read of this.reads.keys()) this.reads.set(read, true)
  }

  has({ for: type, ref }: ServerFrameOf<'community-error'>): boolean {
    return type !== undefined && this.reads.get(ref === undefined ? type : `${type}|${ref}`) === true
  }
}
