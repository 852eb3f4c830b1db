import type { CSSProperties } from 'react'

type Variables = Record<`--${string}`, string | number | undefined>

/** Custom properties as a `style`, which React sets but its types don't know. */
export const styleVariables = (variables: Variables): CSSProperties & Variables => variables
