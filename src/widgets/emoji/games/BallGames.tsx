/*
 * Draws the basketball and soccer scenes, each as an SVG backdrop with the ball's emoji laid over
 * it. The value decides hit or miss through the shared rules, and that picks the CSS class for the
 * ball's flight. The motion lives in the stylesheet, so no timer or state is needed here, unlike
 * in the scenes that use `useSettled`.
 */
import { DICE_KIND_EMOJI } from '../../../../shared/emoji/dice.ts'
import { classNames } from '../../../ground/ui/controls/index.ts'
import { Emoji } from '../Emoji.tsx'
import styles from './BallGames.module.css'
import { scoresBasket, scoresGoal } from './rules.ts'
import type { SceneProps } from './scene.ts'

interface BallProps {
  char: string
  /** The class that says how it flies and where it rests. */
  flight: string | undefined
  /**
   * When false, `atRest` is added beside the flight class, which still says where the ball lies.
   */
  animate: boolean
}

const Ball = ({ char, flight, animate }: BallProps) => (
  <span className={classNames(styles.ball, flight, !animate && styles.atRest)}>
    <Emoji char={char} />
  </span>
)

/**
 * Two slanted sides with a bottom edge, then the inner cords. It starts at y 36, the centre line
 * of the rim's ellipse.
 */
const HOOP_NET = 'M36 36 42 57H58L64 36M43 39 47 57M57 39 53 57M50 40V57M38.5 45H61.5M40.5 51H59.5'

export function Basketball({ value, animate }: SceneProps) {
  // 4 is the lowest value that scores, so 3 rebounds.
  const flight = scoresBasket(value) ? styles.basket : styles.rebound
  return (
    <>
      <svg viewBox="0 0 100 100" fill="none" aria-hidden="true">
        <path d="M50 42V90M34 91H66" stroke="var(--steel)" strokeWidth={4} opacity={0.45} />
        <rect x={18} y={3} width={64} height={40} rx={5} fill="var(--white)" stroke="var(--steel)" strokeWidth={2} />
        <rect x={37} y={15} width={26} height={19} rx={1.5} stroke="var(--red)" strokeWidth={2} />
        <path d={HOOP_NET} stroke="var(--steel)" strokeWidth={1.2} />
        <ellipse cx={50} cy={36} rx={15} ry={4} stroke="var(--red)" strokeWidth={2.6} />
      </svg>
      <Ball char={DICE_KIND_EMOJI.basketball} flight={flight} animate={animate} />
    </>
  )
}

const GOAL_NET = 'M20 16V62M30 16V62M40 16V62M50 16V62M60 16V62M70 16V62M80 16V62M10 25H90M10 34H90M10 43H90M10 52H90'
/**
 * Stroked twice below: steel 5 wide, then white 3 wide on top, which leaves a steel edge of 1 on
 * either side of the white.
 */
const GOAL_FRAME = 'M10 64V16H90V64'

export function Soccer({ value, animate }: SceneProps) {
  // Known from the first render, so on a save the keeper stands there before the ball arrives. A 3
  // is a goal, a 2 is saved.
  const isGoal = scoresGoal(value)
  return (
    <>
      <svg viewBox="0 0 100 100" fill="none" aria-hidden="true">
        <rect x={1} y={60} width={98} height={35} rx={6} fill="var(--grass)" />
        <path d="M24 64 19 80H81L76 64M3 64H97" stroke="var(--white)" strokeWidth={1.2} opacity={0.7} />
        <path d={GOAL_NET} stroke="var(--steel)" strokeWidth={0.7} opacity={0.7} />
        <path d={GOAL_FRAME} stroke="var(--steel)" strokeWidth={5} />
        <path d={GOAL_FRAME} stroke="var(--white)" strokeWidth={3} />
        {!isGoal && <Keeper />}
      </svg>
      <Ball char={DICE_KIND_EMOJI.soccer} flight={isGoal ? styles.goal : styles.saved} animate={animate} />
    </>
  )
}

/**
 * Defined after `Soccer`, which works because it is read only when `Soccer` renders, once the
 * module has been evaluated.
 */
const Keeper = () => (
  <g strokeWidth={5}>
    <path d="M46 52 41 65M54 52 59 65" stroke="var(--blue)" />
    <path d="M33 29 44 37H56L67 29" stroke="var(--orange)" />
    <rect x={42} y={33} width={16} height={21} rx={4} fill="var(--orange)" />
    <circle cx={50} cy={26} r={5.5} fill="var(--gold)" />
  </g>
)
