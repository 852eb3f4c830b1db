import { afterAll, beforeEach } from 'vitest'
import { endFile, failureLogs, openScope } from './lifetime.ts'
import { healServices } from './service.ts'

afterAll(endFile)

beforeEach(({ task }) => {
  const closeScope = openScope()
  return () => {
    const failed = task.result?.state === 'fail'
    if (failed) for (const failureLog of failureLogs()) console.error(failureLog)
    return closeScope({ failed }).finally(healServices)
  }
})
