import { beforeAll } from 'vitest'
import { userEvent } from 'vitest/browser'

// The pointer stays where the file before left it, and would hover whatever is drawn there.
beforeAll(() => userEvent.hover(document.documentElement, { position: { x: 0, y: 0 }, force: true }))
