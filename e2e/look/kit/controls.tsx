/*
 * Draws the kit's controls as a sheet of titled specimens: buttons, fields, choices, banners,
 * notes and small marks. Most specimens are fixed markup whose callbacks do nothing, so the sheet
 * looks the same each time it is drawn. Buttons and Choices are functions with hooks, because the
 * copy button reports back and some switches and pickers really move. What they change stays
 * inside their own specimen and is lost when the section is left.
 */
import Bell from 'lucide-react/icons/bell'
import Eye from 'lucide-react/icons/eye'
import Pin from 'lucide-react/icons/pin'
import Search from 'lucide-react/icons/search'
import Trash from 'lucide-react/icons/trash'
import WifiOff from 'lucide-react/icons/wifi-off'
import { useState } from 'react'
import {
  Banner,
  Button,
  Field,
  IconButton,
  Segmented,
  StatusLine,
  Switch,
  styleVariables,
  TimeField,
  Toggle,
  useCopyFeedback,
} from '../../../src/ground/ui/controls/index.ts'
import {
  SettingsChip,
  SettingsNote,
  SettingsRetry,
  SettingsTriState,
  type TriState,
} from '../../../src/ground/ui/rows/index.ts'
import { Flow, noop, Sheet, Specimen } from './layout.tsx'

/**
 * Value and label are the same text, so the state in Choices can start as 'Normal' and match the
 * middle option.
 */
const SPACINGS = ['Tight', 'Normal', 'Roomy'].map((label) => ({ value: label, label }))
/**
 * The const assertion keeps the literal names, so that each tone passed on to SettingsChip is one
 * of these five words and not just a string.
 */
const CHIP_TONES = ['neutral', 'accent', 'ok', 'warn', 'danger'] as const

export const Controls = () => (
  <Sheet>
    <Buttons />
    <Fields />
    <Choices />
    <Banners />
    <Notes />
    <Marks />
  </Sheet>
)

/**
 * Lays out the variants first, then the states that change how a variant looks: disabled, loading,
 * focused and unavailable. One button takes the focus on mounting, so that a still picture can
 * show the focus ring; a second autoFocus on this sheet would compete with it.
 */
function Buttons() {
  // The feedback flag drives the label of the copy button alone: it reads 'Copy handle' until
  // copied is set, and 'Copied' while it stays set.
  const { copied, copy } = useCopyFeedback()
  return (
    <Specimen title="Buttons">
      <Flow>
        <Button variant="primary">Primary</Button>
        <Button variant="ghost">Ghost</Button>
        <Button>Neutral</Button>
        <Button variant="danger">Danger</Button>
      </Flow>
      <Flow>
        <Button variant="ghost-danger">Ghost danger</Button>
        <Button variant="primary" disabled>
          Disabled
        </Button>
        <Button variant="primary" loading>
          Busy
        </Button>
      </Flow>
      <Flow>
        <Button autoFocus>Keyboard focus</Button>
        <Button variant="danger" unavailable>
          Unavailable
        </Button>
      </Flow>
      <Flow>
        <IconButton icon={Bell} label="Mute notifications" />
        <IconButton icon={Pin} label="Pinned messages" aria-pressed />
        <IconButton icon={Trash} label="Delete" small danger />
        <IconButton icon={Search} label="Search" disabled />
        <Button className="small" onClick={() => copy('Mirel#2070')}>
          {copied ? 'Copied' : 'Copy handle'}
        </Button>
        <Button className="link">Link</Button>
      </Flow>
    </Specimen>
  )
}

/**
 * Covers the shapes a field can take: with a hint, an error, an action inside it, a hidden label
 * or an icon. The inputs use default values and stay editable without state here, while the time
 * field is given a fixed value and an empty handler. The bare select and textarea have no visible
 * label, so each carries an aria-label.
 */
const Fields = () => (
  <Specimen title="Fields">
    <Field label="Display name" placeholder="How friends see you" hint="You can change it once a month." />
    <Field label="Server address" defaultValue="ws://" error="Enter a valid ws:// or wss:// URL." />
    <Field
      label="Password"
      type="password"
      defaultValue="low tide"
      action={<IconButton icon={Eye} label="Show password" small />}
    />
    <Field label="Search members" labelHidden placeholder="Search members" icon={Search} />
    <TimeField label="Start time" value="17:00" onTime={() => {}} />
    <select className="select" aria-label="Clear after">
      <option>4 hours</option>
      <option>Today</option>
    </select>
    <textarea className="input" aria-label="About you" defaultValue="Builds boats, bakes bread." />
  </Specimen>
)

/**
 * Mixes live controls with fixed ones: those given noop keep the value written in the markup. The
 * slider is uncontrolled, and its --fill is a separate constant, so 70 and '70%' must be changed
 * together for the drawn bar to agree with the starting position.
 */
function Choices() {
  // One flag moves three controls: the On switch, the Off switch, which shows its opposite, and
  // the 'Share my sound' toggle. It starts true, so On is checked and Off is not; turning Off on
  // calls setOn(!true), which unchecks On and the toggle as well.
  const [on, setOn] = useState(true)
  const [spacing, setSpacing] = useState('Normal')
  // Starts at 'deny' because the two fixed tri-states beneath it show 'allow' and 'inherit', so
  // the three positions appear together in one picture.
  const [right, setRight] = useState<TriState>('deny')
  return (
    <Specimen title="Choices">
      <Flow>
        <Switch ariaLabel="On" checked={on} onChange={setOn} />
        <Switch ariaLabel="Off" checked={!on} onChange={(off) => setOn(!off)} />
        <Switch ariaLabel="Disabled" checked disabled onChange={noop} />
        <label className="check">
          <input type="checkbox" defaultChecked />
          Checked
        </label>
        <label className="check">
          <input type="checkbox" />
          Not
        </label>
        <label className="check">
          <input type="radio" defaultChecked />
          Radio
        </label>
      </Flow>
      <Toggle strong checked={on} onChange={setOn}>
        Share my sound
      </Toggle>
      <Toggle disabled checked={false} onChange={noop}>
        Share my camera
      </Toggle>
      <Flow>
        <Segmented label="Spacing" options={SPACINGS} value={spacing} onPick={setSpacing} />
      </Flow>
      <Flow>
        <SettingsTriState ariaLabel="Send messages" value={right} onChange={setRight} />
        <SettingsTriState ariaLabel="Add reactions" value="allow" onChange={noop} />
        <SettingsTriState ariaLabel="Manage roles" value="inherit" disabled onChange={noop} />
      </Flow>
      <input
        className="slider"
        type="range"
        aria-label="Volume"
        defaultValue={70}
        style={styleVariables({ '--fill': '70%' })}
      />
    </Specimen>
  )
}

/**
 * The first banner passes no tone and so shows the default look; the others name theirs. Actions
 * and the dismiss handler are optional and appear here in different pairings: both, neither, an
 * action alone and a dismissal alone.
 */
const Banners = () => (
  <Specimen title="Banners">
    <Banner actions={<Button className="small">Restart</Button>} onDismiss={noop}>
      An update is ready.
    </Banner>
    <Banner tone="ok">Your email address is verified.</Banner>
    <Banner
      tone="warn"
      icon={WifiOff}
      actions={
        <Button variant="ghost" className="small">
          Retry now
        </Button>
      }
    >
      You’re offline. Messages are sent when you’re back.
    </Banner>
    <Banner tone="error" onDismiss={noop}>
      The update couldn’t be installed.
    </Banner>
  </Specimen>
)

/**
 * Ends with a note that has no tone, to set the plain look beside the four named ones. The action
 * slot takes either an ordinary button or the ready-made retry control.
 */
const Notes = () => (
  <Specimen title="Notes">
    <SettingsNote tone="info">Colours are blended into the current theme.</SettingsNote>
    <SettingsNote tone="ok">Your secret chats were restored on this device.</SettingsNote>
    <SettingsNote tone="warn" action={<Button className="small">Refresh</Button>}>
      This may be out of date.
    </SettingsNote>
    <SettingsNote tone="error" action={<SettingsRetry onRetry={noop} />}>
      Could not read that image.
    </SettingsNote>
    <SettingsNote>Only people who have your handle can send you a request.</SettingsNote>
  </Specimen>
)

/**
 * The second StatusLine is empty on purpose of comparison: it shows how much room a line takes up
 * when it has nothing to say. The progress bar gets its length from the --value variable, here
 * 42%.
 */
const Marks = () => (
  <Specimen title="Marks and status lines">
    <Flow>
      {CHIP_TONES.map((tone) => (
        <SettingsChip key={tone} tone={tone}>
          {tone}
        </SettingsChip>
      ))}
    </Flow>
    <Flow>
      <span className="tag">BOT</span>
      <span className="tag">AI</span>
      <kbd className="key">Ctrl</kbd>
      <kbd className="key">F8</kbd>
    </Flow>
    <div className="progress">
      <i style={styleVariables({ '--value': '42%' })} />
    </div>
    <StatusLine>Checking…</StatusLine>
    <StatusLine />
    <StatusLine tone="ok">Request sent.</StatusLine>
    <StatusLine tone="error">Nobody has that handle.</StatusLine>
  </Specimen>
)
