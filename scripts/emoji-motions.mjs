// Small animations of the still pictures, in the animation player's format.

const SIZE = 64
const FRAME_RATE = 60
/** A single play ends here, in the pose of the still picture. A loop pauses from here to the end. */
const REST_FRAME = 66
const END_FRAME = 90

/** Poses at even steps from the start to the rest frame: degrees, percent, and pixels upward. */
const MOTIONS = {
  wave: { pivot: [38, 58], turn: [0, 16, -12, 16, -8, 0] },
  raise: { pivot: [32, 58], turn: [0, 5, -12, -8, 0], size: [100, 92, 114, 108, 100], lift: [0, -2, 4, 2, 0] },
  beat: { pivot: [32, 32], size: [100, 116, 98, 114, 96, 100] },
  nod: { pivot: [32, 40], turn: [0, -10, 9, -6, 3, 0], size: [100, 106, 108, 106, 102, 100] },
  hop: { pivot: [32, 60], turn: [0, -5, 0, 5, 0], lift: [0, 8, 0, 5, 0] },
  sway: { pivot: [32, 62], turn: [0, 8, -8, 4, 0] },
}

/** By the emoji's subcategory; the first match holds, and an emoji without one has no animation. */
const MOTION_BY_KIND = [
  [/^hand-fingers-open$/, MOTIONS.wave],
  [/^hand|^body-parts$/, MOTIONS.raise],
  [/^(heart|emotion|award-medal|money|sky & weather)$/, MOTIONS.beat],
  [/face/, MOTIONS.nod],
  [/^animal-|^(event|sport|game|transport-air|food-fruit|food-sweet)$/, MOTIONS.hop],
  [/^plant-|^music|^drink$/, MOTIONS.sway],
]

export const motionOf = ({ subcategory }) => MOTION_BY_KIND.find(([kind]) => kind.test(subcategory))?.[1]

const EASE = { i: { x: 0.55, y: 1 }, o: { x: 0.45, y: 0 } }

const still = (value) => ({ a: 0, k: value })

function track(poses) {
  if (poses.length === 1) return still(poses[0].length === 1 ? poses[0][0] : poses[0])
  return { a: 1, k: poses.map((pose, step) => ({ t: (step * REST_FRAME) / (poses.length - 1), s: pose, ...EASE })) }
}

export function animationOf({ pivot: [x, y], turn = [0], size = [100], lift = [0] }, png) {
  const transform = {
    o: still(100),
    a: still([x, y, 0]),
    r: track(turn.map((degrees) => [degrees])),
    s: track(size.map((percent) => [percent, percent, 100])),
    p: track(lift.map((pixels) => [x, y - pixels, 0])),
  }
  return {
    v: '5.7.0',
    fr: FRAME_RATE,
    ip: 0,
    op: END_FRAME,
    w: SIZE,
    h: SIZE,
    markers: [{ cm: 'rest', tm: REST_FRAME, dr: 0 }],
    assets: [{ id: 'still', w: SIZE, h: SIZE, u: '', p: `data:image/png;base64,${png.toString('base64')}`, e: 1 }],
    layers: [{ ty: 2, refId: 'still', ind: 1, ip: 0, op: END_FRAME, st: 0, ks: transform }],
  }
}
