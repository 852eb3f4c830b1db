import type { Theme } from '../../../../ground/prefs/index.ts'
import { ChoiceCards, Segmented } from '../../../../ground/ui/controls/index.ts'
import { SettingsRow, SettingsSection } from '../../../../ground/ui/rows/index.ts'
import { HINTS } from '../../entries/hints.ts'
import type { PaneProps } from '../../page.ts'
import styles from './Appearance.module.css'

const THEME_OPTIONS = [
  { value: 'dark', label: 'Dark', hint: 'The classic deep-slate look' },
  { value: 'light', label: 'Light', hint: 'White cards on slate-tinted paper' },
  { value: 'system', label: 'Match Windows', hint: 'Follow the OS light/dark setting' },
] as const

const DENSITIES = [
  { value: 'comfortable', label: 'Comfortable' },
  { value: 'compact', label: 'Compact' },
] as const

export function AppearanceSettingsSection({ theme }: Pick<PaneProps, 'theme'>) {
  return (
    <>
      <SettingsSection title="Theme">
        <SettingsRow
          id="appearance.theme"
          label="Colour scheme"
          hint={HINTS['appearance.theme']}
          wide
          control={
            <ChoiceCards<Theme>
              label="Colour scheme"
              options={THEME_OPTIONS}
              value={theme.theme}
              picture={(value) => <SchemeSwatch theme={value} />}
              onPick={theme.setTheme}
            />
          }
        />
      </SettingsSection>
      <SettingsSection title="Spacing">
        <SettingsRow
          id="appearance.density"
          label="Density"
          hint={HINTS['appearance.density']}
          control={<Segmented label="Density" options={DENSITIES} value={theme.density} onPick={theme.setDensity} />}
        />
      </SettingsSection>
    </>
  )
}

/** A small window in the scheme's own colours; both side by side for the system's. */
function SchemeSwatch({ theme }: { theme: Theme }) {
  return (
    <span className={styles.scheme} aria-hidden>
      {(theme === 'system' ? ['dark', 'light'] : [theme]).map((half) => (
        <span key={half} data-theme={half}>
          <i className={styles.rail} />
          <i className={styles.sheet} />
        </span>
      ))}
    </span>
  )
}
