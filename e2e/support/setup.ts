import { afterAll, beforeEach } from 'vitest'
import { openScope, testimonies } from './lifetime.ts'
import { healServices } from './service.ts'

afterAll(openScope())

beforeEach(({ task }) => {
  const closeScope = openScope()
  return () => {
    if (task.result?.state === 'fail') for (const testimony of testimonies()) console.error(testimony)
    return closeScope().finally(healServices)
  }
})
