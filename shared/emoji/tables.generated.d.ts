// What scripts/assets.mjs writes for the rules that every message needs. The catalogue is apart, and loads later.

/** The first code point of every emoji in the catalogue, each once. */
export declare const FIRST_CODE_POINTS: string
/** Each emoji that takes a skin tone, and its form in the lightest one. */
export declare const LIGHT_FORMS: readonly (readonly [base: string, light: string])[]
/** The documents in `resources/emoji-anim`, in ascending order. */
export declare const ANIMATED_NAMES: readonly string[]
