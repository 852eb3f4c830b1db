import type { SendExtra } from '../../../../shared/frames/index.ts'
import { prepareNote, type RecordedNote } from '../../../domains/media/index.ts'
import type { ShowToast } from '../../../ground/ui/feedback/index.ts'
import type { ThreadMedia } from './use-thread-media.ts'

export interface AttachConfig {
  title: string
  /** The button is there only to say why nothing can be attached. */
  refused?: boolean
  extraDisabled?: boolean
}

interface Sending {
  send(extra?: Pick<SendExtra, 'mentions'>, staging?: Promise<boolean>): void
  /** Whether a recording has to wait for a second press, in the tray. */
  holds(recordedMs: number): boolean
}

function noteActions({ notesOn, mediaComposer, news }: ThreadMedia, { send, holds }: Sending, toast: ShowToast) {
  async function stage(note: RecordedNote): Promise<boolean> {
    const outcome = mediaComposer.stageNote(await prepareNote(note))
    if (outcome === 'full') news.notSent('The tray is full — send or remove what is staged first.', 'warn')
    return outcome === 'staged'
  }
  return {
    ...notesOn,
    onSend(note: RecordedNote) {
      const staging = stage(note)
      if (!holds(note.durationMs)) send({}, staging)
    },
    async onKeep(note: RecordedNote) {
      if (await stage(note)) news.recordingKept()
    },
    onError: (message: string) => toast(message, 'error'),
  }
}

/** The composer's attach button, tray and note buttons; each is absent where it isn't offered. */
export function composerMedia(
  media: ThreadMedia,
  attach: AttachConfig | undefined,
  sending: Sending,
  toast: ShowToast,
) {
  const { mediaComposer: tray, mediaSending, notesOn } = media
  const offersNotes = (notesOn.voice || notesOn.video) && attach && !attach.refused
  const staged = {
    pending: tray.pending,
    onRemove: tray.remove,
    sending: mediaSending,
    progress: tray.inflight?.progress ?? null,
    onCancelSend: tray.cancelSend,
    retention: media.mediaRetention,
  }
  return {
    attach: attach && {
      onFiles: media.onComposerFiles,
      disabled: mediaSending || attach.extraDisabled === true,
      title: attach.title,
      refused: attach.refused,
    },
    media: media.mediaOn ? staged : undefined,
    notes: offersNotes ? noteActions(media, sending, toast) : undefined,
  }
}
