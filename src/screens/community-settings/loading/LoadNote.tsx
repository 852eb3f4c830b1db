import { SettingsNote, SettingsRetry } from '../../../ground/ui/rows/index.ts'

interface LoadNoteProps {
  failed: boolean
  onRetry(): void
  children: string
}

/** Stands in for a list that is loading, is empty or didn't arrive. */
export function LoadNote({ failed, onRetry, children }: LoadNoteProps) {
  return (
    <SettingsNote tone={failed ? 'error' : undefined} action={<SettingsRetry onRetry={onRetry} />}>
      {children}
    </SettingsNote>
  )
}
