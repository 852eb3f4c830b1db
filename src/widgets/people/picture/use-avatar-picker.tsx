/*
 * Runs the way from choosing a file to a finished upload. `pick` opens the browser's chooser, the
 * decoded file becomes the held source, and a held source is what makes the dialog appear.
 * Decoding and uploading both go through `run`, which keeps one busy label and one error for them.
 * Dropping the source closes the dialog.
 */
import { type ChangeEvent, useEffect, useRef, useState } from 'react'
import { errorText } from '../../../../shared/errors.ts'
import { AvatarCropModal } from './AvatarCropModal.tsx'
import { type AvatarSource, decodeAvatarSource, encodeAvatar } from './avatar-image.ts'
import type { CropRect } from './crop.ts'

export interface AvatarPickerOptions {
  title: string
  confirmLabel: string
  /** The dialog closes when this resolves, and shows the message of a rejection. */
  upload(image: Blob): Promise<void>
}

/** Holds one source, and releases it when it is replaced or its owner has gone. */
function useHeldSource() {
  const [source, setSource] = useState<AvatarSource | null>(null)
  const isMounted = useRef(false)
  // The effect does nothing but hand `dispose` to React as its cleanup, which runs when the source
  // changes and on unmount.
  useEffect(() => source?.dispose, [source])
  useEffect(() => {
    // Set here rather than as the initial value, because React's strict mode runs the cleanup once
    // and then the effect again.
    isMounted.current = true
    return () => {
      isMounted.current = false
    }
  }, [])
  // A decode may end after the component has gone. No effect would clean up then, so the source is
  // released at once.
  return [source, (next: AvatarSource | null) => (isMounted.current ? setSource(next) : next?.dispose())] as const
}

/** Choose a file, frame a square, upload it. The caller draws `node`. */
export function useAvatarPicker({ upload, ...texts }: AvatarPickerOptions) {
  const chooser = useRef<HTMLInputElement>(null)
  const [source, hold] = useHeldSource()
  const [busyLabel, setBusyLabel] = useState<string | null>(null)
  const [error, setError] = useState<string | null>(null)
  const busy = busyLabel !== null

  async function run(label: string, failedText: string, work: () => Promise<void>) {
    setBusyLabel(label)
    setError(null)
    // Failures end here as text, so `run` itself doesn't reject on a failed `work` and the busy
    // label is cleared either way.
    await work().catch((failure) => setError(errorText(failure) || failedText))
    setBusyLabel(null)
  }

  function onChosen({ target }: ChangeEvent<HTMLInputElement>) {
    // Read before the input is cleared, since clearing it empties its file list.
    const file = target.files?.[0]
    // The same file may be chosen again.
    target.value = ''
    if (file) void run('Opening…', 'Could not read that image.', async () => hold(await decodeAvatarSource(file)))
  }

  function confirm(rect: CropRect) {
    if (!source || busy) return
    void run('Uploading…', 'Could not process that image.', async () => {
      await upload(await encodeAvatar(source, rect))
      // Reached only after a successful upload; when encoding or uploading fails, the source stays
      // and the user can try again from the same square.
      hold(null)
    })
  }

  function cancel() {
    // While an upload runs the source is still needed, so closing has to wait.
    if (busy) return
    setError(null)
    hold(null)
  }

  function pick() {
    if (busy) return
    setError(null)
    chooser.current?.click()
  }

  const node = (
    <>
      <input ref={chooser} type="file" accept="image/*" hidden onChange={onChosen} />
      {source && (
        <AvatarCropModal
          key={source.url}
          {...texts}
          {...{ source, busy, error }}
          onConfirm={confirm}
          onCancel={cancel}
        />
      )}
    </>
  )
  return { pick, busy, busyLabel, error, open: source !== null, node }
}
