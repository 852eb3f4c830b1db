/** Each channel from 0 to 255. */
export type Rgb = [red: number, green: number, blue: number]

export const MIN_CONTRAST = 4.5

function luminance([red, green, blue]: Rgb): number {
  const linear = (channel: number) => (channel <= 10 ? channel / 255 / 12.92 : ((channel / 255 + 0.055) / 1.055) ** 2.4)
  return 0.2126 * linear(red) + 0.7152 * linear(green) + 0.0722 * linear(blue)
}

/** As WCAG defines it: from 1 for the same colour to 21 for black and white. */
export function contrast(one: Rgb, other: Rgb): number {
  const ratio = (luminance(one) + 0.05) / (luminance(other) + 0.05)
  return Math.max(ratio, 1 / ratio)
}

export function over(ground: Rgb, ink: Rgb, opacity: number): Rgb {
  const mix = (channel: 0 | 1 | 2) => ink[channel] * opacity + ground[channel] * (1 - opacity)
  return [mix(0), mix(1), mix(2)]
}
