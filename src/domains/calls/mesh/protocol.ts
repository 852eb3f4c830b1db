// What a member's protocol level changes. A member that announced none counts as level 0.

export const MESH_PROTOCOL = 5
const POLITE_IDPAIR_MIN_PROTOCOL = 2
const TWO_VIDEO_MIN_PROTOCOL = 4
const BIND_MIN_PROTOCOL = 5

/** Below this level one video sender carries the camera or, while sharing, the screen. */
export const supportsTwoVideo = (protocol = 0) => protocol >= TWO_VIDEO_MIN_PROTOCOL

export const bindsLaterOffers = (protocol = 0) => protocol >= BIND_MIN_PROTOCOL

/** Exactly one side of a pair must be polite. Comparing ids gives both the same answer in whatever order they came. */
export const politeToward = (
  selfId: string | null,
  { id, protocol = 0 }: { id: string; protocol?: number },
  byArrival: boolean,
) => (selfId !== null && protocol >= POLITE_IDPAIR_MIN_PROTOCOL ? selfId < id : byArrival)
