/*
 * Draws the lane with its ten pins, and the ball when the roll is played. The pins stand until
 * `useSettled` turns true; the ones that the value knocks down then get a class, and a delay for
 * each pin spreads their fall.
 */
import { classNames } from '../../../ground/ui/controls/index.ts'
import styles from './Bowling.module.css'
import { PIN_POS, pinsDown } from './rules.ts'
import { type SceneProps, useSettled } from './scene.ts'

/** About the pin's centre. */
const PIN_SHAPE = 'M0 -8.5C3.4 -8.5 2.8 -5 1.7 -3C2 -1 5.8 2 2.4 8H-2.4C-5.8 2 -2 -1 -1.7 -3C-2.8 -5 -3.4 -8.5 0 -8.5Z'

export function Bowling({ value, animate }: SceneProps) {
  // A 2 that animates gives no fallen pins first and then 6, 7 and 8, whose delays are 680, 710
  // and 740 ms. Without animation they are down in the first render.
  const down = useSettled(animate) ? pinsDown(value) : []
  return (
    <svg viewBox="0 0 100 100" aria-hidden="true">
      <polygon points="18,96 82,96 70,10 30,10" fill="var(--wood)" stroke="var(--wood-edge)" strokeWidth={3} />
      <path d="M34 95 40 11M50 95V11M66 95 60 11" stroke="var(--wood-edge)" strokeWidth={0.5} opacity={0.4} />
      {PIN_POS.map(([x, y], index) => (
        <g key={`${x} ${y}`} transform={`translate(${x} ${y})`}>
          <g
            className={classNames(styles.pin, down.includes(index) && styles.down)}
            style={{ transitionDelay: `${500 + 30 * index}ms` }}
          >
            <path d={PIN_SHAPE} fill="var(--white)" stroke="var(--ink)" strokeWidth={0.6} />
            <path d="M-1.4-2.6h2.8" stroke="var(--red)" strokeWidth={1.4} />
          </g>
        </g>
      ))}
      {animate && <circle className={styles.ball} cx={50} cy={90} r={7.5} fill="var(--blue)" />}
    </svg>
  )
}
