const savers = new WeakMap<Element, () => void>()

/** A ref for an element that can save what it shows. */
export const savedBy =
  (save: () => void) =>
  (element: Element | null): void => {
    if (element) savers.set(element, save)
  }

/** Saves what is shown at this element, if that is possible. */
export const saverAt = (element: Element | null): (() => void) | undefined =>
  element ? (savers.get(element) ?? saverAt(element.parentElement)) : undefined
