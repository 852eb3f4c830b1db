import { render, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { cdp } from 'vitest/browser'

const speak = (locale: string) => cdp().send('Emulation.setLocaleOverride', { locale })

afterEach(() => speak(''))

test('in a language with another calendar, the months are still those of the year, and the weekdays differ', async () => {
  await speak('ar-SA-u-nu-latn')
  const { YearView } = await import('./YearView.tsx') // some names are read as the modules load
  render(<YearView year={2026} todayKey="2026-03-02" allDay={[]} events={[]} onOpenDay={() => {}} />)
  const march = screen.getByRole('region', { name: 'مارس' })
  expect([...march.querySelectorAll('span')].map((head) => head.textContent)).toEqual([
    'ن',
    'ث',
    'ر',
    'خ',
    'ج',
    'س',
    'ح',
  ])
  expect(screen.getByRole('button', { current: 'date' }).ariaLabel).toMatch(/^2 مارس 2026/)
})
