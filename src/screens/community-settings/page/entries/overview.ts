/*
 * Lists the search entries of the overview tab. Most rows are written out, but the feature rows
 * and the retention keywords are derived from the shared lists, so the search follows when those
 * lists change.
 */
import {
  CHANNEL_RETENTION_DAYS_OPTIONS,
  COMMUNITY_FEATURE_META,
  COMMUNITY_FEATURES,
  type CommunityFeature,
  describeChannelRetention,
} from '../../../../../shared/communities/features.ts'
import { entryOn } from './entry.ts'

/**
 * The `Record` type makes this table complete: a feature added to the shared type does not compile
 * until it has keywords here.
 */
const FEATURE_KEYWORDS: Record<CommunityFeature, readonly string[]> = {
  attachments: ['attachments', 'images', 'files', 'media', 'upload'],
  reactions: ['react', 'emoji'],
  voice: ['call', 'calls', 'audio'],
  invites: ['invite links', 'join', 'pause'],
  remoteControl: ['screen share', 'take control', 'mouse', 'keyboard'],
}

/**
 * Lets a member search for a period by its displayed wording. 0, which keeps messages forever, is
 * put before the shared periods.
 */
const RETENTION_CHOICES = [0, ...CHANNEL_RETENTION_DAYS_OPTIONS].map((days) =>
  describeChannelRetention(days).toLowerCase(),
)

const overview = entryOn('overview')

/**
 * `reactions` gives the id `community.feature.reactions` and the keywords reactions, react and
 * emoji, followed by the words for switching off that all features share.
 */
const featureEntry = (feature: CommunityFeature) =>
  overview(
    `feature.${feature}`,
    COMMUNITY_FEATURE_META[feature].label,
    [feature, ...FEATURE_KEYWORDS[feature], 'disable', 'turn off', 'switch off', 'feature'],
    { section: 'Features' },
  )

/**
 * The retention entry has no gate, so a manager finds it although only the owner can change the
 * period. The delete entry is gated, so the same manager gets no hit for "danger".
 */
export const OVERVIEW_ENTRIES = [
  overview('icon', 'Community icon', ['icon', 'picture', 'image', 'logo', 'avatar', 'upload', 'photo']),
  overview('name', 'Community name', ['name', 'rename', 'title', 'server name']),
  overview('iconAccent', 'Icon colour', ['colour', 'color', 'accent', 'swatch', 'gradient', 'violet']),
  overview('ownerCrown', 'Show the owner’s crown', ['crown', 'owner', 'gold', 'badge', 'hide crown']),
  ...COMMUNITY_FEATURES.map(featureEntry),
  overview(
    'workLocations',
    'Where people work',
    [
      'where people work',
      'work from home',
      'wfh',
      'remote',
      'home',
      'office',
      'away',
      'location',
      'switch off',
      'turn off',
    ],
    { section: 'Where people work', gate: 'manageWorkLocations', companyOnly: true },
  ),
  overview(
    'retention',
    'Delete channel messages after',
    [
      'retention',
      'message history',
      'auto delete',
      'delete old messages',
      'expire',
      'prune',
      'pinned',
      ...RETENTION_CHOICES,
      'days',
      'year',
    ],
    { section: 'Message history' },
  ),
  overview('delete', 'Delete this community', ['delete', 'remove', 'destroy', 'danger zone', 'close', 'shut down'], {
    section: 'Danger zone',
    gate: 'owner',
  }),
]
