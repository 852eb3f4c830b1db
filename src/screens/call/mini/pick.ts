export interface Candidate {
  id: string
  isSelf: boolean
  isShare: boolean
  hasVideo: boolean
}

export interface PickOptions {
  pinned: string | null
  active: string | null
  current: string | null
  poppedOut: string | null
  /** In picture-in-picture, which also keeps its tile while the speaker changes. */
  videoOnly: boolean
}

/** The tile that the mini view shows, if any. */
export function pickMiniTile(candidates: readonly Candidate[], options: PickOptions): string | null {
  const { pinned, active, current, poppedOut, videoOnly } = options
  if (candidates.every(({ isSelf }) => isSelf)) return null
  const eligible = candidates.filter(({ id, hasVideo }) => id !== poppedOut && (hasVideo || !videoOnly))
  const remotes = eligible.filter(({ isSelf }) => !isSelf)
  const shares = remotes.filter(({ isShare }) => isShare)
  const among = (list: Candidate[], wanted: string | null) => list.find(({ id }) => id === wanted)
  const kept = videoOnly ? current : null
  const picked =
    among(eligible, pinned) ??
    among(shares, kept) ??
    shares[0] ??
    among(remotes, kept) ??
    among(remotes, active) ??
    among(remotes, current) ??
    remotes[0]
  return picked?.id ?? null
}
