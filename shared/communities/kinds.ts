/**
 * Narrows an unchecked value to a known community kind; whatever isn't an exact match counts as
 * 'social', so it never passes for a company.
 */
export const COMMUNITY_KINDS = ['social', 'company'] as const

/** Chosen at creation; it never changes. */
export type CommunityKind = (typeof COMMUNITY_KINDS)[number]

export const DEFAULT_COMMUNITY_KIND: CommunityKind = 'social'

export const parseCommunityKind = (kind: unknown): CommunityKind =>
  COMMUNITY_KINDS.find((known) => known === kind) ?? DEFAULT_COMMUNITY_KIND

export const isCompanyCommunity = (kind: unknown): boolean => parseCommunityKind(kind) === 'company'
