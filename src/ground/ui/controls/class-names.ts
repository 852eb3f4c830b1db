/** Joins the names that apply. Returns undefined when none does, so that the element gets no class attribute. */
export const classNames = (...names: (string | false | null | undefined)[]): string | undefined =>
  names.filter(Boolean).join(' ') || undefined
