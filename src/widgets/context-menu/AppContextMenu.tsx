import { Fragment, type MouseEvent, useMemo } from 'react'
import { ContextMenu, MenuItem, MenuSeparator, pointAnchor } from '../../ground/ui/overlay/index.ts'
import { type MenuAction, type MenuModel, menuLabel } from './model.ts'
import { sectionsOf } from './sections.ts'

interface AppContextMenuProps {
  model: MenuModel
  onAction(action: MenuAction): void
  onClose(): void
}

/** Over a dialog, the menu belongs inside its focus trap. */
const anchorOf = ({ x, y }: MenuModel) => pointAnchor(x, y, document.activeElement?.closest('[aria-modal="true"]'))

/** The field may stand in a popover, which a press outside it would close before the edit arrives. */
const keepPress = (event: MouseEvent) => event.stopPropagation()

export function AppContextMenu({ model, onAction, onClose }: AppContextMenuProps) {
  const anchor = useMemo(() => anchorOf(model), [model])
  return (
    <ContextMenu anchor={anchor} aria-label={menuLabel(model)} menuRevision={model} onClose={onClose}>
      {sectionsOf(model).map((rows, index) => (
        <Fragment key={rows[0]?.name ?? rows[0]?.label}>
          {index > 0 && <MenuSeparator />}
          {rows.map(({ label, name, action, ...look }) => (
            <MenuItem key={label} {...look} aria-label={name} onMouseDown={keepPress} onSelect={() => onAction(action)}>
              {label}
            </MenuItem>
          ))}
        </Fragment>
      ))}
    </ContextMenu>
  )
}
