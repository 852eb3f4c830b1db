// Where a file goes that someone attaches, pastes or drops: into the media tray, into a transfer, or nowhere.
import { isolate } from '../../../../shared/bidi.ts'
import { isActivePhase } from '../../../domains/media/index.ts'
import type { ShowToast } from '../../../ground/ui/feedback/index.ts'
import type { DmThreadProps } from './types.ts'

/** Binds transfers only, never the media tray. */
const MAX_ACTIVE_TRANSFERS = 3

interface FileRoutes {
  /** The composer's attach button; absent where nothing can be attached. */
  attach?: { title: string; refused?: boolean; extraDisabled?: boolean }
  dragAccept: boolean
  dropLabel: string
  onOverflow(file: File): void
  onFilesWithoutMedia(files: readonly File[]): void
}

export function fileRoutes(
  { friend, files, secret }: Pick<DmThreadProps, 'friend' | 'files' | 'secret'>,
  mediaServed: boolean,
  toast: ShowToast,
): FileRoutes {
  if (secret) {
    const refuse = () => secret.onFilesRefused()
    return {
      attach: { title: secret.filesRefused, refused: true },
      dragAccept: true,
      dropLabel: secret.filesRefused,
      onOverflow: refuse,
      onFilesWithoutMedia: refuse,
    }
  }

  const possible = mediaServed || files?.canAttach === true
  const active = files?.transfers.filter(({ phase }) => isActivePhase(phase)).length ?? 0
  const atLimit = !mediaServed && active >= MAX_ACTIVE_TRANSFERS
  const what = `${isolate(friend.displayName)} ${mediaServed ? 'a photo or file' : 'a file'}`
  const title = atLimit ? 'Too many transfers in progress — wait for one to finish' : `Send ${what}`
  return {
    attach: possible ? { title, extraDisabled: atLimit } : undefined,
    dragAccept: possible && !atLimit,
    dropLabel: `Drop to send ${what}`,
    onOverflow: (file) => (files ? files.onAttach([file]) : toast("That file can't be attached here.", 'warn')),
    onFilesWithoutMedia: (offered) => files?.onAttach(offered),
  }
}
