import { screen } from '@testing-library/react'
import type { ReactNode } from 'react'
import { beforeAll, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { CH } from '../../../bridge/channels.ts'
import { drawPage } from '../../ground/ui/overlay/test-page.tsx'
import { playMain } from '../../test-bridge.ts'
import { loadAnimationData, loadAnimationPlayer } from './animations.ts'
import { AnimatedEmoji, Emoji } from './index.ts'
import { reduceMotion } from './test-motion.ts'

beforeAll(async () => void (await loadAnimationPlayer()), 60_000)

const readShipped = async (name: string) => (await fetch(`/resources/emoji-anim/${name}.json`)).text()

/** Documents are kept for the life of the page, so each test has emoji of its own. */
function serveAnimations(read: (name: string) => Promise<string | null> = readShipped) {
  const main = playMain()
  main.serve(CH.emoji.anim, read)
  return () => main.calls(CH.emoji.anim).flat()
}

const emojiAt = (index: number) => document.querySelectorAll('.emoji-anim')[index] ?? expect.unreachable()
const shows = (index: number) => [...emojiAt(index).querySelectorAll('svg, img')].map(({ localName }) => localName)
const expectShown = (index: number, what: 'svg' | 'img') => expect.poll(() => shows(index)).toEqual([what])
const pose = () => emojiAt(0).querySelector('g > image')?.parentElement?.getAttribute('transform')

const pageWith = (content: ReactNode) => (
  <>
    <p style={{ height: 100 }}>elsewhere</p>
    <div className="jumbo-lg">{content}</div>
  </>
)

async function drawEmoji(content: ReactNode) {
  const drawn = await drawPage(pageWith(content))
  await userEvent.hover(screen.getByText('elsewhere'))
  return drawn
}

test('a large emoji plays once without moving the line, then loops under the pointer; two share one read', async () => {
  const reads = serveAnimations()
  const { rerender } = await drawEmoji(null)
  // Watched, not polled: on a busy machine the whole play may pass between two looks.
  const states: string[] = []
  const boxes = new Set<string>()
  const watcher = new MutationObserver(() => {
    const shown = [...emojiAt(0).querySelectorAll('svg, img')].find((one) => one.checkVisibility())
    if (shown && shown.localName !== states.at(-1)) states.push(shown.localName)
    if (shown) boxes.add(JSON.stringify([shown.getBoundingClientRect(), emojiAt(1).getBoundingClientRect().x]))
  })
  watcher.observe(document.body, { childList: true, subtree: true })
  rerender(pageWith([<AnimatedEmoji key="a" char="👋🏽" />, <AnimatedEmoji key="b" char="👋🏽" />]))
  await expect.poll(() => states).toEqual(['img', 'svg', 'img'])
  watcher.disconnect()
  expect([...boxes]).toHaveLength(1)

  await userEvent.hover(emojiAt(0))
  await expect.poll(pose).toBeTruthy()
  const first = pose()
  await expect.poll(pose).not.toBe(first)
  await userEvent.hover(screen.getByText('elsewhere'))
  await expectShown(0, 'img')
  expect(reads()).toEqual(['1f44b-1f3fd'])
})

test('reduced motion stops a play at once, and nothing is read for an emoji that stays still', async () => {
  const reads = serveAnimations()
  const { unmount } = await drawEmoji([
    <AnimatedEmoji key="hovered" char="🎉" trigger="hover" />,
    <AnimatedEmoji key="left alone" char="🐢" trigger="hover" />,
    <AnimatedEmoji key="has none" char="🇳🇱" />,
  ])
  await userEvent.hover(emojiAt(0))
  await expectShown(0, 'svg')
  expect(emojiAt(0).textContent).toBe('🎉') // what is copied meanwhile
  await reduceMotion()
  await expectShown(0, 'img')

  unmount()
  await drawEmoji(<AnimatedEmoji char="😂" />)
  await userEvent.hover(emojiAt(0))
  expect(shows(0)).toEqual(['img'])
  expect(reads()).toEqual(['1f389'])
})

test('a document that arrives after the pointer has left starts nothing', async () => {
  const answer = playMain().hold(CH.emoji.anim)
  await drawEmoji(<AnimatedEmoji char="🔥" trigger="hover" />)
  await userEvent.hover(emojiAt(0))
  await userEvent.hover(screen.getByText('elsewhere'))
  answer(await readShipped('1f525'))
  await Promise.all([loadAnimationData('1f525'), loadAnimationPlayer()])
  await new Promise(requestAnimationFrame)
  expect(shows(0)).toEqual(['img'])
})

test('a failed read is tried again, and a missing document is not', async () => {
  const reads = serveAnimations(vi.fn().mockResolvedValueOnce('{ torn').mockResolvedValue(null))
  await expect(loadAnimationData('1f600')).rejects.toThrow()
  expect([await loadAnimationData('1f600'), await loadAnimationData('1f600')]).toEqual([null, null])
  expect(reads()).toHaveLength(2)
})

test('an emoji without a picture is drawn as text', async () => {
  const { container } = await drawPage(<Emoji char={'\u{1faff}'} />)
  await expect.poll(() => container.innerHTML).toBe('\u{1faff}')
})
