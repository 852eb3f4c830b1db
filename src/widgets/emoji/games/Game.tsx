/*
 * Picks the scene for a kind of game and puts the outcome's badge next to it. Scene and badge get
 * the same value but work independently of each other.
 */
import type { ComponentType } from 'react'
import type { DiceKind } from '../../../../shared/emoji/dice.ts'
import { classNames } from '../../../ground/ui/controls/index.ts'
import { Basketball, Soccer } from './BallGames.tsx'
import { Bowling } from './Bowling.tsx'
import { Dart } from './Dart.tsx'
import { Die } from './Die.tsx'
import styles from './Game.module.css'
import { OUTCOMES } from './rules.ts'
import { Slot } from './Slot.tsx'
import type { SceneProps } from './scene.ts'

/**
 * Keyed by `DiceKind`, so a new kind doesn't compile until it has a scene.
 */
const SCENES: Record<DiceKind, ComponentType<SceneProps>> = {
  die: Die,
  dart: Dart,
  bowl: Bowling,
  basketball: Basketball,
  soccer: Soccer,
  slot: Slot,
}

export function Game({ kind, value, animate }: SceneProps & { kind: DiceKind }) {
  const Scene = SCENES[kind]
  // Undefined when there is nothing to announce, as for a die or a dart other than 6; no badge is
  // drawn then.
  const outcome = OUTCOMES[kind](value)
  return (
    <>
      <div className={styles.scene}>
        <Scene value={value} animate={animate} />
      </div>
      {outcome && <span className={classNames(styles.badge, outcome.won && styles.won)}>{outcome.text}</span>}
    </>
  )
}
