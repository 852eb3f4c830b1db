/*
 * Runs the appearance hooks against the real root element and checks what ends up on it: the theme
 * attribute, the chat attributes and the style variables. The root is shared by the tests, so its
 * attributes are wiped after each one.
 */
import { act, renderHook } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import type { UserRecord } from '../../../shared/frames/index.ts'
import { autoAvatarGrad, avatarGrad } from '../../ground/ui/identity/index.ts'
import { useAvatarAccentSync } from './use-avatar-accent-sync.ts'
import { useChatAppearance } from './use-chat-appearance.ts'
import { useTheme } from './use-theme.ts'

const root = document.documentElement

afterEach(() => {
  vi.unstubAllGlobals()
  // getAttributeNames returns a separate array, so removing attributes inside the loop skips none.
  // The inline style variables go with the style attribute.
  for (const name of root.getAttributeNames()) root.removeAttribute(name)
})

test('the theme follows the system until the person picks one', () => {
  // Stands in for the system's media query: matches is true for light, and the change event makes
  // the hook read it again.
  const system = Object.assign(new EventTarget(), { matches: true })
  vi.stubGlobal('matchMedia', () => system)
  const turnSystem = (light: boolean) => Object.assign(system, { matches: light }).dispatchEvent(new Event('change'))
  const { result } = renderHook(useTheme)
  expect(root.dataset.theme).toBe('light')
  turnSystem(false)
  expect(root.dataset.theme).toBe('dark')

  act(() => result.current.setTheme('dark'))
  // The system turns light after the pick, yet dark must stay.
  turnSystem(true)
  expect(root.dataset.theme).toBe('dark')
})

test('a reset of the chat appearance leaves nothing on the page or in the store', () => {
  const { result } = renderHook(useChatAppearance)
  act(() => result.current.set({ layout: 'sides', coloredNames: true, density: 'roomy', ownTint: '#2bb673' }))
  // Only values that differ from the defaults appear, so the untouched alignment has no attribute.
  // Density and tint go into style variables instead.
  expect({ ...root.dataset }).toEqual({ chatLayout: 'sides', chatNames: 'colored' })
  expect(root.style.getPropertyValue('--msg-cluster-gap')).toBe('22px')
  expect(result.current.isCustomized).toBe(true)

  act(() => result.current.reset())
  expect([{ ...root.dataset }, root.style.length]).toEqual([{}, 0])
  // A second, freshly mounted hook shows that the reset reached the stored settings and not just
  // the first hook's state.
  expect(renderHook(useChatAppearance).result.current.isCustomized).toBe(false)
})

test("the server's accent is taken without an echo, a pick is sent, and the next person inherits neither", () => {
  const sent = vi.fn()
  const person = (id: string, avatarAccent?: string): UserRecord => ({
    id,
    username: '',
    displayName: '',
    avatarAccent,
  })
  const shown = () => root.style.getPropertyValue('--avatar-accent')
  const { result, rerender } = renderHook(
    (self: UserRecord) => {
      const theme = useTheme()
      useAvatarAccentSync({ self, theme, setGatewayAccent: sent })
      return theme
    },
    { initialProps: person('a', 'rose') },
  )
  expect(shown()).toBe(avatarGrad('rose'))

  act(() => result.current.setAvatarAccent('mint'))
  // The server's record still says 'rose' here, and that older value must not undo the pick. The
  // single call with 'mint' also proves that taking 'rose' at the start sent nothing back.
  rerender(person('a', 'rose'))
  expect([shown(), sent.mock.calls]).toEqual([avatarGrad('mint'), [['mint']]])

  // Person b has no accent, so the colour is derived from the id and not left over from a.
  rerender(person('b'))
  expect(shown()).toBe(autoAvatarGrad('b'))
  // Back to a, the server's 'rose' applies, not the earlier local 'mint'.
  rerender(person('a', 'rose'))
  expect(shown()).toBe(avatarGrad('rose'))
})
