import { useSelected } from '../../../ground/state/source.ts'
import { styleVariables } from '../../../ground/ui/controls/index.ts'
import { Emoji } from '../../../widgets/emoji/index.ts'
import { useCallView } from '../view.ts'
import styles from './overlays.module.css'

export function Reactions() {
  const items = useSelected(useCallView().engine.room.reactions, ({ reactions }) => reactions)
  return (
    <div className={styles.reactions} aria-hidden>
      {items.map(({ key, emoji, name, lane }) => (
        <span key={key} className={styles.bubble} style={styleVariables({ '--lane': lane })}>
          <Emoji char={emoji} />
          <span className="cut">{name}</span>
        </span>
      ))}
    </div>
  )
}
