/*
 * Offers the community kinds as radio cards and reports the one picked. The chosen kind belongs to
 * the parent, and the order of the cards is that of COMMUNITY_KINDS. Texts and icons come from two
 * tables keyed by kind.
 */
import type { LucideIcon } from 'lucide-react'
import Building from 'lucide-react/icons/building'
import Users from 'lucide-react/icons/users'
import { useId } from 'react'
import { COMMUNITY_KINDS, type CommunityKind } from '../../../../../shared/communities/kinds.ts'
import { classNames, StatusLine } from '../../../../ground/ui/controls/index.ts'
import styles from './CreateCommunityModal.module.css'

/**
 * The Record type makes the compiler demand an entry for each kind, so a new kind fails to build
 * until it has its texts. The word is put after "Create" on the dialog's button, hence the lower
 * case.
 */
export const COMMUNITY_KIND_META: Record<CommunityKind, { label: string; description: string; word: string }> = {
  social: {
    label: 'Community',
    description: 'Like a Halvesk server: several chat and voice channels, roles and invite links.',
    word: 'community',
  },
  company: {
    label: 'Company',
    description: 'Everything a community has, plus job titles, departments and an org chart.',
    word: 'company',
  },
}

const KIND_ICON: Record<CommunityKind, LucideIcon> = { social: Users, company: Building }

export function KindPicker({ chosen, onChoose }: { chosen: CommunityKind; onChoose(kind: CommunityKind): void }) {
  // The radios share this name, which makes them one group for the arrow keys, and it differs
  // between two mounted pickers.
  const group = useId()
  return (
    <fieldset className={styles.kinds}>
      <legend>What kind of space is this?</legend>
      {COMMUNITY_KINDS.map((kind) => {
        const { label, description } = COMMUNITY_KIND_META[kind]
        const Icon = KIND_ICON[kind]
        return (
          <label key={kind} className={classNames('check', styles.kind, kind === chosen && styles.chosen)}>
            <Icon className="icon l" aria-hidden />
            <span className={styles.words}>
              <b>{label}</b> <span>{description}</span>
            </span>
            <input type="radio" name={group} checked={kind === chosen} onChange={() => onChoose(kind)} />
          </label>
        )
      })}
      <StatusLine>
        {chosen === 'company' && "A community's kind is set when it's created and can't be changed later."}
      </StatusLine>
    </fieldset>
  )
}
