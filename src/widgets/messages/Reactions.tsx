import SmilePlus from 'lucide-react/icons/smile-plus'
import { type MouseEvent, useState } from 'react'
import { classNames, IconButton } from '../../ground/ui/controls/index.ts'
import { MenuChip, Popover, usePopover } from '../../ground/ui/overlay/index.ts'
import styles from './Reactions.module.css'
import { REACTION_EMOJIS, type RowReactions } from './reactions.ts'

const STRIP_DISMISS = { pointerEvent: 'click', dismissOnType: true } as const

interface ReactionsProps {
  reactions: RowReactions
}

/** The smiley and the strip of quick reactions that it opens: in the toolbar, or as the last of the chips. */
export function AddReaction({ reactions, from }: ReactionsProps & { from: 'pill' | 'chip' }) {
  const { trigger, popover, close } = usePopover()
  const [byKeyboard, setByKeyboard] = useState(false)
  const toggleStrip = (event: MouseEvent) => {
    setByKeyboard(event.detail === 0)
    trigger.onClick(event)
  }

  return (
    <>
      <IconButton
        {...trigger}
        small
        icon={SmilePlus}
        label="Add reaction"
        className={classNames(from === 'chip' && styles.add)}
        onClick={toggleStrip}
      />
      <Popover
        {...popover}
        aria-label="Add a reaction"
        className={styles.strip}
        placement={from === 'pill' ? 'bottom-end' : 'bottom-start'}
        autoFocus={byKeyboard}
        dismiss={STRIP_DISMISS}
      >
        {REACTION_EMOJIS.map((emoji) => (
          <button
            key={emoji}
            type="button"
            className={classNames('bare', styles.quick)}
            aria-label={`React with ${emoji}`}
            aria-pressed={reactions.isMine(emoji)}
            onClick={() => {
              reactions.toggle(emoji)
              close()
            }}
          >
            {emoji}
          </button>
        ))}
      </Popover>
    </>
  )
}

/** The same strip as the first row of a menu. */
export function MenuReactions({ reactions }: ReactionsProps) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a menu may own groups, but no form's fieldset
    <div role="group" aria-label="Add a reaction" className={styles.menuRow}>
      {REACTION_EMOJIS.map((emoji) => (
        <MenuChip
          key={emoji}
          toggle
          className={styles.quick}
          aria-label={`React with ${emoji}`}
          checked={reactions.isMine(emoji)}
          onSelect={() => reactions.toggle(emoji)}
        >
          {emoji}
        </MenuChip>
      ))}
    </div>
  )
}

export function ReactionChips({ reactions }: ReactionsProps) {
  return (
    <div className={classNames('group-reactions', styles.chips)}>
      {reactions.chips.map(({ emoji, count, mine }) => (
        <button
          key={emoji}
          type="button"
          className={classNames(styles.chip, mine && styles.mine)}
          title={mine ? 'Remove your reaction' : 'React'}
          aria-label={`${emoji} reaction, ${count}, click to ${mine ? 'remove' : 'add'} yours`}
          onClick={() => reactions.toggle(emoji)}
        >
          <span className={styles.glyph}>{emoji}</span>
          {count}
        </button>
      ))}
      <AddReaction reactions={reactions} from="chip" />
    </div>
  )
}
