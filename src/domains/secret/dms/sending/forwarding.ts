import { Subject } from '../subject.ts'

/** Every message carries its author's current choice; the newest of each side counts. */
interface Choice {
  isMine: boolean
  allow: boolean
  /** The server's time of the row. */
  at: number
  uuid: string
  isWarned: boolean
}

/** This device's own new choice is on its way. Older own messages that open meanwhile must not undo it. */
interface ConsentLock {
  uuid: string
  clientNonce: string
  setAside?: Choice
}

/** Who allows forwarding out of a chat. */
export class Forwarding extends Subject {
  readonly #locks = new Map<string, ConsentLock>()
  readonly #mine = new Map<string, Choice>()
  readonly #theirs = new Map<string, Choice>()

  note(peerId: string, choice: Choice): void {
    const lock = choice.isMine ? this.#locks.get(peerId) : undefined
    if (!lock) this.#apply(peerId, choice)
    else if (lock.uuid === choice.uuid) this.#release(peerId, lock, choice)
    else if (choice.at >= (lock.setAside?.at ?? -1)) lock.setAside = choice
  }

  /** Returns what to call if the seal fails. */
  lock(peerId: string, uuid: string, clientNonce: string): () => void {
    const earlier = this.#locks.get(peerId)
    const lock: ConsentLock = { uuid, clientNonce, setAside: earlier?.setAside }
    this.#locks.set(peerId, lock)
    return () => {
      if (!earlier) return this.#release(peerId, lock)
      this.#locks.set(peerId, { ...earlier, setAside: undefined })
      if (lock.setAside) this.note(peerId, lock.setAside)
    }
  }

  /** The choice will not reach the server: the last one that did holds again. */
  takeBack(peerId: string, clientNonce: string): void {
    const lock = this.#locks.get(peerId)
    if (lock?.clientNonce !== clientNonce) return
    this.dms.threads.set(peerId, { myAllowsOut: this.#mine.get(peerId)?.allow ?? false })
    this.#release(peerId, lock)
  }

  #release(peerId: string, { setAside }: ConsentLock, landed?: Choice): void {
    this.#locks.delete(peerId)
    if (landed) this.#apply(peerId, landed)
    if (setAside && setAside.at >= (landed?.at ?? -1)) this.#apply(peerId, setAside)
  }

  /** A message with a warning can take forwarding away, never grant it. */
  #apply(peerId: string, choice: Choice): void {
    const { isMine, isWarned, allow, at } = choice
    const newest = isMine ? this.#mine : this.#theirs
    if ((isWarned && allow) || at < (newest.get(peerId)?.at ?? -1)) return
    newest.set(peerId, choice)
    this.dms.threads.set(peerId, isMine ? { myAllowsOut: allow } : { peerAllowsOut: allow })
  }
}
