import { useEffect, useId } from 'react'
import {
  COMMUNITY_FEATURE_META,
  COMMUNITY_FEATURES,
  describeChannelRetention,
} from '../../../../shared/communities/features.ts'
import { isCompanyCommunity } from '../../../../shared/communities/kinds.ts'
import type { CommunityRecord } from '../../../../shared/frames/index.ts'
import { useConnectionApi } from '../../../ground/gateway/connection-context.ts'
import { SettingsNote, SettingsRow, SettingsSaveBar, SettingsSection } from '../../../ground/ui/rows/index.ts'
import { WorkLocationsSwitchSection } from '../../time/index.ts'
import { DangerZone } from './DangerZone.tsx'
import { featuresOffIn, type OverviewForm, retentionOptions, shortensHistory, withFeature } from './draft.ts'
import { IdentitySection } from './IdentitySection.tsx'
import styles from './overview.module.css'
import { useOverviewForm } from './use-overview-form.ts'

const RETENTION_LABEL = 'Delete channel messages after'
const RETENTION_HINT =
  'Messages older than this — with their reactions, images and files, pinned or not — are permanently deleted, usually within the hour.'

interface OverviewProps {
  community: CommunityRecord
  selfId: string
  onDeleted(): void
}

/** The page draws it only for a member who may manage the community. */
export function CommunityOverviewSection({ community, selfId, onDeleted }: OverviewProps) {
  const isOwner = community.ownerId === selfId
  const form = useOverviewForm(community, isOwner)
  const deletes = shortensHistory(form.draft, community)
  const offersPlaces = useConnectionApi((api) => api.features.workLocations)
  const warningId = useId()
  // In a low window the save bar would cover the warning that belongs to its button.
  useEffect(() => {
    if (deletes) document.getElementById(warningId)?.scrollIntoView({ block: 'center' })
  }, [deletes, warningId])
  return (
    <>
      <IdentitySection form={form} />
      <FeaturesSection form={form} />
      {offersPlaces && isCompanyCommunity(community.kind) && <WorkLocationsSwitchSection community={community} />}
      <SettingsSection
        title="Message history"
        hint="Automatically delete old messages in every channel of this community. Direct messages and groups are never affected."
      >
        <RetentionRow form={form} isOwner={isOwner} />
        {deletes && (
          <SettingsNote id={warningId} tone="warn">
            Saving permanently deletes every message older than {describeChannelRetention(form.draft.retentionDays)} in
            every channel — including channels you can’t see. This can’t be undone.
          </SettingsNote>
        )}
      </SettingsSection>
      <SettingsSaveBar
        changes={form.changes.map(({ label }) => label)}
        saved={form.saved}
        danger={deletes ? { describedBy: warningId } : undefined}
        saveLabel={deletes ? 'Save and delete' : 'Save'}
        onSave={form.save}
        onDiscard={form.discard}
      />
      {isOwner && (
        <div className={styles.dangerZone}>
          <DangerZone community={community} onDeleted={onDeleted} />
        </div>
      )}
    </>
  )
}

function FeaturesSection({ form: { draft, edit } }: { form: OverviewForm }) {
  const off = featuresOffIn(draft)
  return (
    <SettingsSection
      title="Features"
      hint="Switch a feature off for everyone in this community — you included. Roles keep their permissions, so switching it back on restores exactly what each role had."
    >
      {COMMUNITY_FEATURES.map((feature) => (
        <SettingsRow
          key={feature}
          id={`community.feature.${feature}`}
          {...COMMUNITY_FEATURE_META[feature]}
          checked={!off.includes(feature)}
          onChange={(on) => edit(withFeature(draft, feature, on))}
        />
      ))}
    </SettingsSection>
  )
}

function RetentionRow({ form: { community, draft, edit }, isOwner }: { form: OverviewForm; isOwner: boolean }) {
  return (
    <SettingsRow
      id="community.retention"
      label={RETENTION_LABEL}
      hint={isOwner ? RETENTION_HINT : 'Only the owner can change this.'}
      control={
        <select
          className="select"
          aria-label={RETENTION_LABEL}
          disabled={!isOwner}
          value={draft.retentionDays}
          onChange={(event) => edit({ retentionDays: Number(event.target.value) })}
        >
          {retentionOptions(community).map((days) => (
            <option key={days} value={days}>
              {describeChannelRetention(days)}
            </option>
          ))}
        </select>
      }
    />
  )
}
