import { errorText } from '../../../../shared/errors.ts'

/** A part of the slice that most sign-ins never need. Its code loads with the first frame for it. */
export function onFirstUse<Part>(load: () => Promise<Part>) {
  let part: Part | undefined
  let loading = false
  const calls: ((part: Part) => void)[] = []

  async function start() {
    loading = true
    try {
      part = await load()
      for (const call of calls.splice(0)) call(part)
    } catch (error) {
      calls.length = 0
      console.warn('[media] could not load:', errorText(error))
    }
    loading = false
  }

  return {
    run(call: (part: Part) => void) {
      if (part) return call(part)
      calls.push(call)
      if (!loading) void start()
    },
    /** For the end of a connection: the calls that still wait for the code end with it. */
    interrupt(call: (part: Part) => void) {
      calls.length = 0
      if (part) call(part)
    },
  }
}
