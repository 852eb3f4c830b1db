/*
 * Draws the controls for reacting to a message: a popover with a strip of quick emoji or the full
 * picker, the same strip as a menu row, and the chips that count the reactions. `popups` says what
 * is open and `offers` what is allowed; the only state kept here remembers a step back from the
 * picker. A pick goes through `onReact`, and in the popover it then closes the popup. Strip and
 * picker share one `Popover`, as switching between them only shows a popup of another `kind`.
 */
import Plus from 'lucide-react/icons/plus'
import SmilePlus from 'lucide-react/icons/smile-plus'
import { type KeyboardEvent, useState } from 'react'
import { emojiSkinTone } from '../../../ground/prefs/index.ts'
import { classNames, IconButton } from '../../../ground/ui/controls/index.ts'
import { MenuChip, Popover } from '../../../ground/ui/overlay/index.ts'
import { Emoji, EmojiPicker } from '../../emoji/index.ts'
import type { Offers } from './offers.ts'
import styles from './Reactions.module.css'
import { quickReactions, type ReactionChip } from './reactions.ts'
import type { Popups, ReactionPopup } from './use-popups.ts'

const DISMISS = { pointerEvent: 'click', dismissOnType: true } as const
const MORE_EMOJI = { title: 'More emoji', 'aria-label': 'More emoji' }

interface QuickProps {
  isMine: Offers['isMine']
  onReact(emoji: string): void
  onMoreEmoji(): void
}

/** Space presses the focused button; it mustn't count as typing, which closes the popover. */
const keepSpace = (event: KeyboardEvent) => event.key === ' ' && event.stopPropagation()

/** The strip of quick reactions, which turns into the full picker in place. */
export function ReactionPopover({ popup, popups, offers }: { popup: ReactionPopup; popups: Popups; offers: Offers }) {
  const { anchor, from, kbd } = popup
  const isFull = popup.kind === 'full'
  // Holds the very object that `backToStrip` showed, not a flag. It's compared with `popup` by
  // identity, so the plus button takes the focus only in the strip one came back to; a popup
  // opened in any other way is another object and doesn't match.
  const [returnedTo, setReturnedTo] = useState<ReactionPopup>()

  function react(emoji: string) {
    offers.onReact?.(emoji)
    popups.close()
  }

  function backToStrip() {
    // One and the same object must go to `setReturnedTo` and to `popups.show`. Two equal copies
    // would fail the `===` below, and the focus would not return to the plus button.
    const strip: ReactionPopup = { ...popup, kind: 'quick' }
    setReturnedTo(strip)
    popups.show(strip)
  }

  return (
    <Popover
      id={popups.id}
      anchor={anchor}
      onClose={popups.close}
      aria-label={isFull ? 'Pick an emoji to react with' : 'Add a reaction'}
      placement={from === 'pill' ? 'bottom-end' : 'bottom-start'}
      autoFocus={kbd || isFull}
      dismiss={DISMISS}
      onKeyDown={keepSpace}
      onBack={isFull && from !== 'menu' ? backToStrip : undefined}
      backLabel="Back to quick reactions"
    >
      {isFull ? (
        <EmojiPicker onPick={react} />
      ) : (
        <Strip
          isMine={offers.isMine}
          onReact={react}
          onMoreEmoji={() => popups.show({ ...popup, kind: 'full' })}
          focusMore={returnedTo === popup}
        />
      )}
    </Popover>
  )
}

const Strip = ({ isMine, onReact, onMoreEmoji, focusMore }: QuickProps & { focusMore: boolean }) => (
  <div className={styles.strip}>
    {quickReactions(emojiSkinTone()).map((emoji) => (
      <button
        key={emoji}
        type="button"
        className={classNames('bare', styles.quick)}
        aria-label={`React with ${emoji}`}
        aria-pressed={isMine(emoji)}
        onClick={() => onReact(emoji)}
      >
        <Emoji char={emoji} />
      </button>
    ))}
    <IconButton
      icon={Plus}
      label={MORE_EMOJI.title}
      className={styles.quick}
      autoFocus={focusMore}
      onClick={onMoreEmoji}
    />
  </div>
)

/** The same strip as the first row of a menu. */
export const MenuReactions = ({ isMine, onReact, onMoreEmoji }: QuickProps) => (
  // biome-ignore lint/a11y/useSemanticElements: a menu may own groups, but no form's fieldset
  <div role="group" aria-label="Add a reaction" className={styles.menuRow}>
    {quickReactions(emojiSkinTone()).map((emoji) => (
      <MenuChip
        key={emoji}
        toggle
        className={styles.quick}
        aria-label={`React with ${emoji}`}
        checked={isMine(emoji)}
        onSelect={() => onReact(emoji)}
      >
        <Emoji char={emoji} />
      </MenuChip>
    ))}
    <MenuChip {...MORE_EMOJI} keepOpen className={styles.quick} onSelect={onMoreEmoji}>
      <Plus className="icon" aria-hidden />
    </MenuChip>
  </div>
)

/**
 * Gives the attributes in which a chip that can be pressed differs from one that can't. Without
 * `onReact` there is `aria-disabled` and no `onClick`; as the button isn't really `disabled`, it
 * can still be focused and its count read out. With `onReact`, a chip of 🎉, count 2 and mine, is
 * labelled "🎉 reaction, 2, click to remove yours".
 */
function chipProps({ emoji, count, mine }: ReactionChip, onReact: Offers['onReact']) {
  const name = `${emoji} reaction, ${count}`
  if (!onReact) return { title: 'Reactions are switched off here', 'aria-label': name, 'aria-disabled': true }
  return {
    title: mine ? 'Remove your reaction' : 'React',
    'aria-label': `${name}, click to ${mine ? 'remove' : 'add'} yours`,
    onClick: () => onReact(emoji),
  }
}

export function ReactionChips({ chips, offers, popups }: { chips: ReactionChip[]; offers: Offers; popups: Popups }) {
  // Without chips the add button is absent too, so a first reaction has to come from the toolbar
  // or the menu.
  if (chips.length === 0) return null
  return (
    <div className={classNames('group-reactions', styles.chips)} aria-live="off">
      {chips.map((chip) => (
        <button
          key={chip.emoji}
          type="button"
          className={classNames(styles.chip, chip.mine && styles.mine)}
          {...chipProps(chip, offers.onReact)}
        >
          <Emoji char={chip.emoji} className={styles.glyph} />
          {chip.count}
        </button>
      ))}
      {offers.onReact && (
        <IconButton
          small
          icon={SmilePlus}
          label="Add reaction"
          className={styles.add}
          {...popups.stripTrigger('chip')}
        />
      )}
    </div>
  )
}
