import { cleanup, configure } from '@testing-library/react'
import { afterEach } from 'vitest'

// happy-dom has no idle callbacks.
window.requestIdleCallback ??= () => 0
window.cancelIdleCallback ??= () => {}

configure({ asyncUtilTimeout: 40_000 }) // a lazy screen is compiled at its first use

afterEach(() => {
  cleanup()
  localStorage.clear()
  delete window.palvorin
})
