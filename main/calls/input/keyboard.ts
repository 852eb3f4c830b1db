import type { InputCap } from '../../../native/contract.ts'
import { holds, isModifierVk, movesForeground, VK_ESCAPE, VK_TAB } from './key-guard.ts'

const MODIFIER_VKS = [16, 17, 18, 160, 161, 162, 163, 164, 165, 91, 92]

/** The keys that the gate has pressed. It releases no others: the presenter may be holding those. */
export function createKeyboard(onForegroundMoved: () => void) {
  const heldVks = new Set<number>()
  /** Modifiers that were tapped. Sticky Keys adds such a tap to the next key, so they count as held. */
  const modLatch = new Set<number>()
  /** Held modifiers with no other key since their press. */
  const unusedModifiers = new Set<number>()
  let altSwitched = false

  const held = () => new Set([...heldVks, ...modLatch])

  function spendModifiers() {
    modLatch.clear()
    unusedModifiers.clear()
  }

  return {
    keys: () => ({ held: held(), pressed: heldVks }),

    press(cap: InputCap, vk: number, ext: boolean) {
      const before = held()
      if (holds(before, 'alt') && (vk === VK_TAB || vk === VK_ESCAPE)) altSwitched = true
      if (cap.keyEvent(vk, true, ext) > 0) {
        heldVks.add(vk)
        if (isModifierVk(vk)) unusedModifiers.add(vk)
        else spendModifiers()
      }
      if (movesForeground(vk, true, before)) onForegroundMoved()
    },

    release(cap: InputCap, vk: number, ext: boolean) {
      if (!heldVks.delete(vk)) return
      cap.keyEvent(vk, false, ext)
      if (movesForeground(vk, false, heldVks, altSwitched)) onForegroundMoved()
      if (!holds(heldVks, 'alt')) altSwitched = false
      if (unusedModifiers.delete(vk)) modLatch.add(vk)
    },

    type(cap: InputCap, codePoint: number) {
      cap.keyUnicodeChar(codePoint)
      spendModifiers()
    },

    releaseAll(cap: InputCap) {
      for (const vk of [...heldVks, ...MODIFIER_VKS]) cap.keyEvent(vk, false, false)
      heldVks.clear()
      spendModifiers()
      altSwitched = false
    },
  }
}
