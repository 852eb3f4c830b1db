import type { ComponentProps } from 'react'
import { Button } from '../../../ground/ui/controls/index.ts'

interface SetButtonProps extends ComponentProps<'button'> {
  write: { busy: boolean; locked: boolean }
}

/**
 * Saves the field before it, and goes away once nothing differs. While it saves, Tab passes over it: whoever types figures
 * down a list presses as many Tabs for each, however late the answer comes.
 */
export function SetButton({ write: { busy, locked }, children, ...button }: SetButtonProps) {
  return (
    <Button type="submit" unavailable={locked} tabIndex={busy ? -1 : undefined} {...button}>
      {busy ? 'Saving…' : children}
    </Button>
  )
}
