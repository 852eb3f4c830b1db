/*
 * Draws the building blocks of a settings page: rows and lists, the save bar in its different
 * situations, and a list of roles beside the rights of the chosen one. The three exports are
 * separate gallery sections and share no state. Handlers that would save, discard or change a
 * right do nothing; what does respond is the switch in SettingRows and the choice of role in
 * MasterDetail.
 */
import Monitor from 'lucide-react/icons/monitor'
import Smartphone from 'lucide-react/icons/smartphone'
import { useState } from 'react'
import { Button, Field, Segmented } from '../../../src/ground/ui/controls/index.ts'
import {
  SettingsActions,
  SettingsChip,
  SettingsList,
  SettingsListItem,
  SettingsMasterDetail,
  SettingsNestedRow,
  SettingsNote,
  SettingsRow,
  SettingsSaveBar,
  SettingsSection,
  SettingsTriState,
} from '../../../src/ground/ui/rows/index.ts'
import { noop, Sheet, Specimen } from './layout.tsx'

/**
 * As value equals label, the row below can name its chosen option as 'Cosy'.
 */
const DENSITIES = ['Cosy', 'Compact'].map((label) => ({ value: label, label }))
const ROLES = ['Everyone', 'Harbour master', 'Crew', 'Guests']
/**
 * Long enough to give the detail side a tall page above its save bar. Each right is a React key as
 * well as a label, so none may appear twice.
 */
const RIGHTS = [
  'View channel',
  'Send messages',
  'Add reactions',
  'Attach files',
  'Pin messages',
  'Manage messages',
  'Invite people',
  'Manage channel',
  'Manage roles',
]

/**
 * Goes through what a row can carry: a switch, a control of another kind, a wide layout with
 * actions, something below it, disabled, and hidden. The '2 of 3 on' in the heading is fixed text
 * that fits the starting state, in which the first two switches are on and the third is off.
 */
export function SettingRows() {
  const [on, setOn] = useState(true)
  // Spread into the master switch and the 'While in a call' row, so flipping either one moves
  // both.
  const toggle = { checked: on, onChange: setOn }
  return (
    <Sheet>
      <Specimen title="Rows">
        <SettingsSection title="Basics" meta="2 of 3 on" hint="What gets your attention, and how loudly.">
          <SettingsRow
            id="notify.enabled"
            label="Enable notifications & sounds"
            hint="The master switch. Off, Palvorin stays completely silent and shows nothing."
            {...toggle}
          />
          <SettingsNestedRow label="While in a call" {...toggle} />
          <SettingsNestedRow
            label="For muted conversations"
            hint="Mentions and replies only."
            checked={false}
            onChange={noop}
          />
          <SettingsRow
            label="Density"
            hint="Tightens the spacing of lists, and nothing else."
            control={<Segmented label="Density" options={DENSITIES} value="Cosy" onPick={noop} />}
          />
          <SettingsRow
            label="Open at sign-in"
            hint="Not available in this build."
            disabled
            checked={false}
            onChange={noop}
          />
          <SettingsRow
            label="About you"
            wide
            actions={
              <Button variant="ghost" className="small">
                Clear
              </Button>
            }
            control={<Field label="About you" labelHidden defaultValue="On the slip until three" />}
          />
          <SettingsRow
            label="Cache"
            control={<Button variant="ghost">Empty now</Button>}
            below={<SettingsNote>412 MB of pictures and files.</SettingsNote>}
          />
          <SettingsRow label="Filtered out" hidden />
        </SettingsSection>
      </Specimen>
      <Specimen title="Lists">
        <SettingsList label="Signed-in devices">
          <SettingsListItem
            current
            lead={<Monitor className="icon" />}
            title={
              <>
                Desktop <SettingsChip tone="accent">This device</SettingsChip>
              </>
            }
            meta="Online now"
          />
          <SettingsListItem
            lead={<Smartphone className="icon" />}
            title="Phone"
            meta="Last used yesterday"
            actions={
              <Button variant="ghost-danger" className="small">
                Sign out
              </Button>
            }
          >
            <SettingsNote>Its secret chats stay on it until it is online again.</SettingsNote>
          </SettingsListItem>
        </SettingsList>
        <SettingsActions>
          <Button variant="ghost-danger">Sign out everywhere else</Button>
        </SettingsActions>
      </Specimen>
    </Sheet>
  )
}

/**
 * Shows the same bar in five situations, each adding its own props to a common form: plain
 * editing, blocked by a reason, carrying a warning, held by a question, and saved.
 */
export function SaveBars() {
  // Spread first in each bar, so that props written after it win. The saved bar depends on this:
  // its empty changes list replaces the two names given here, and with the order turned round it
  // would still report 'Name' and 'Colour'.
  const form = { changes: ['Name', 'Colour'], onSave: noop, onDiscard: noop }
  // Used for both the content and the spoken text of the message, so what is seen and what is
  // announced can't drift apart; the question below is shared in the same way.
  const warning = 'Everyone in this role will lose access.'
  const question = 'Leave without saving?'
  return (
    <Sheet>
      <Specimen title="Editing">
        <SettingsSaveBar {...form} />
      </Specimen>
      <Specimen title="Blocked">
        <SettingsSaveBar {...form} blocked="Name the role first" />
      </Specimen>
      <Specimen title="Warning">
        <SettingsSaveBar
          {...form}
          message={{ tone: 'warn', content: warning, spoken: warning }}
          danger={{}}
          discardLabel="Cancel"
        />
      </Specimen>
      <Specimen title="Held">
        <SettingsSaveBar
          {...form}
          interrupt={{ content: question, spoken: question, proceedLabel: 'Discard', onKeep: noop, onProceed: noop }}
        />
      </Specimen>
      <Specimen title="Saved">
        <SettingsSaveBar {...form} changes={[]} saved />
      </Specimen>
    </Sheet>
  )
}

/**
 * The role picked on the master side becomes the label of the bar's button and the title of the
 * detail side. The rights themselves are the same for each role and stay at 'inherit', and the
 * save bar is shown whether or not anything was touched.
 */
export function MasterDetail() {
  const [role, setRole] = useState('Crew')
  // Decides which side is in view, and starts with the detail. Pressing the bar's button, labelled
  // 'Crew', turns this true and gives 'master'; pressing it again goes back without a change of
  // role.
  const [listing, setListing] = useState(false)
  // Picking also closes the list: choosing 'Guests' sets the role and returns the view to
  // 'detail'. Without the second step a picked role would leave the view on the list.
  const pick = (picked: string) => {
    setRole(picked)
    setListing(false)
  }
  return (
    <div className="page-body">
      <h2 className="sr">Roles</h2>
      <SettingsMasterDetail
        view={listing ? 'master' : 'detail'}
        bar={<Button onClick={() => setListing(!listing)}>{role}</Button>}
        master={ROLES.map((name) => (
          <button
            key={name}
            type="button"
            className="row"
            aria-current={name === role || undefined}
            onClick={() => pick(name)}
          >
            {name}
          </button>
        ))}
        detail={
          <>
            <SettingsSection title={role}>
              {RIGHTS.map((right) => (
                <SettingsRow
                  key={right}
                  label={right}
                  hint="Inherited from the community."
                  control={<SettingsTriState ariaLabel={right} value="inherit" onChange={noop} />}
                />
              ))}
            </SettingsSection>
            <SettingsSaveBar changes={['Permissions']} onSave={noop} onDiscard={noop} />
          </>
        }
      />
    </div>
  )
}
