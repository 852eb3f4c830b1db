import { errorText } from '../../../../shared/errors.ts'

export const FILE_NOT_SAVED = 'Couldn’t save the file.'

type DownloadOutcome = 'saved' | 'cancelled' | 'failed'

/** Asks where to save the text, and writes it there as UTF-8. */
export async function downloadText(fileName: string, text: string): Promise<DownloadOutcome> {
  const files = window.palvorin?.files
  if (!files) return 'failed'
  let grant: { id: string } | null = null
  try {
    grant = await files.chooseSave(fileName)
    if (!grant) return 'cancelled'
    await files.writeOpen(grant.id, false)
    await files.writeAppend(grant.id, new TextEncoder().encode(text))
    await files.writeFinalize(grant.id)
    return 'saved'
  } catch (error) {
    console.warn('[export] saving the file failed:', errorText(error))
    // The main process closes a save that stays idle, so a failed abort leaves nothing behind.
    if (grant) await files.writeAbort(grant.id, true).catch(() => {})
    return 'failed'
  }
}
