/*
 * Renders the part of the overview pane that sets a community's icon, name, icon colour and
 * owner's crown. Name, colour and crown are edits to the draft in `form` and wait there for a
 * save. The picture goes through the files domain instead, so saving or discarding the form does
 * not affect it. The avatar takes its name and colour from the draft and so previews edits that
 * are not saved yet.
 */
import { MAX_COMMUNITY_NAME_LEN } from '../../../../shared/limits.ts'
import { communityInitials } from '../../../../shared/names.ts'
import { useFilesApi } from '../../../domains/media/index.ts'
import { useConnectionApi } from '../../../ground/gateway/connection-context.ts'
import { pick } from '../../../ground/state/source.ts'
import { Field } from '../../../ground/ui/controls/index.ts'
import { AccentSwatches, Avatar, resolveAvatarGrad } from '../../../ground/ui/identity/index.ts'
import { SettingsRow, SettingsSection } from '../../../ground/ui/rows/index.ts'
import { PictureField } from '../../../widgets/people/index.ts'
import { nameIn, type OverviewForm } from './draft.ts'
import styles from './overview.module.css'

export function IdentitySection({ form }: { form: OverviewForm }) {
  // `edit` merges a partial draft into the present one, so each control passes only its own field.
  // The name is kept exactly as typed, spaces included; `nameIn` trims it later. Trimming here
  // would swallow the space between two words while the person is still typing.
  const { community, draft, edit } = form
  return (
    <SettingsSection
      title="Identity"
      hint="How this community shows up in everyone’s rail and at the top of every channel."
    >
      <IconRow form={form} />
      <SettingsRow
        id="community.name"
        label="Community name"
        hint="What everyone sees in their community rail."
        control={
          <Field
            className={styles.name}
            label="Community name"
            labelHidden
            placeholder={community.name}
            maxLength={MAX_COMMUNITY_NAME_LEN}
            value={draft.name}
            onChange={(event) => edit({ name: event.target.value })}
          />
        }
      />
      <SettingsRow
        id="community.iconAccent"
        label="Icon colour"
        hint="Used for the icon circle when there’s no picture."
        control={<Swatches form={form} />}
      />
      <SettingsRow
        id="community.ownerCrown"
        label="Show the owner’s crown"
        hint="Applies to everyone in this community. Turn it off so the owner just shows their role."
        checked={draft.showOwnerCrown}
        onChange={(showOwnerCrown) => edit({ showOwnerCrown })}
      />
    </SettingsSection>
  )
}

/**
 * Mixes two sources: the name and the colour come from the draft, the picture from the community
 * record, since pictures are not part of the draft.
 */
function IconRow({ form: { community, draft } }: { form: OverviewForm }) {
  const iconsEnabled = useConnectionApi(({ features }) => features.avatars)
  const { uploadCommunityIcon, clearCommunityIcon } = useFilesApi(pick('uploadCommunityIcon', 'clearCommunityIcon'))
  // A cleared field falls back to the present name, so typing only spaces in Yard still shows the
  // initials of Yard.
  const name = nameIn(draft, community)
  // Both returns below share this, so the row has the same id with or without uploads. The search
  // entry `icon` of the overview tab points to that id.
  const row = { id: 'community.icon', label: 'Community icon' }
  const icon = (
    <Avatar
      name={name}
      initials={communityInitials(name)}
      size={iconsEnabled ? 72 : 48}
      avatarUrl={community.iconUrl}
      accent={resolveAvatarGrad(draft.iconAccent, community.id)}
    />
  )
  // When the server does not report the `avatars` feature, the row shows the avatar alone, with no
  // way to crop, upload or remove a picture.
  if (!iconsEnabled) {
    return <SettingsRow {...row} hint="Shown in your community rail and beside this community’s name." control={icon} />
  }
  return (
    <SettingsRow
      {...row}
      hint="A picture shown as this community’s icon. You choose the square; it’s scaled down before upload, and falls back to the colour below when removed."
      wide
      control={
        <PictureField
          title="Crop the community icon"
          confirmLabel="Save icon"
          hasPicture={Boolean(community.iconUrl)}
          upload={(image) => uploadCommunityIcon(community.id, image)}
          onRemove={() => clearCommunityIcon(community.id)}
        >
          {icon}
        </PictureField>
      }
    />
  )
}

/**
 * `draft.iconAccent` is undefined while no colour has been set, so there may be no chosen swatch
 * to pass on.
 */
function Swatches({ form: { draft, edit } }: { form: OverviewForm }) {
  return (
    <AccentSwatches
      label="Icon colour"
      className={styles.colours}
      chosenId={draft.iconAccent}
      onChoose={(iconAccent) => edit({ iconAccent })}
    />
  )
}
