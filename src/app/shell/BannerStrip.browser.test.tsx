import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { createStore, useStore } from '../../ground/state/store.ts'
import { Banner } from '../../ground/ui/controls/index.ts'
import { drawPage } from '../../ground/ui/overlay/test-page.tsx'
import { BannerStrip } from './BannerStrip.tsx'

const isLost = createStore(false)
const Page = () => (
  <>
    <BannerStrip>{useStore(isLost) && <Banner>No connection</Banner>}</BannerStrip>
    <button type="button">Call Ada</button>
  </>
)

test('a banner is shown at once, and moves the page when the mouse rests', async () => {
  await drawPage(<Page />)
  const placeOf = () => page.getByRole('button').element().getBoundingClientRect().y
  const before = placeOf()
  for (const lost of [true, false]) {
    window.dispatchEvent(new PointerEvent('pointermove'))
    await new Promise((resolve) => setTimeout(resolve, 100))
    const held = placeOf()
    isLost.set(lost)
    await expect.poll(() => page.getByText('No connection').elements().length).toBe(lost ? 1 : 0)
    expect(placeOf()).toBe(held)
    await expect.poll(placeOf).not.toBe(held)
  }
  expect(placeOf()).toBe(before)
})
