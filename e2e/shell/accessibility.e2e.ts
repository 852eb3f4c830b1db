import type { Page } from 'playwright'
import { test } from 'vitest'
import { composer, composerFrame, expect } from '../support/index.ts'
import { mirelWithFriends, openIlvo } from '../support/scenes.ts'

const ROW_TOOLS = ['Reply to this message', 'Add reaction', 'Pin message', 'More actions']
const HOME_STOPS = [
  ...['Record a video note', 'Formatting', 'Emoji', 'Record a voice note'],
  ...['Back to Friends', 'Minimize', 'Maximize', 'Close'],
  ...['Sidebar', 'Direct Messages', 'Add a community'],
  ...['Friends', 'Calendar', 'Start a new group', 'Ilvo', "View Ilvo's profile", 'Saskia', "View Saskia's profile"],
  ...['Mirel', 'Search all messages', 'Settings', 'Resize sidebar'],
  ...["View Ilvo's profile", 'Search this conversation', 'Mute notifications for Ilvo', 'Media gallery'],
  ...['Pinned messages', 'Call Ilvo', 'Video call Ilvo', 'Start a secret chat', 'Start a group with Ilvo'],
  ...['Close conversation', 'the last row', 'Ilvo', 'You', ...ROW_TOOLS, 'Attach a file', 'Message Ilvo'],
]

/** Runs in the page: the focused control's name, and whether a ring shows on it or on the box around the composer. */
function focusedStop(composerFrame: Element) {
  const control = document.activeElement
  if (!(control instanceof HTMLElement) || control === document.body) return null
  const ringed = control.ariaLabel === 'Message Ilvo' ? composerFrame : control
  const { outlineStyle, outlineWidth } = getComputedStyle(ringed)
  const name = control.ariaLabel ?? (control.querySelector('.name, .grow, b') ?? control).textContent
  return {
    name: control.matches('article') ? 'the last row' : name,
    shown: control.checkVisibility({ opacityProperty: true }) && outlineStyle !== 'none' && outlineWidth === '2px',
  }
}

/** Once round with Tab from the composer, which has the focus in a conversation just opened. */
async function tabStops(page: Page) {
  const stops = []
  do {
    await page.keyboard.press('Tab')
    stops.push(await composerFrame(page).evaluate(focusedStop))
  } while (stops.length < 60 && stops.at(-1)?.name !== 'Message Ilvo')
  return stops.filter((stop) => stop !== null)
}

test.each(['none', 'active'] as const)(
  'Tab walks the home, ring in sight (forced colours: %s)',
  async (forcedColors) => {
    const { page } = await mirelWithFriends()
    await page.emulateMedia({ forcedColors })
    await openIlvo(page)
    await expect(composer(page)).toBeFocused()

    const stops = await tabStops(page)
    expect(stops.filter(({ shown }) => !shown)).toEqual([])
    expect(stops.map(({ name }) => name)).toEqual(HOME_STOPS)
  },
)
