export { type Anchor, isPoint, type PointAnchor, pointAnchor } from './anchor.ts'
export {
  BACK_INPUT_ATTR,
  type BackState,
  backState,
  goBack,
  notifyBackChanged,
  setHistoryNavigator,
  useBackLayer,
  useBackState,
} from './back.ts'
export { bare, installBackInputs } from './back-inputs.ts'
export { conversationMark } from './conversation-mark.ts'
export { onLostWords } from './cut-off-sentence.ts'
export { endAll, happenedInside, listen } from './events.ts'
export { FocusKeeper } from './FocusKeeper.tsx'
export { focusIfDropped, focusUnlessWriting, giveFocusBack } from './focus.ts'
export { handOnFocus } from './focus-heirs.ts'
export { isComposing, isTextEntry, isTextField, letterOf } from './keys.ts'
export { Layer } from './Layer.tsx'
export {
  handsRest,
  hasJustLeft,
  isWriting,
  noteRequest,
  noteWriting,
  TYPING_PAUSE_MS,
  wasPressedByKey,
} from './last-input.ts'
export { ContextMenu, Menu, MenuChip, MenuChips, MenuItem, MenuSeparator, MenuTitle } from './Menu.tsx'
export { MenuConfirm } from './MenuConfirm.tsx'
export { Modal, type ModalProps } from './Modal.tsx'
export { closeAllPopovers, closePopoversBehind } from './open-popovers.ts'
export { Popover, type PopoverProps } from './Popover.tsx'
export { isReservedKeybindCode, setReservedKeybindVks } from './reserved-keys.ts'
export { contextPoint, OPEN_POPOVER_TRIGGER, popoverTriggerAria, useContextMenu, usePopover } from './triggers.ts'
export { useTypeToFocus } from './type-to-focus.ts'
export { Viewer } from './Viewer.tsx'
