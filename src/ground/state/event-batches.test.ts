import { expect, test } from 'vitest'
import { createEventBatches } from './event-batches.ts'

test('a flood is handled in order, in a few short tasks, and a failure strands nothing behind it', () => {
  const tasks: (() => void)[] = []
  const handled: number[] = []
  const add = createEventBatches(
    (task) => tasks.push(task),
    () => handled.length * 7,
  )
  for (const n of [1, 2, 3, 4, 5, 6]) {
    add(() => {
      handled.push(n)
      if (n === 4) throw new Error('a bad frame')
    })
  }

  expect([handled, tasks.length]).toEqual([[], 1])
  tasks.shift()?.()
  expect(handled).toEqual([1, 2, 3])
  expect(tasks.shift()).toThrow('a bad frame')
  tasks.shift()?.()
  expect([handled, tasks]).toEqual([[1, 2, 3, 4, 5, 6], []])
})
