import { createContext } from 'react'

/** In the foot of the dialog around a form: the form's lines and buttons stand there, beside the dialog's own button. */
export const FootPlace = createContext<HTMLElement | null>(null)
