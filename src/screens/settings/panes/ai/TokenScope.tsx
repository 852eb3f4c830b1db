// Whom a token may message, and where it may post.
import { aiPlaceKey, MAX_AI_SCOPE_TARGETS } from '../../../../../shared/ai.ts'
import { isolate } from '../../../../../shared/bidi.ts'
import type { AiTokenSettings } from '../../../../../shared/frames/index.ts'
import {
  AI_PEOPLE_EMPTY,
  AI_PLACE_NOT_ALLOWED,
  AI_PLACES_EMPTY,
  AI_PLACES_HINT,
  AI_PLACES_LABEL,
  AI_WHO_CHOICES,
  AI_WHO_LABEL,
  AI_WHO_PICKED_HINT,
} from '../../../../domains/ai/index.ts'
import { classNames } from '../../../../ground/ui/controls/index.ts'
import type { AiSettingsModel } from '../../ai-models.ts'
import styles from './ai.module.css'
import { Choice } from './parts.tsx'

export interface TokenEditor {
  /** As the server lists them: a control moves when the server has answered. */
  shown: AiTokenSettings
  /** With the changes that are still on their way. Every change builds on these. */
  base(): AiTokenSettings
  change(fields: Partial<AiTokenSettings>): void
}

const choiceOf = ({ recipients }: AiTokenSettings) => (recipients ? 'picked' : 'all')

export function Recipients({ shown, base, change, people }: TokenEditor & Pick<AiSettingsModel, 'people'>) {
  const { recipients } = shown
  // Picking "picked" again would empty the list.
  const pick = (choice: string) => choice !== choiceOf(base()) && change({ recipients: choice === 'all' ? null : [] })
  const toggle = (userId: string, on: boolean) => {
    const others = (base().recipients ?? []).filter((each) => each !== userId)
    change({ recipients: on ? [...others, userId] : others })
  }
  return (
    <div className={classNames(styles.stack, styles.scope)}>
      <Choice
        label={AI_WHO_LABEL}
        hint={recipients && AI_WHO_PICKED_HINT}
        options={AI_WHO_CHOICES}
        value={choiceOf(shown)}
        onPick={pick}
      />
      {recipients && (
        <PickList
          label="People it may message"
          empty={AI_PEOPLE_EMPTY}
          items={people.map(({ userId, name }) => ({ key: userId, name: isolate(name) }))}
          isOn={(userId) => recipients.includes(userId)}
          onToggle={toggle}
          baseCount={base().recipients?.length ?? 0}
        />
      )}
    </div>
  )
}

export function Places({ shown, base, change, places }: TokenEditor & Pick<AiSettingsModel, 'places'>) {
  const ticked = new Set(shown.places.map(aiPlaceKey))
  const items = places.map(({ ref, name, allowsAi }) => ({
    ref,
    key: aiPlaceKey(ref),
    name: allowsAi ? isolate(name) : `${isolate(name)} (${AI_PLACE_NOT_ALLOWED})`,
  }))
  const toggle = (key: string, on: boolean) => {
    const others = base().places.filter((place) => aiPlaceKey(place) !== key)
    const added = on && items.find((item) => item.key === key)
    change({ places: added ? [...others, added.ref] : others })
  }
  return (
    <div className={classNames(styles.stack, styles.scope)}>
      <p className={styles.hint}>
        {AI_PLACES_LABEL}. {AI_PLACES_HINT}
      </p>
      <PickList
        label={AI_PLACES_LABEL}
        empty={AI_PLACES_EMPTY}
        items={items}
        isOn={(key) => ticked.has(key)}
        onToggle={toggle}
        baseCount={base().places.length}
      />
    </div>
  )
}

interface PickListProps {
  label: string
  empty: string
  items: readonly { key: string; name: string }[]
  isOn(key: string): boolean
  onToggle(key: string, on: boolean): void
  baseCount: number
}

function PickList({ label, empty, items, isOn, onToggle, baseCount }: PickListProps) {
  if (items.length === 0) return <p className={styles.hint}>{empty}</p>
  const full = Math.max(items.filter(({ key }) => isOn(key)).length, baseCount) >= MAX_AI_SCOPE_TARGETS
  return (
    <fieldset className={styles.picks} aria-label={label}>
      {items.map(({ key, name }) => (
        <label key={key} className="check">
          <input
            type="checkbox"
            checked={isOn(key)}
            disabled={full && !isOn(key)}
            onChange={(event) => onToggle(key, event.target.checked)}
          />
          {name}
        </label>
      ))}
    </fieldset>
  )
}
