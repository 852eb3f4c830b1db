/** The call, as the rail column's strip shows it. */
export interface RailCall {
  /** How many are in it, the person included. */
  participants: number
  minimized: boolean
  onReturn(): void
  onLeave(): void
}

interface RailCallSituation extends Omit<RailCall, 'participants'> {
  inCall: boolean
  /** The others. */
  participantCount: number
  openCommunityId: string | null
  voiceCommunityId: string | undefined
}

/** None for a voice channel of the open community either: its sidebar shows the call itself. */
export function railCallFor(situation: RailCallSituation): RailCall | null {
  const { inCall, participantCount, openCommunityId, voiceCommunityId, ...strip } = situation
  if (!inCall || voiceCommunityId === openCommunityId) return null
  return { ...strip, participants: participantCount + 1 }
}
