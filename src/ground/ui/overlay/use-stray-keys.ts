import type { KeyboardEvent } from 'react'
import { useOnce } from '../../state/store.ts'
import { isReservedKeybindCode } from './reserved-keys.ts'
import { refusingStrayKeys } from './stray-keys.ts'

/**
 * For a bar of buttons. Who has pressed one and writes on, though no field takes it, would press it again with each blank.
 * Menus that open from there take their own keys.
 */
export function useStrayKeys() {
  const refuseStray = useOnce(refusingStrayKeys)
  return {
    onKeyDown(event: KeyboardEvent<Element>) {
      const isInMenu = event.target instanceof Node && !event.currentTarget.contains(event.target)
      if (!isInMenu && !isReservedKeybindCode(event.code)) refuseStray(event) // one talks with the key held
    },
    /** A Tab that leads here from elsewhere is only let go here. It ends what was written before. */
    onKeyUp(event: KeyboardEvent<Element>) {
      if (event.key === 'Tab') refuseStray(event)
    },
  }
}
