const REPEATABLE_ATTR = 'data-repeatable'

/** For a control, or what surrounds several: quick clicks and a held key all count, if they began on one like it. */
export const REPEATABLE = { [REPEATABLE_ATTR]: '' }

export const isRepeatable = (...controls: (Element | null)[]): boolean =>
  controls.every((control) => control?.closest(`[${REPEATABLE_ATTR}]`))
