/*
 * Shows the result of a dice message, as a labelled picture whose scene is loaded on demand. The
 * decision to animate is made once, when the component mounts, from the message's age and a set of
 * ids shared by the whole module.
 */
import { memo, useEffect, useState } from 'react'
import { type DiceKind, type DiceResult, isDiceKind } from '../../../../shared/emoji/dice.ts'
import { serverNow } from '../../../ground/chat/server-time.ts'
import { lazyScreen } from '../../../ground/state/lazy-screen.tsx'
import { Boundary } from '../../../ground/ui/panes/index.ts'
import { prefersReducedMotion } from '../reduced-motion.ts'
import styles from './DiceRoll.module.css'

const DICE_FRESH_MS = 12_000

const DICE_KIND_LABEL: Record<DiceKind, string> = {
  die: 'dice roll',
  dart: 'dart throw',
  bowl: 'bowling roll',
  basketball: 'basketball shot',
  soccer: 'soccer shot',
  slot: 'slot spin',
}

const Game = lazyScreen(() => import('./Game.tsx').then((module) => module.Game))

/**
 * Outlives the components, so a roll that is scrolled away and drawn again stays settled. It is
 * empty again after a reload, where the age check still stops old rolls.
 */
const animatedIds = new Set<string>()

/** A roll animates when it has just arrived, and only the first time that it is drawn. */
function useAnimateOnce(messageId: string, ts: number): boolean {
  // Kept as state because the effect below adds the id: a fresh check on the next render would be
  // false and cut the animation short.
  const [isNew] = useState(() => serverNow() - ts < DICE_FRESH_MS && !animatedIds.has(messageId))
  useEffect(() => {
    if (isNew) animatedIds.add(messageId)
  }, [isNew, messageId])
  return isNew && !prefersReducedMotion()
}

export const isRenderableDice = (dice: DiceResult): boolean => isDiceKind(dice.kind)

interface DiceRollProps {
  dice: DiceResult
  messageId: string
  /** The message's time. */
  ts: number
}

export const DiceRoll = memo(function DiceRoll({ dice: { kind, value }, messageId, ts }: DiceRollProps) {
  const animate = useAnimateOnce(messageId, ts)
  // Must stay below the hook, which has to run in every render.
  if (!isDiceKind(kind)) return null
  const name = `${DICE_KIND_LABEL[kind]}, result ${value}`
  return (
    <div role="img" aria-label={name} className={styles.roll}>
      <Boundary fallback={() => name}>
        <Game kind={kind} value={value} animate={animate} />
      </Boundary>
    </div>
  )
})
