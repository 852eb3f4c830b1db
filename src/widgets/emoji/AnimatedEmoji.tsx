/*
 * Draws an emoji as a still picture and puts its Lottie animation in the picture's place while
 * that plays. The component works out from the trigger, the pointer and the reduced-motion setting
 * whether to play, and an effect turns that into a call of `play`. The function that `play`
 * returns is the effect's cleanup, so a change of emoji or mode ends the old run before the next
 * begins. `play` reports back through `onStart` and `onEnd`, which set the state that the next
 * render reads.
 */
import type { AnimationItem } from 'lottie-web'
import { memo, useEffect, useRef, useState } from 'react'
import { animatedEmojiStopFrame, hasAnimatedEmoji, twemojiFilename } from '../../../shared/emoji/files.ts'
import { classNames } from '../../ground/ui/controls/index.ts'
import { loadAnimationData, loadAnimationPlayer } from './animations.ts'
import { Emoji, type EmojiProps } from './Emoji.tsx'
import { useReducedMotion } from './reduced-motion.ts'

interface Play {
  once: boolean
  onStart(): void
  onEnd(): void
}

/** Returns the function that stops the play, or keeps it from starting. */
function play(container: Element, char: string, { once, onStart, onEnd }: Play): () => void {
  let cancelled = false
  let animation: AnimationItem | undefined

  async function start() {
    const [player, animationData] = await Promise.all([loadAnimationPlayer(), loadAnimationData(twemojiFilename(char))])
    // The pointer may have left, or the emoji changed, during the load. There is then no animation
    // yet to destroy, so this flag alone keeps it from starting.
    if (cancelled || !animationData) return
    // With a stop of 0 no segment is set, and the animation runs its full length.
    const stop = once ? animatedEmojiStopFrame(animationData) : 0
    animation = player.loadAnimation({
      container,
      animationData,
      renderer: 'svg',
      loop: !once,
      autoplay: true,
      initialSegment: stop ? [0, stop] : undefined,
    })
    if (once) animation.addEventListener('complete', onEnd)
    onStart()
  }
  // The error isn't logged, since it would name an emoji that someone wrote.
  start().catch(() => console.warn('[emoji] could not load an animation'))

  return () => {
    cancelled = true
    animation?.destroy()
  }
}

interface AnimatedEmojiProps extends EmojiProps {
  /** Either way it loops under the pointer; `auto` also plays once when it is shown. */
  trigger?: 'auto' | 'hover'
}

/** The still picture, replaced by its animation while that plays. */
export const AnimatedEmoji = memo(function AnimatedEmoji(props: AnimatedEmojiProps) {
  const { char, className, trigger = 'auto', lazy } = props
  const box = useRef<HTMLSpanElement>(null)
  const [hovered, setHovered] = useState(false)
  const [playing, setPlaying] = useState(false)
  // Holds the emoji that ended and not a flag, so a new `char` in the same place plays once again.
  const [finished, setFinished] = useState<string>()
  const reducedMotion = useReducedMotion()
  const once = trigger === 'auto' && finished !== char
  // If the pointer is still over the emoji when the single play ends, `once` turns false while
  // this stays true, and the effect runs again with a loop.
  const active = (once || hovered) && !reducedMotion && hasAnimatedEmoji(char)

  useEffect(() => {
    if (!active || !box.current) return
    const stop = play(box.current, char, { once, onStart: () => setPlaying(true), onEnd: () => setFinished(char) })
    return () => {
      stop()
      setPlaying(false)
    }
  }, [active, once, char])

  // `playing` is reset only in the effect's cleanup, after the render, so `active` is needed here
  // to bring the still picture back at once.
  const showsAnimation = active && playing
  return (
    <span
      className={classNames('emoji-anim', className)}
      role="img"
      aria-label={char}
      onPointerEnter={() => setHovered(true)}
      onPointerLeave={() => setHovered(false)}
    >
      <span ref={box} className="emoji-anim-canvas" aria-hidden hidden={!showsAnimation} />
      {showsAnimation ? <span className="emoji-anim-text">{char}</span> : <Emoji char={char} lazy={lazy} />}
    </span>
  )
})
