// Who waits for an answer: a create, a join, and the screens that have claimed the refusal of their write.
import type { CommunityKind } from '../../../shared/communities/kinds.ts'
import type { ClientFrame, CommunityRecord, ServerFrameOf } from '../../../shared/frames/index.ts'
import type { CommunitySyncOptions } from './types.ts'

const WRONG_KIND =
  "This server doesn't support company communities yet, so this was created as a regular community. A community’s kind cannot be changed — delete it and try again once the server is updated."

type Claimant = (error: string) => void

/** `isClaimed`: a screen shows it. */
type RefusalWatcher = (refusal: ServerFrameOf<'community-error'>, isClaimed: boolean) => void

const errorClaimKey = (forType: string, ref: string | null | undefined) => `${forType}|${ref ?? ''}`

export function createOutcomes(options: () => CommunitySyncOptions) {
  const claims = new Map<string, { onError: Claimant }>()
  const watchers = new Set<RefusalWatcher>()
  let create: { kind?: CommunityKind; isWritten: boolean } | null = null
  /** Without a peek it isn't known where the code leads. */
  let join: { communityId?: string } | null = null

  function takeErrorClaimant(forType: string, ref: string | undefined): Claimant | undefined {
    const key = errorClaimKey(forType, ref)
    const claim = claims.get(key)
    claims.delete(key)
    return claim?.onError
  }

  return {
    awaitCreate(isWritten: boolean, kind?: CommunityKind) {
      create = { kind, isWritten }
    },
    awaitJoin(communityId?: string) {
      join = { communityId }
    },

    /** The next refusal with this `for` and `ref` goes to `onError`. Returns the function that gives the claim up. */
    claimCommunityError(forType: ClientFrame['type'], ref: string | null | undefined, onError: Claimant): () => void {
      const key = errorClaimKey(forType, ref)
      const claim = { onError }
      claims.set(key, claim)
      return () => {
        if (claims.get(key) === claim) claims.delete(key)
      }
    },

    /** Tells of every refusal, and leaves it to be shown as it is. Returns the function that ends this. */
    watchRefusals(watcher: RefusalWatcher): () => void {
      watchers.add(watcher)
      return () => void watchers.delete(watcher)
    },

    onNewCommunity(community: CommunityRecord) {
      const { selfIdRef, onCommunityCreated, onCommunityError } = options()
      if (create && community.ownerId === selfIdRef.current) {
        const { kind = community.kind } = create
        create = null
        if (kind !== community.kind) onCommunityError?.(WRONG_KIND)
        onCommunityCreated?.(community, true)
      } else if (join && (join.communityId ?? community.id) === community.id) {
        join = null
        onCommunityCreated?.(community, false)
      }
    },

    /** All communities are listed anew. A create that an earlier connection carried is among them, or lost. */
    onListed() {
      create = create && !create.isWritten ? { ...create, isWritten: true } : null
    },

    onRefusal(refusal: ServerFrameOf<'community-error'>) {
      const { error, for: forType, ref } = refusal
      if (!forType || forType === 'community-create') create = null
      if (!forType || forType === 'community-invite-accept') join = null
      const claimant = forType ? takeErrorClaimant(forType, ref) : undefined
      for (const watch of watchers) watch(refusal, claimant !== undefined)
      if (claimant) claimant(error)
      else options().onCommunityError?.(error)
    },

    /** Claims stay: their screens release them. */
    reset() {
      create = null
      join = null
    },
  }
}

export type Outcomes = ReturnType<typeof createOutcomes>
