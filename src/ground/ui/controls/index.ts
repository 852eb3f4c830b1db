export { FADED, REACTION_MS } from './aim.ts'
export { Banner } from './Banner.tsx'
export { Button, type ButtonVariant } from './Button.tsx'
export { ChoiceCards } from './ChoiceCards.tsx'
export { classNames } from './class-names.ts'
export { type CopyText, noteCopy, useCopyFeedback, writeClipboard } from './copy.ts'
export { Field } from './Field.tsx'
export { hasHand, isOnItsWaySince } from './hand.ts'
export { IconButton } from './IconButton.tsx'
export { Mark } from './Mark.tsx'
export { isOwnDeed } from './own-deeds.ts'
export { type HistoryStep, type OwnHistory, ownHistoryAt, registerOwnHistory } from './own-history.ts'
export { savedBy, saverAt } from './own-save.ts'
export {
  guardPresses,
  takeNoClickBehind,
  takeNoClickYet,
  takeNoPressYet,
  UNREAD_MS,
  wasAimedJustBefore,
} from './press-guard.ts'
export { RadioButtons } from './RadioButtons.tsx'
export { hasCommandModifier, nextRadioIndex, rovingRadioKeyDown } from './radio-keys.ts'
export { REPEATABLE } from './repeatable.ts'
export { Segmented, type SegmentedOption } from './Segmented.tsx'
export { StatusLine } from './StatusLine.tsx'
export { Switch, Toggle } from './Switch.tsx'
export { styleVariables } from './style-variables.ts'
export { TimeField } from './TimeField.tsx'
export { isTabStop, rovingTabKeyDown } from './tab-keys.ts'
