import { act, fireEvent, render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { ConnectionContext } from '../../gateway/connection-context.ts'
import { CONNECTED } from '../../gateway/test-connected.ts'
import { createStore } from '../../state/store.ts'
import { Avatar, avatarGrad, PresenceDot, resolveAvatarGrad, UnreadBadge } from './index.ts'

test.each([
  ['  élan', 'É'],
  ['e\u0301lan', 'E\u0301'],
  ['👨‍👩‍👧 family', '👨‍👩‍👧'],
  ['🇳🇱🇧🇪', '🇳🇱'],
  ['   ', '?'],
])('the avatar of %j shows %s', (name, letters) => {
  expect(render(<Avatar name={name} />).container.textContent).toBe(letters)
})

test('a picture that fails gives way to the letters, until there is another picture', () => {
  const onImgError = vi.fn()
  const ilvo = (url: string) => <Avatar name="Ilvo" avatarUrl={url} onImgError={onImgError} />
  const { container, rerender } = render(ilvo('/avatars/1'))

  fireEvent.error(screen.getByAltText(''))
  rerender(ilvo('/avatars/1'))
  expect(container.textContent).toBe('I')
  expect(onImgError).toHaveBeenCalledOnce()

  rerender(ilvo('/avatars/2'))
  expect(screen.getByAltText('').getAttribute('src')).toMatch(/\/avatars\/2$/)
})

test('a picture that failed is tried again at the next successful connection', () => {
  const connection = createStore(CONNECTED)
  render(
    <ConnectionContext value={connection}>
      <Avatar name="Ilvo" avatarUrl="/avatars/1" />
    </ConnectionContext>,
  )
  const shownWhile = (authed: boolean) => {
    act(() => connection.set({ ...CONNECTED, authed }))
    return screen.queryByAltText('') !== null
  }
  fireEvent.error(screen.getByAltText(''))
  expect([shownWhile(true), shownWhile(false), shownWhile(true)]).toEqual([false, false, true])
})

test('whoever chose no known colour has the one that every other client derives from their id', () => {
  // FNV-1a of "a" is 0xe40c292c, which leaves 340; the second hue wraps around.
  for (const accent of ['default', 'tartan', undefined]) {
    expect(resolveAvatarGrad(accent, 'a')).toBe('linear-gradient(135deg, hsl(340 68% 60%), hsl(6 70% 50%))')
  }
  expect(resolveAvatarGrad('mint', 'a')).toBe(avatarGrad('mint'))
  expect(avatarGrad('tartan')).toBe(avatarGrad('default'))
})

test('only someone online is "on phone", and a dot with a label of its own is silent', () => {
  render(
    <>
      <PresenceDot status="online" mobile />
      <PresenceDot status="away" mobile />
      <PresenceDot status="online" label="Running" />
    </>,
  )
  expect(screen.getAllByRole('img').map((dot) => dot.getAttribute('aria-label'))).toEqual(['Online on phone', 'Away'])
  screen.getByTitle('Running')
})

test.each([
  [{ count: 9 }, '9', '9 unread'],
  [{ count: 10, label: '10 requests' }, '9+', '10 requests'],
  [{ count: 12, mentions: 2 }, '@9+', '12 unread, 2 mention you'],
  [{ count: 3, ariaHidden: true }, '3', undefined],
  [{ count: 0, mentions: 1 }, '', undefined],
  [{}, '', undefined],
])('a badge of %o shows %j', (props, shown, spoken) => {
  expect(render(<UnreadBadge {...props} />).container.textContent).toBe(shown)
  expect(screen.queryByRole('img')?.getAttribute('aria-label')).toBe(spoken)
})
