import type { LucideIcon } from 'lucide-react'
import Check from 'lucide-react/icons/check'
import { type ComponentProps, createContext, type MouseEvent, type ReactNode, useContext } from 'react'
import { classNames } from '../controls/index.ts'
import { Popover, type PopoverProps } from './Popover.tsx'
import type { DismissOptions } from './use-dismiss.ts'

const CONTEXT_MENU_DISMISS = { target: 'window', capture: true, contextMenu: true } as const satisfies DismissOptions

const CloseMenu = createContext(() => {})

type MenuProps = Omit<PopoverProps, 'role'>

export function Menu({ className, children, ...popover }: MenuProps) {
  return (
    <Popover {...popover} role="menu" className={classNames('menu', className)}>
      <CloseMenu value={popover.onClose}>{children}</CloseMenu>
    </Popover>
  )
}

/** A right-click menu. Presses in it don't reach the row that drew it. */
export function ContextMenu({ className, dismiss, onClick, onContextMenu, ...menu }: MenuProps) {
  return (
    <Menu
      {...menu}
      placement={menu.placement ?? 'bottom-start'}
      className={classNames('context-menu', className)}
      dismiss={{ ...CONTEXT_MENU_DISMISS, ...dismiss }}
      onClick={(event) => {
        event.stopPropagation()
        onClick?.(event)
      }}
      onContextMenu={(event) => {
        event.preventDefault()
        event.stopPropagation()
        onContextMenu?.(event)
      }}
    />
  )
}

interface ChoiceProps extends Omit<ComponentProps<'button'>, 'onSelect' | 'onClick' | 'disabled' | 'role'> {
  onSelect(event: MouseEvent<HTMLButtonElement>): void
  /** Makes the item one of several to choose from; with `toggle`, an on/off choice of its own. */
  checked?: boolean
  toggle?: boolean
  /** Greyed out and ignores presses, but the arrow keys still stop on it. */
  unavailable?: boolean
  /** The menu stays open after this choice. */
  keepOpen?: boolean
}

function Choice({ onSelect, checked, toggle, unavailable, keepOpen, ...button }: ChoiceProps) {
  const closeMenu = useContext(CloseMenu)
  const choose = (event: MouseEvent<HTMLButtonElement>) => {
    if (unavailable) return
    if (!keepOpen) closeMenu()
    onSelect(event)
  }
  const kind =
    checked === undefined
      ? { role: 'menuitem' }
      : { role: toggle ? 'menuitemcheckbox' : 'menuitemradio', 'aria-checked': checked }
  return <button type="button" {...button} {...kind} aria-disabled={unavailable || undefined} onClick={choose} />
}

interface MenuItemProps extends ChoiceProps {
  icon?: LucideIcon
  /** Stands in the icon's place, such as a presence dot. */
  lead?: ReactNode
  /** A second, quieter line. */
  hint?: ReactNode
  /** The keys that do the same, shown at the far end. */
  shortcut?: string
  danger?: boolean
}

export function MenuItem({ icon: Icon, lead, hint, shortcut, danger, className, children, ...choice }: MenuItemProps) {
  return (
    <Choice {...choice} className={classNames(danger && 'danger', className)}>
      {Icon && <Icon className="icon" aria-hidden />}
      {lead && (
        <span className="lead" aria-hidden>
          {lead}
        </span>
      )}
      <span className="grow">
        {children} {hint && <bdi className="hint">{hint}</bdi>}
      </span>
      {shortcut && (
        <span className="hint" aria-hidden>
          {shortcut}
        </span>
      )}
      {choice.checked && <Check className="icon tick" aria-hidden />}
    </Choice>
  )
}

/** Short choices side by side under a caption. Left and Right move between them. */
export function MenuChips({ label, children }: { label: string; children: ReactNode }) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a menu may own groups, but no form's fieldset
    <div role="group" aria-label={label} className="chips">
      <span className="caption" aria-hidden>
        {label}
      </span>
      {children}
    </div>
  )
}

export const MenuChip = ({ className, ...choice }: ChoiceProps) => (
  <Choice {...choice} className={classNames('chip-btn', className)} />
)

export const MenuSeparator = () => <hr className="sep" />

/** A visible heading; a screen reader uses the menu's `aria-label`. */
export const MenuTitle = ({ children }: { children: ReactNode }) => (
  <div className="ctx-title cut" aria-hidden>
    {children}
  </div>
)
