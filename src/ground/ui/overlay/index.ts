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
export { endAll, happenedInside, listen } from './events.ts'
export { FocusKeeper } from './FocusKeeper.tsx'
export { focusIfDropped, focusUnlessWriting, giveFocusBack } from './focus.ts'
export { handOnFocus } from './focus-heirs.ts'
export { isComposing, isTextEntry, isTextField, letterOf, typesText } from './keys.ts'
export { Layer } from './Layer.tsx'
export {
  BUTTON,
  conversationMark,
  handsRest,
  happensByItself,
  hasLeft,
  holdKey,
  isInSentence,
  isTypingNowhere,
  noteAwaited,
  noteMissedClick,
  noteRequest,
  noteWriting,
  noteWritingEnds,
  onLostWords,
  READ_MS,
  TYPING_PAUSE_MS,
  UNSENT,
  wasAskedFor,
  wasPressed,
} from './last-input.ts'
export { lazyDialog } from './lazy-dialog.tsx'
export { ContextMenu, Menu, MenuChip, MenuChips, MenuItem, MenuSeparator, MenuTitle } from './Menu.tsx'
export { MenuConfirm } from './MenuConfirm.tsx'
export { Modal, type ModalProps } from './Modal.tsx'
export { closeAllPopovers, closePopoversBehind } from './open-popovers.ts'
export { Popover, type PopoverProps } from './Popover.tsx'
export { isReservedKeybindCode, setReservedKeybindVks } from './reserved-keys.ts'
export { contextPoint, OPEN_POPOVER_TRIGGER, popoverTriggerAria, useContextMenu, usePopover } from './triggers.ts'
export { startsWords, useTypeToFocus } from './type-to-focus.ts'
export { Viewer } from './Viewer.tsx'
