/*
 * Lists the shortcuts in their groups, each with a hint if something keeps it from working, and
 * ends with a reset of them all. `useKeyCapture` is called once for the whole page and gives the
 * function that builds each row, while `hintFor` works out the hint from the current preferences
 * and failures.
 */
import type { KeybindAction, Keybinds } from '../../../../domains/keybinds/index.ts'
import { Button } from '../../../../ground/ui/controls/index.ts'
import { SettingsRow, SettingsSection } from '../../../../ground/ui/rows/index.ts'
import { HINTS } from '../../entries/hints.ts'
import { KEYBIND_GROUPS } from '../../entries/keybinds.ts'
import type { PaneProps } from '../../page.ts'
import { useKeyCapture } from './use-key-capture.tsx'

/**
 * Shown with the first group alone, so that group has to be the one with the push to talk and push
 * to mute keys.
 */
const SINGLE_KEYS =
  'Push to talk and push to mute are single keys (no combos) — the native hold hook reports raw key codes.'
const PTT_INERT = 'Inert until Input mode is set to Push to talk, under Calls.'
const HOLD_UNAVAILABLE =
  'Not available on this PC — the key listener it needs couldn’t start, so holding this key does nothing.'
const SHORTCUT_REFUSED = 'This shortcut couldn’t be registered, so pressing it does nothing.'

/**
 * The first reason that fits wins, and undefined means there is nothing to say. With another input
 * mode chosen, push to talk gets the hint about the mode even if its listener is unavailable too,
 * since the mode alone already makes the key inert.
 */
function hintFor(action: KeybindAction, keybinds: Keybinds): string | undefined {
  if (action === 'pushToTalk' && keybinds.prefs.inputMode !== 'ptt') return PTT_INERT
  if (action === 'pushToTalk' && keybinds.pttUnavailable) return HOLD_UNAVAILABLE
  if (action === 'pushToMute' && keybinds.pushToMuteUnavailable) return HOLD_UNAVAILABLE
  // Reached by the two hold keys as well, when none of the tests above applied to them.
  return keybinds.refusedActions.includes(action) ? SHORTCUT_REFUSED : undefined
}

export function KeybindsSettingsSection({ keybinds }: Pick<PaneProps, 'keybinds'>) {
  // A plain function, not a component, so calling it inside the nested `map` breaks no rule of
  // hooks as long as it calls none itself.
  const keybindRow = useKeyCapture(keybinds)
  return (
    <>
      {KEYBIND_GROUPS.map(({ title, actions }, index) => (
        <SettingsSection key={title} title={title} hint={index === 0 && SINGLE_KEYS}>
          {actions.map(({ key, label }) => keybindRow(key, label, hintFor(key, keybinds)))}
        </SettingsSection>
      ))}
      <SettingsSection title="Reset">
        <SettingsRow
          id="keybind.reset"
          label="Reset keybinds"
          hint={HINTS['keybind.reset']}
          control={
            <Button variant="ghost" onClick={keybinds.resetDefaults}>
              Reset to defaults
            </Button>
          }
        />
      </SettingsSection>
    </>
  )
}
