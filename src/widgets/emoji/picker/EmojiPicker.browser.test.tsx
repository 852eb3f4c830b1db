/*
 * Drives the emoji picker in a real browser, by keyboard, pointer and scrolling, inside the
 * popover that hosts it. `drawPicker` opens it and returns the spy that receives the picks; the
 * small helpers read the current state from the document at each call. Focus and scrolling settle
 * a little later than the input that causes them, so many checks poll.
 */
import { screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { bumpEmojiUsage, topEmoji } from '../../../ground/prefs/index.ts'
import {
  drawPage,
  expectOpen,
  focusAfter,
  focusedName,
  PopoverButton,
  press,
} from '../../../ground/ui/overlay/test-page.tsx'
import { EmojiPicker } from './EmojiPicker.tsx'

async function open() {
  await press('Open Emoji')
  // The popover moves the focus into the search field. The tests type right after this, so they
  // must wait for it.
  await expect.poll(focusedName).toBe('Search emoji')
}

async function drawPicker() {
  const onPick = vi.fn()
  await drawPage(
    <PopoverButton name="Emoji" placement="bottom-start">
      <EmojiPicker onPick={onPick} />
    </PopoverButton>,
  )
  await open()
  return onPick
}

const button = (name: string) => page.getByRole('button', { name, exact: true })
/**
 * Usually one tab, but a list, so that a search, which presses none, can be checked as well.
 */
const pressedTabs = () => [...document.querySelectorAll('[aria-pressed="true"]')].map((tab) => tab.ariaLabel)
const cells = () => [...document.querySelectorAll('[data-cells] button')]
/**
 * The scrolling element, found from the first cell: two levels above its `data-cells` element. A
 * change to the nesting has to be followed here.
 */
const list = () => cells()[0]?.closest('[data-cells]')?.parentElement?.parentElement ?? expect.unreachable()
/**
 * 0 when the header is at the top edge of the list, negative once it has scrolled past.
 */
const offsetOf = (header: string) =>
  screen.getByText(header).getBoundingClientRect().top - list().getBoundingClientRect().top

test('by keyboard alone: a tone, a search and a pick; the use counts for the plain emoji', async () => {
  const onPick = await drawPicker()
  await userEvent.keyboard('{Tab}{Enter}')
  await expect.poll(focusedName).toContain('Default')
  // Up from the first tone wraps around to the last, which is Dark.
  await userEvent.keyboard('{ArrowUp}{Enter}')
  await expect.poll(focusedName).toBe('Skin tone: Dark')

  // Back to the search field. The space typed before the word is left out of the query, as the
  // heading shows.
  await userEvent.keyboard('{Shift>}{Tab}{/Shift} thumbs')
  expect(screen.getByText('Results for “thumbs”')).toBeTruthy()
  expect(pressedTabs()).toEqual([])
  expect(await focusAfter('{ArrowDown}', '{ArrowRight}', '{ArrowUp}', '{ArrowDown}')).toEqual([
    '+1',
    '-1',
    'Search emoji',
    '+1',
  ])
  await userEvent.keyboard('{Enter}')
  // The host gets the emoji with its tone, while the count goes to the one without, so that tones
  // don't split it.
  expect(onPick.mock.calls).toEqual([['👍🏿']])
  expect(topEmoji(9)).toEqual(['👍'])
})

test('Tab leads from the tabs to the section that was chosen, and arrows go on past the rows first drawn', async () => {
  await drawPicker()
  screen.getByRole('button', { name: 'Flags' }).focus()
  expect(await focusAfter('{Enter}', '{Tab}', '{Tab}')).toEqual(['Flags', 'checkered_flag', 'triangular_flag_on_post'])

  const drawnAtFirst = cells()
  // Twenty rows down is past what was drawn at first, so the focus can only get there if rows are
  // added on the way.
  for (let row = 0; row < 20; row++) await userEvent.keyboard('{ArrowDown}')
  expect(cells()).toContain(document.activeElement)
  expect(drawnAtFirst).not.toContain(document.activeElement)
  // Fewer than 26 rows of eight, 208 buttons, are in the document even now: the list doesn't keep
  // growing as the focus moves.
  expect(cells().length).toBeLessThan(26 * 8)
})

test('Escape closes the tone menu first, and the picker next', async () => {
  await drawPicker()
  await button('Skin tone: Default').click()
  // The tone menu is a popover within the picker's, so both are open, and one Escape may close
  // only the inner one.
  await expectOpen('Emoji', 'Skin tone')
  await userEvent.keyboard('{Escape}')
  await expectOpen('Emoji')
  await userEvent.keyboard('{Escape}')
  await expectOpen()
})

test('a tab ends a search and lands on its section; scrolling moves the pressed tab; the search keeps the focus', async () => {
  await drawPicker()
  expect(pressedTabs()).toEqual(['Smileys & emotion'])
  // Leaves no results, so the click on a tab has to bring the sections back before it can scroll
  // to one.
  await userEvent.keyboard('qqq')
  expect(screen.getByRole('status').textContent).toBe('No emoji found.')

  await button('Food & drink').click()
  await expect.poll(() => offsetOf('Food & drink')).toBe(0)
  expect([pressedTabs(), focusedName()]).toEqual([['Food & drink'], 'Search emoji'])
  // Five pixels above the header the section before it counts as current; one pixel back, at four,
  // the new one does.
  list().scrollTop -= 5
  await expect.poll(pressedTabs).toEqual(['Animals & nature'])
  list().scrollTop += 1
  await expect.poll(pressedTabs).toEqual(['Food & drink'])

  await userEvent.keyboard('a')
  // The list was scrolled far down, and a new search has to start at its top.
  expect(offsetOf('Results for “a”')).toBe(0)
})

test('the most used come first, and keep their order until the next opening', async () => {
  // Two uses against one put the party popper ahead. `gone` is counted too but is no emoji, and
  // must not take up a cell.
  for (const emoji of ['🎉', '🎉', '⛵', 'gone']) bumpEmojiUsage(emoji, 1)
  await drawPicker()
  const firstThree = () =>
    cells()
      .slice(0, 3)
      .map((cell) => cell.ariaLabel)
  expect(pressedTabs()).toEqual(['Frequently used'])
  await button('boat').click()
  // The pick makes it two each, but the cells stay put under the pointer. The next opening sorts
  // again, and the boat, used last, comes first.
  expect(firstThree()).toEqual(['tada', 'boat', 'grinning'])

  await userEvent.keyboard('{Escape}')
  await open()
  expect(firstThree()).toEqual(['boat', 'tada', 'grinning'])
})

test('in a narrow window the cells shrink and stay eight in a row', async () => {
  await drawPicker()
  const firstRow = () => cells()[0]?.parentElement ?? expect.unreachable()
  const before = firstRow().offsetHeight
  await page.viewport(260, 540)
  // The height stands in for the size of a cell, which must shrink with the width rather than let
  // the row wrap.
  await expect.poll(() => firstRow().offsetHeight).toBeLessThan(before)
  expect(firstRow().childElementCount).toBe(8)
})
