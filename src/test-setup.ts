import { cleanup } from '@testing-library/react'
import { afterEach } from 'vitest'

// happy-dom has no idle callbacks.
window.requestIdleCallback ??= () => 0
window.cancelIdleCallback ??= () => {}

afterEach(() => {
  cleanup()
  localStorage.clear()
  delete window.palvorin
})
