/*
 * Lays out the general settings: window behaviour, the scheduling time zone, release notes, and
 * the server address folded away under "Advanced". Values and setters come in through the props
 * and go straight to the rows, so no setting is stored here. The scheduling part is the one with
 * logic of its own, because it has a long list of zones to build.
 */
import ChevronRight from 'lucide-react/icons/chevron-right'
import { useDeferredValue, useMemo } from 'react'
import { deviceTimeZone, listTimeZones } from '../../../../../shared/time/zones.ts'
import { Button } from '../../../../ground/ui/controls/index.ts'
import { SettingsRow, SettingsSection } from '../../../../ground/ui/rows/index.ts'
import { HINTS } from '../../entries/hints.ts'
import type { PaneProps } from '../../page.ts'
import styles from './general.module.css'
import { ServerAddressRow } from './ServerAddressRow.tsx'

/**
 * Takes the place of the usual hint where the login item can't be controlled, so the disabled
 * switch explains itself.
 */
const NOT_INSTALLED =
  'Unavailable — this copy is running from a folder instead of being installed. Install Palvorin to use it.'

/**
 * The scheduling section is left out altogether, not just disabled, while scheduling isn't
 * available. That also spares the work of listing the zones.
 */
export function GeneralSettingsSection(props: Pick<PaneProps, 'behavior' | 'scheduling' | 'server' | 'whatsNew'>) {
  const { behavior, scheduling, server, whatsNew } = props
  return (
    <>
      <WindowSection behavior={behavior} />
      {scheduling.available && <SchedulingSection scheduling={scheduling} />}
      <SettingsSection title="What’s new">
        <SettingsRow
          id="general.whatsNewAuto"
          label="Show what’s new after an update"
          hint={HINTS['general.whatsNewAuto']}
          checked={whatsNew.autoShow}
          onChange={whatsNew.setAutoShow}
        />
        <SettingsRow
          id="general.whatsNewView"
          label="Release notes"
          hint={HINTS['general.whatsNewView']}
          control={
            <Button variant="ghost" onClick={() => whatsNew.onView()}>
              View what’s new
            </Button>
          }
        />
      </SettingsSection>
      <details className={styles.advanced}>
        <summary>
          <ChevronRight className="icon s" aria-hidden />
          Advanced
        </summary>
        <SettingsSection>
          <ServerAddressRow server={server} />
        </SettingsSection>
      </details>
    </>
  )
}

/**
 * Only the login switch can be disabled: it depends on `canControlLoginItem`, which picks its hint
 * as well. The other two can be changed at any time.
 */
function WindowSection({ behavior }: Pick<PaneProps, 'behavior'>) {
  return (
    <SettingsSection title="Window">
      <SettingsRow
        id="general.closeToTray"
        label="Keep running in the tray when I close the window"
        hint={HINTS['general.closeToTray']}
        checked={behavior.closeToTray}
        onChange={behavior.setCloseToTray}
      />
      <SettingsRow
        id="general.startOnLogin"
        label="Start Palvorin when I sign in to Windows"
        hint={behavior.canControlLoginItem ? 'Launches minimized to the tray.' : NOT_INSTALLED}
        disabled={!behavior.canControlLoginItem}
        checked={behavior.openAtLogin}
        onChange={behavior.setOpenAtLogin}
      />
      <SettingsRow
        id="general.backgroundResponsive"
        label="Stay responsive while minimized"
        hint={HINTS['general.backgroundResponsive']}
        checked={behavior.backgroundResponsive}
        onChange={behavior.setBackgroundResponsive}
      />
    </SettingsSection>
  )
}

/**
 * A null `zone` means that the account follows the device. The select writes that as an empty
 * value, since an option can't hold null, and its change handler turns the empty value back into
 * null.
 */
function SchedulingSection({ scheduling: { zone, setZone } }: Pick<PaneProps, 'scheduling'>) {
  // Needed even when another zone is chosen, because the "Follow this device" option names it.
  const deviceZone = deviceTimeZone()
  // The page opens on this pane, and its first paint doesn't wait for some four hundred options.
  const listsAll = useDeferredValue(true, false)
  // `listsAll` is false in the first render and true in a second one that React does in the
  // background. The memo keeps the long list from being built again on renders where neither zone
  // nor `listsAll` has changed.
  const options = useMemo(() => {
    // The zone in force, either chosen or taken from the device. With `zone` null and a device in
    // Europe/Paris, this is Europe/Paris, although the select itself stands on the "Follow"
    // option.
    const shown = zone ?? deviceZone
    // Until the full list is there, the zone in force is the single entry. It can't be left out: a
    // select whose value matches no option would not show the chosen zone. The options have no
    // `value`, so their text, the zone's name, is what the change handler receives.
    return (listsAll ? listTimeZones(shown) : [shown]).map((name) => <option key={name}>{name}</option>)
  }, [listsAll, zone, deviceZone])
  return (
    <SettingsSection title="Scheduling">
      <SettingsRow
        id="general.schedulingZone"
        label="Time zone I schedule in"
        hint={
          <>
            When you create an event, this is the zone its times mean — and a repeating event pins its schedule to that
            zone forever, so a standup you set up from a laptop in another country still lands where everyone expects.
            Applies to your account on every device. Times you <em>read</em> are always shown in the zone you’re sitting
            in.
          </>
        }
        wide
        control={
          <select
            className="select"
            aria-label="Time zone I schedule in"
            value={zone ?? ''}
            onChange={(event) => setZone(event.target.value || null)}
          >
            <option value="">Follow this device ({deviceZone})</option>
            {options}
          </select>
        }
      />
    </SettingsSection>
  )
}
