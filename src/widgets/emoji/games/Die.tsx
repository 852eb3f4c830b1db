/*
 * Draws a cube in CSS 3D and turns the rolled face to the viewer. `FACE_ROT` serves twice: its
 * opposite angles place a face on the cube, and its own angles turn the cube until the two cancel
 * out.
 */
import styles from './Die.module.css'
import { type SceneProps, useSettled } from './scene.ts'

const DIE_FACES = [1, 2, 3, 4, 5, 6] as const
type Face = (typeof DIE_FACES)[number]

/** Degrees about the horizontal and the vertical axis that turn the face to the viewer. It sits at their opposites. */
const FACE_ROT: Record<Face, [number, number]> = {
  1: [0, 0],
  2: [0, -90],
  3: [0, -180],
  4: [0, 90],
  5: [-90, 0],
  6: [90, 0],
}

/** Areas of the face's grid. */
const PIPS: Record<Face, string[]> = {
  1: ['mm'],
  2: ['tl', 'br'],
  3: ['tl', 'mm', 'br'],
  4: ['tl', 'tr', 'bl', 'br'],
  5: ['tl', 'tr', 'mm', 'bl', 'br'],
  6: ['tl', 'tr', 'ml', 'mr', 'bl', 'br'],
}

/**
 * The cancelling needs one of a face's two angles to be 0, since turns about different axes can't
 * be swapped. Face 2 sits at 90 about the vertical axis, and the cube turns by -90.
 */
const turn = (x: number, y: number) => `rotateX(${x}deg) rotateY(${y}deg)`

function DieFace({ face }: { face: Face }) {
  const [x, y] = FACE_ROT[face]
  return (
    <div className={styles.face} style={{ transform: `${turn(-x, -y)} translateZ(var(--half))` }} data-face={face}>
      {PIPS[face].map((area) => (
        <span key={area} className={styles.pip} style={{ gridArea: area }} />
      ))}
    </div>
  )
}

export function Die({ value, animate }: SceneProps) {
  // A value outside 1 to 6 shows the 1.
  const [x, y] = FACE_ROT[DIE_FACES.find((face) => face === value) ?? 1]
  // Starts two turns back about one axis and two and a half about the other. Both poses list the
  // same functions, so the transition runs through the full angles.
  const pose = useSettled(animate) ? turn(x, y) : turn(x - 720, y - 900)
  return (
    <div className={styles.stage}>
      <div className={styles.cube} style={{ transform: `translateZ(calc(-1 * var(--half))) ${pose}` }}>
        {DIE_FACES.map((face) => (
          <DieFace key={face} face={face} />
        ))}
      </div>
    </div>
  )
}
