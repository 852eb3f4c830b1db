import {
  CHANNEL_RETENTION_DAYS_OPTIONS,
  COMMUNITY_FEATURES,
  type CommunityFeature,
  normalizeDisabledFeatures,
} from '../../../../shared/communities/features.ts'
import type { CommunityPatch, CommunityRecord } from '../../../../shared/frames/index.ts'
import { changedFields } from '../../../domains/communities/index.ts'

/** Plain values only, so that each field compares with `===`. */
export interface OverviewDraft {
  name: string
  iconAccent: string | undefined
  showOwnerCrown: boolean
  /** The known features that are off, in their own order, joined with commas. */
  featuresOff: string
  /** 0 keeps messages forever. */
  retentionDays: number
}

export interface OverviewForm {
  community: CommunityRecord
  draft: OverviewDraft
  edit(fields: Partial<OverviewDraft>): void
}

export const draftOf = (community: CommunityRecord): OverviewDraft => ({
  name: community.name,
  iconAccent: community.iconAccent,
  showOwnerCrown: community.showOwnerCrown === true,
  featuresOff: normalizeDisabledFeatures(community.disabledFeatures).join(),
  retentionDays: community.channelRetentionDays ?? 0,
})

/** What this pane can change, under the names of the update. */
export const settable = ({
  name,
  iconAccent,
  showOwnerCrown,
  disabledFeatures,
  channelRetentionDays,
}: CommunityRecord) => ({ name, iconAccent, showOwnerCrown, disabledFeatures, channelRetentionDays })

/** `coming`, which was saved before, without what `draft` has put back to what the server holds. */
export function withPutBack(coming: OverviewDraft, held: OverviewDraft, draft: OverviewDraft): OverviewDraft {
  const [comingOff, heldOff, draftOff] = [coming, held, draft].map(featuresOffIn)
  const off = COMMUNITY_FEATURES.filter((feature) => {
    const isBack = draftOff?.includes(feature) === heldOff?.includes(feature)
    return (isBack ? heldOff : comingOff)?.includes(feature)
  })
  const typed = changedFields(held, draft)
  const back = Object.fromEntries(Object.entries(held).filter(([field]) => !(field in typed)))
  return { ...coming, ...back, featuresOff: off.join() }
}

export const featuresOffIn = ({ featuresOff }: OverviewDraft) => normalizeDisabledFeatures(featuresOff.split(','))

export function withFeature(draft: OverviewDraft, feature: CommunityFeature, on: boolean): Partial<OverviewDraft> {
  const off = featuresOffIn(draft)
  return { featuresOff: COMMUNITY_FEATURES.filter((each) => (each === feature ? !on : off.includes(each))).join() }
}

/** A blank field stands for the present name. */
export const nameIn = (draft: OverviewDraft, community: CommunityRecord) => draft.name.trim() || community.name

export const shortensHistory = ({ retentionDays }: OverviewDraft, { channelRetentionDays }: CommunityRecord) =>
  retentionDays > 0 && retentionDays < (channelRetentionDays || Infinity)

/** A period that was set elsewhere is offered in its place among ours. */
export const retentionOptions = ({ channelRetentionDays = 0 }: CommunityRecord) =>
  [...new Set([0, ...CHANNEL_RETENTION_DAYS_OPTIONS, channelRetentionDays])].sort((a, b) => a - b)

const isFeature = (name: string) => COMMUNITY_FEATURES.some((feature) => feature === name)

/** What the save bar lists, each with the update that saves it. */
export function pendingChanges(draft: OverviewDraft, community: CommunityRecord) {
  const trimmed = { ...draft, name: nameIn(draft, community) }
  const { featuresOff, retentionDays, ...identity } = changedFields(draftOf(community), trimmed)
  const changes: { label: string; patch: CommunityPatch }[] = []
  if (Object.keys(identity).length > 0) changes.push({ label: 'Identity', patch: identity })
  if (featuresOff !== undefined) {
    // What a newer version switched off stays off.
    const unknown = community.disabledFeatures?.filter((name) => !isFeature(name)) ?? []
    changes.push({ label: 'Features', patch: { disabledFeatures: [...unknown, ...featuresOffIn(draft)] } })
  }
  if (retentionDays !== undefined)
    changes.push({ label: 'Message history', patch: { channelRetentionDays: retentionDays } })
  return changes
}
