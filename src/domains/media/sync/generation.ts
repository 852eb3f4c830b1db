/** Lets work that had to wait find out that its connection or its sign-in has ended meanwhile. */
export function createGeneration() {
  let current = 0
  return {
    next: () => void current++,
    /** Returns a function that tells whether `next` was called since. */
    watch() {
      const begun = current
      return () => current !== begun
    },
  }
}
