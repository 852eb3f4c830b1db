/** Tasks under one key run one after the other, whatever the outcome of each. */
export class Turns {
  readonly #tails = new Map<string, Promise<unknown>>()

  take<Result>(key: string, task: () => Promise<Result>): Promise<Result> {
    const result = Promise.resolve(this.#tails.get(key)).then(task)
    const leave = () => this.#tails.get(key) === tail && this.#tails.delete(key)
    const tail: Promise<unknown> = result.then(leave, leave)
    this.#tails.set(key, tail)
    return result
  }
}
