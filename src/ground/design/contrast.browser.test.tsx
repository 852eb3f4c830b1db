/*
 * Checks in the browser that inks stand out enough from the grounds they are drawn on, theme by
 * theme for all but the avatar letters. Token names become var() references, the browser resolves
 * them on the body, and a one-pixel canvas blends the layers into the colour that is seen. The
 * comparison returns a line for each failure, so an empty list is a pass. The body's style, the
 * theme attribute and the canvas are shared, so these tests can't run side by side in one page.
 */
import './index.css'
import { describe, expect, test } from 'vitest'
import { AVATAR_PRESETS, autoAvatarGrad, isDeepGrad } from '../ui/identity/accents.ts'
import { contrast, MIN_CONTRAST, type Rgb } from './test-contrast.ts'

const token = (name: string) => `var(--${name})`

/** A colour as the page draws it, from its layers, the lowest first. */
type Layers = string[]

/** Every way of choosing one token from each list. */
const stacks = (...lists: string[][]): Layers[] =>
  lists.reduce<Layers[]>((below, names) => below.flatMap((stack) => names.map((name) => [...stack, token(name)])), [[]])

const brush = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true })

function computed(property: 'color' | 'backgroundImage', value: string): string {
  const { style } = document.body
  style[property] = value
  return getComputedStyle(document.body)[property]
}

function paint(layers: Layers): Rgb {
  if (!brush) throw new Error('No canvas')
  // Each layer is blended over the ones before it, as a wash is on a panel. The pixel is never
  // cleared, so the first layer has to be opaque, or the last colour painted shows through.
  for (const layer of layers) {
    brush.fillStyle = computed('color', layer)
    brush.fillRect(0, 0, 1, 1)
  }
  const [red = 0, green = 0, blue = 0] = brush.getImageData(0, 0, 1, 1).data
  return [red, green, blue]
}

const stopsOf = (gradient: string) => computed('backgroundImage', gradient).match(/rgb\(.*?\)/g) ?? []

function tooFaint(inks: string[], grounds: Layers[], least = MIN_CONTRAST): string[] {
  return inks.flatMap((ink) =>
    grounds.flatMap((ground) => {
      const ratio = contrast(paint([ink]), paint(ground))
      return ratio < least ? [`${ink} on ${ground.join(' + ')}: ${ratio.toFixed(2)}`] : []
    }),
  )
}

const SURFACES = ['ground', 'panel', 'sheet', 'raised', 'overlay', 'well', 'select']
const DESKS = ['panel', 'sheet', 'overlay']
const TONES = ['accent', 'ok', 'warn', 'danger', 'info', 'mention']
const WASHES = TONES.map((tone) => `${tone}-wash`)
const TONED = TONES.map((tone) => `${tone}-text`)
const BUBBLES = ['msg-own', 'msg-peer', 'msg-mention']

/** What may be written on what. */
const PAIRS: [inks: string[], grounds: Layers[]][] = [
  [['text', 'text-2', 'text-3', ...TONED], stacks(SURFACES)],
  [['text', 'text-2', 'text-3', ...TONED], stacks(DESKS, ['hover'])],
  [['text', 'text-2', ...TONED], stacks(DESKS, ['press', ...WASHES])],
  [['text', 'text-2', 'accent-text', 'danger-text'], stacks([...BUBBLES, 'chosen'])],
  [['text'], stacks(['sheet', 'raised', ...BUBBLES], ['marked'])],
  [['on-accent'], stacks(['accent', 'ok', 'danger', 'danger-hover'])],
  [AVATAR_PRESETS.slice(1).map(({ id }) => `name-${id}`), stacks(DESKS)],
  [['keyword', 'string', 'number', 'name', 'comment'].map((kind) => `syn-${kind}`), stacks(['well'])],
  [['cal-ink'], stacks(['cal-event', 'cal-leave', 'cal-out', 'cal-holiday'])],
]

describe.each(['dark', 'light'])('the %s theme', (theme) => {
  // The check comes as a function, because its colours have to be computed after the theme is set.
  const inTheme = (name: string, faint: () => string[]) =>
    test(name, () => {
      document.documentElement.dataset.theme = theme
      expect(faint()).toEqual([])
    })

  inTheme('every ink can be read on the surfaces it is meant for', () =>
    PAIRS.flatMap(([inks, grounds]) => tooFaint(inks.map(token), grounds)),
  )

  inTheme('a main button can be read from end to end', () => {
    const ends = ['brand', 'brand-hover'].flatMap((name) => stopsOf(token(name)).map((stop) => [stop]))
    // Two gradients with two stops each. Without this count, a gradient in which no rgb() stop is
    // found would pass with nothing compared.
    expect(ends).toHaveLength(4)
    return tooFaint([token('on-accent')], ends)
  })

  inTheme('a sender’s name can be read in any hue', () => {
    // Hues from 0 to 348 degrees in steps of 12.
    const inks = Array.from({ length: 30 }, (_, step) => `oklch(var(--sender-l) var(--sender-c) ${step * 12})`)
    return tooFaint(inks, stacks(['sheet', ...BUBBLES]))
  })

  inTheme('the focus ring stands out from every surface', () => tooFaint([token('focus')], stacks(SURFACES), 3))
})

test('an avatar’s letter can be read in the middle of any colour', () => {
  const automatic = Array.from({ length: 3000 }, (_, seed) => autoAvatarGrad(String(seed)))
  const faint = [...new Set([...AVATAR_PRESETS.slice(1).map(({ grad }) => grad), ...automatic])].flatMap((grad) => {
    const ink = token(isDeepGrad(grad) ? 'avatar-ink-deep' : 'avatar-ink')
    // With two stops, color-mix takes half of each, which is the colour at the middle of the
    // gradient.
    return tooFaint([ink], [[`color-mix(in srgb, ${stopsOf(grad).join(', ')})`]]).map((line) => `${grad}: ${line}`)
  })
  expect(faint).toEqual([])
})
