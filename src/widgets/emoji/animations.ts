// Each animation document, and the player itself, is loaded on first use. A failed load is tried again on the next.
import type { LottiePlayer } from 'lottie-web'

const animDataCache = new Map<string, Promise<unknown>>()
let player: Promise<LottiePlayer> | undefined

async function readAnimationText(name: string): Promise<string | null> {
  if (window.palvorin) return window.palvorin.emoji.readAnim(name)
  const response = await fetch(`./emoji-anim/${name}.json`)
  return response.ok ? response.text() : null
}

/** The parsed document, or null when there is none of that name. */
export function loadAnimationData(name: string): Promise<unknown> {
  const held = animDataCache.get(name)
  if (held) return held
  const read = readAnimationText(name).then((text): unknown => (text ? JSON.parse(text) : null))
  animDataCache.set(name, read)
  read.catch(() => animDataCache.delete(name))
  return read
}

export function loadAnimationPlayer(): Promise<LottiePlayer> {
  // The light player evaluates no expressions, which the page's security policy would refuse.
  player ??= import('lottie-web/build/player/lottie_light.js').then(
    (module) => module.default,
    (error: unknown) => {
      player = undefined
      throw error
    },
  )
  return player
}
