import { useEffect, useState } from 'react'
import { captureKey, isHoldAction, type KeybindAction, type Keybinds } from '../../../../domains/keybinds/index.ts'
import { listen, useBackLayer } from '../../../../ground/ui/overlay/index.ts'
import { KeybindRow } from './KeybindRow.tsx'

/** Returns the function that draws an action's row. At most one of the rows waits for a key. */
export function useKeyCapture({ prefs, setBinding, suspendShortcuts }: Keybinds) {
  const [capturing, setCapturing] = useState<KeybindAction | null>(null)
  const { inputMode } = prefs
  useBackLayer(capturing !== null, 'block', null)

  useEffect(() => {
    if (!capturing) return
    suspendShortcuts(true)
    return () => suspendShortcuts(false)
  }, [capturing, suspendShortcuts])

  useEffect(() => {
    if (!capturing) return
    const singleKey = capturing === 'pushToTalk' || isHoldAction(capturing, inputMode)
    const take = (event: KeyboardEvent) => {
      event.preventDefault()
      event.stopImmediatePropagation()
      // The Enter that started the capture may still be held down.
      if (event.repeat) return
      if (event.code === 'Escape') return setCapturing(null)
      const binding = captureKey(event, !singleKey)
      if (!binding) return
      setBinding(capturing, binding)
      setCapturing(null)
    }
    return listen(window, 'keydown', take, true)
  }, [capturing, inputMode, setBinding])

  return (action: KeybindAction, label: string, hint?: string) => (
    <KeybindRow
      key={action}
      id={`keybind.${action}`}
      label={label}
      hint={hint}
      keyLabel={prefs.bindings[action]?.label}
      capturing={capturing === action}
      onCapture={(on) => setCapturing(on ? action : null)}
      onClear={() => setBinding(action, null)}
    />
  )
}
