import RotateCcw from 'lucide-react/icons/rotate-ccw'
import { Button, ChoiceCards, Segmented } from '../../../../ground/ui/controls/index.ts'
import { SettingsRow, SettingsSection } from '../../../../ground/ui/rows/index.ts'
import { HINTS } from '../../entries/hints.ts'
import type { PaneProps } from '../../page.ts'
import { LAYOUTS, layoutColoursNames, layoutHasSurfaces } from './layouts.ts'
import { TintRow } from './TintRow.tsx'

const ALIGNS = [
  { value: 'left', label: 'Left' },
  { value: 'center', label: 'Centred' },
  { value: 'full', label: 'Full width' },
] as const

const MESSAGE_DENSITIES = [
  { value: 'tight', label: 'Tight' },
  { value: 'normal', label: 'Normal' },
  { value: 'roomy', label: 'Roomy' },
] as const

const NAMES_FORCED_HINT =
  'Always on in Compact — that layout hides avatars, so the colour is the only thing left telling two people apart. Switch layout to turn it off.'
const COLOURS_HINT =
  'Each colour is blended into the current theme rather than used as-is, so one pick works in both dark and light.'
const NO_SURFACES_HINT =
  'Each colour is blended into the current theme, so one pick works in both dark and light. Message colours need a layout that draws a bubble or a card — switch to Sides or Cards to set those.'

type Props = Pick<PaneProps, 'chat'>

export function ChatAppearanceSettingsSection({ chat }: Props) {
  const { prefs, set } = chat
  const namesForced = layoutColoursNames(prefs.layout)
  return (
    <>
      <SettingsSection title="Layout">
        <SettingsRow
          id="chat.layout"
          label="Message layout"
          hint={HINTS['chat.layout']}
          wide
          control={
            <ChoiceCards
              label="Message layout"
              options={LAYOUTS}
              value={prefs.layout}
              onPick={(layout) => set({ layout })}
            />
          }
        />
      </SettingsSection>
      <SettingsSection title="Names">
        <SettingsRow
          id="chat.colouredNames"
          label="Colour sender names"
          hint={namesForced ? NAMES_FORCED_HINT : HINTS['chat.colouredNames']}
          checked={namesForced || prefs.coloredNames}
          disabled={namesForced}
          onChange={(coloredNames) => set({ coloredNames })}
        />
      </SettingsSection>
      <Position chat={chat} />
      <Colours chat={chat} />
    </>
  )
}

function Position({ chat: { prefs, set } }: Props) {
  return (
    <SettingsSection title="Position">
      <SettingsRow
        id="chat.align"
        label="Conversation alignment"
        hint={HINTS['chat.align']}
        control={
          <Segmented
            label="Conversation alignment"
            options={ALIGNS}
            value={prefs.align}
            onPick={(align) => set({ align })}
          />
        }
      />
      <SettingsRow
        id="chat.density"
        label="Message density"
        hint={HINTS['chat.density']}
        control={
          <Segmented
            label="Message density"
            options={MESSAGE_DENSITIES}
            value={prefs.density}
            onPick={(density) => set({ density })}
          />
        }
      />
    </SettingsSection>
  )
}

function Colours({ chat: { prefs, set, reset, isCustomized } }: Props) {
  const hasSurfaces = layoutHasSurfaces(prefs.layout)
  const tintRow = (field: 'ownTint' | 'peerTint' | 'mentionTint', label: string) => (
    <TintRow
      id={`chat.${field}`}
      label={label}
      hint={HINTS[`chat.${field}`]}
      value={prefs[field]}
      onPick={(tint) => set({ [field]: tint })}
    />
  )
  return (
    <SettingsSection title="Colours" hint={hasSurfaces ? COLOURS_HINT : NO_SURFACES_HINT}>
      {hasSurfaces && tintRow('ownTint', 'Your messages')}
      {hasSurfaces && tintRow('peerTint', 'Everyone else')}
      {tintRow('mentionTint', 'Mentions')}
      <SettingsRow
        id="chat.reset"
        label="Reset chat appearance"
        hint={HINTS['chat.reset']}
        control={
          <Button type="button" variant="ghost" unavailable={!isCustomized} onClick={() => reset()}>
            <RotateCcw className="icon s" aria-hidden />
            Reset
          </Button>
        }
      />
    </SettingsSection>
  )
}
