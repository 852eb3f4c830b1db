// Each section opens its layers as it is drawn, so that a photograph shows them; its buttons open them again.
import Ban from 'lucide-react/icons/ban'
import BellOff from 'lucide-react/icons/bell-off'
import Copy from 'lucide-react/icons/copy'
import LogOut from 'lucide-react/icons/log-out'
import Phone from 'lucide-react/icons/phone'
import Smile from 'lucide-react/icons/smile'
import User from 'lucide-react/icons/user'
import Video from 'lucide-react/icons/video'
import { type ComponentProps, useEffect, useRef, useState } from 'react'
import { Button, Field, Toggle } from '../../../src/ground/ui/controls/index.ts'
import {
  type ConfirmOptions,
  ConfirmProvider,
  ToastProvider,
  useConfirm,
  useToast,
} from '../../../src/ground/ui/feedback/index.ts'
import { PresenceDot } from '../../../src/ground/ui/identity/index.ts'
import {
  ContextMenu,
  Menu,
  MenuChip,
  MenuChips,
  MenuItem,
  MenuSeparator,
  MenuTitle,
  Modal,
  type PointAnchor,
  Popover,
  pointAnchor,
  useContextMenu,
  usePopover,
} from '../../../src/ground/ui/overlay/index.ts'
import { Flow, noop, Sheet } from './layout.tsx'

/**
 * A button that presses itself once after mounting, which is how the sections open their layers
 * without a hand on the mouse. It goes through a real click on the element, so the handlers run
 * just as they do when someone presses it later.
 */
function PressedAtOnce(props: ComponentProps<typeof Button>) {
  const button = useRef<HTMLButtonElement>(null)
  useEffect(() => {
    // React runs a child's effects before those of its parents, so the timer lets the providers
    // around the button finish mounting before the click arrives.
    const timer = setTimeout(() => button.current?.click())
    // Strict mode in development mounts effects twice. Clearing the first timer leaves a single
    // click; without this the toasts would be raised twice.
    return () => clearTimeout(timer)
  }, [])
  return <Button ref={button} {...props} />
}

/**
 * One menu with many kinds of item: checked and unchecked choices, hints, chips, plain commands
 * and a dangerous one. The trigger and popover props come from the same usePopover call and have
 * to stay together, as they tie the button to its menu.
 */
function AccountMenu() {
  const menu = usePopover('menu')
  return (
    <>
      <PressedAtOnce {...menu.trigger}>Your account</PressedAtOnce>
      <Menu {...menu.popover} aria-label="Your account" placement="bottom-start">
        <MenuItem lead={<PresenceDot status="online" />} checked={false} onSelect={noop}>
          Online
        </MenuItem>
        <MenuItem lead={<PresenceDot status="away" />} checked={false} hint="Shown as idle to friends" onSelect={noop}>
          Away
        </MenuItem>
        <MenuItem
          lead={<PresenceDot status="busy" />}
          checked
          hint="Mutes message alerts, phone too"
          keepOpen
          onSelect={noop}
        >
          Busy
        </MenuItem>
        <MenuChips label="Clear Busy after">
          {['Never', '30 min', '1 hr', '4 hr', '24 hr'].map((label) => (
            <MenuChip key={label} checked={label === 'Never'} onSelect={noop}>
              {label}
            </MenuChip>
          ))}
        </MenuChips>
        <MenuSeparator />
        <MenuItem icon={Smile} onSelect={noop}>
          Set a custom status
        </MenuItem>
        <MenuItem icon={User} onSelect={noop}>
          Edit profile…
        </MenuItem>
        <MenuItem icon={Copy} keepOpen onSelect={noop}>
          Copy handle
        </MenuItem>
        <MenuItem icon={LogOut} danger onSelect={noop}>
          Sign out
        </MenuItem>
      </Menu>
    </>
  )
}

/**
 * A context menu normally needs a right-click, which PressedAtOnce can't give, so this one is
 * first opened from a fixed point and afterwards by the hook.
 */
function FriendMenu() {
  const menu = useContextMenu()
  // Holds the opening position, x 360 and y 130, until the menu is closed for the first time; then
  // it stays null.
  const [first, setFirst] = useState<PointAnchor | null>(pointAnchor(360, 130))
  // On the first draw isOpen is false, so the menu stands at the fixed point. Closing it sets
  // first to null, which leaves no anchor. A right-click then makes isOpen true, and the hook's
  // own anchor and close handler take over.
  const popover = menu.isOpen ? menu.popover : { anchor: first, onClose: () => setFirst(null) }
  return (
    <>
      <Button onContextMenu={menu.open}>Right-click for Ilvo</Button>
      <ContextMenu {...popover} aria-label="Options for Ilvo">
        <MenuTitle>Ilvo</MenuTitle>
        <MenuItem icon={User} onSelect={noop}>
          View profile
        </MenuItem>
        <MenuItem icon={Phone} onSelect={noop}>
          Voice call
        </MenuItem>
        <MenuItem icon={Video} unavailable onSelect={noop}>
          Video call
        </MenuItem>
        <MenuItem icon={BellOff} checked toggle onSelect={noop}>
          Mute conversation
        </MenuItem>
        <MenuItem icon={Copy} shortcut="Ctrl+C" onSelect={noop}>
          Copy handle
        </MenuItem>
        <MenuSeparator />
        <MenuItem icon={Ban} danger onSelect={noop}>
          Block
        </MenuItem>
      </ContextMenu>
    </>
  )
}

/**
 * Both menus are opened in the same picture, so the fixed point of the second has to lie clear of
 * the first, which hangs below its button.
 */
export const Menus = () => (
  <Sheet>
    <Flow>
      <AccountMenu />
      <FriendMenu />
    </Flow>
  </Sheet>
)

/**
 * Calls useToast, so it must be drawn beneath a ToastProvider; Toasts and ToastsOverDialog each
 * bring one.
 */
function RaiseToasts() {
  const toast = useToast()
  const raise = () => {
    // Four of the five toasts pass a duration of 0, while the error at the end gives no options
    // and takes the default. Between them they show a plain toast, a clickable one, an action, and
    // an action with its own close label.
    toast('Calling Ilvo…', 'info', { duration: 0 })
    toast('Friend request sent. You can message them once they accept.', 'success', { duration: 0, onClick: noop })
    toast('Missed call from Noor', 'warn', { duration: 0, action: { label: 'Call back', onClick: noop } })
    toast('New device: a phone was added to your secret chats a moment ago.', 'warn', {
      duration: 0,
      action: { label: 'That wasn’t me', onClick: noop },
      closeLabel: 'Yes, it was me',
    })
    toast('Could not upload the attachment(s). Try again.', 'error')
  }
  return <PressedAtOnce onClick={raise}>Raise toasts</PressedAtOnce>
}

export const Toasts = () => (
  <ToastProvider>
    <Sheet>
      <Flow>
        <RaiseToasts />
      </Flow>
    </Sheet>
  </ToastProvider>
)

/**
 * A component of its own because useConfirm has to be called beneath the ConfirmProvider that
 * Question puts up. The answer is not used: the buttons of the question just close it.
 */
function AskButton({ question }: { question: ConfirmOptions }) {
  const confirm = useConfirm()
  return <PressedAtOnce onClick={() => confirm(question)}>Ask</PressedAtOnce>
}

/**
 * Takes the whole props object as the question, so the attributes written on Confirm and
 * ConfirmWord reach confirm() unchanged, and a new option needs no change here.
 */
const Question = (question: ConfirmOptions) => (
  <ConfirmProvider>
    <Sheet>
      <Flow>
        <AskButton question={question} />
      </Flow>
    </Sheet>
  </ConfirmProvider>
)

export const Confirm = () => (
  <Question
    title="Remove Noor?"
    body="You'll no longer be friends. You can send them a new request to reconnect later."
    confirmLabel="Remove"
  />
)

/**
 * The word stands in both the body and confirmWord; change them together, or the text will ask for
 * a word other than the one passed.
 */
export const ConfirmWord = () => (
  <Question
    title="Delete Night bakers?"
    body="Its channels and messages are deleted for everyone. Type DELETE to go on."
    confirmWord="DELETE"
    confirmLabel="Delete"
  />
)

/**
 * Sits in the dialog's footer to show a popover opened from within a modal. It mounts together
 * with the dialog, so opening the dialog again presses this button again too. The toggles are
 * fixed: 'Calls' is off and the other three are on.
 */
function AlertsPopover() {
  const { trigger, popover } = usePopover()
  return (
    <>
      <PressedAtOnce variant="ghost" {...trigger}>
        Alerts…
      </PressedAtOnce>
      <Popover {...popover} aria-label="Alerts" placement="bottom-start" autoFocus>
        <div className="stack" style={{ width: 240, padding: 'var(--s-6)' }}>
          {['Messages', 'Mentions', 'Calls', 'Friend requests'].map((name) => (
            <Toggle key={name} checked={name !== 'Calls'} onChange={noop}>
              {name}
            </Toggle>
          ))}
        </div>
      </Popover>
    </>
  )
}

/**
 * Starts open and mounts the Modal only while open is true. Cancel, Save and the modal's own
 * closing all do the same thing, so text typed into the field is dropped and the next opening
 * starts from the default again.
 */
export function Dialog() {
  const [open, setOpen] = useState(true)
  const close = () => setOpen(false)
  return (
    <Sheet>
      <Flow>
        <Button onClick={() => setOpen(true)}>Set a custom status</Button>
      </Flow>
      {open && (
        <Modal className="w2" title="Set a custom status" ariaLabel="Set a custom status" onClose={close}>
          <div className="body">
            <Field label="Status" defaultValue="On the slip until three" />
          </div>
          <footer>
            <span className="grow">
              <AlertsPopover />
            </span>
            <Button variant="ghost" onClick={close}>
              Cancel
            </Button>
            <Button variant="primary" onClick={close}>
              Save
            </Button>
          </footer>
        </Modal>
      )}
    </Sheet>
  )
}

/**
 * Confirm comes first, so its button's timer is set before the one in RaiseToasts and the question
 * is asked before the toasts are raised. It brings its own Sheet, which is why the Flow stands
 * beside it and not within.
 */
export const ToastsOverDialog = () => (
  <ToastProvider>
    <Confirm />
    <Flow>
      <RaiseToasts />
    </Flow>
  </ToastProvider>
)
