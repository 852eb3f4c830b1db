// What scripts/assets.mjs writes: every emoji in its base form, in the standard's order.

export declare const GENERATED_EMOJI: readonly (readonly [
  char: string,
  category: string,
  names: readonly [string, ...string[]],
  keywords: readonly string[],
])[]
