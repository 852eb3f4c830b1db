import { throwIfAborted } from '../transport/abort.ts'
import { createConcurrencyLimit } from '../transport/concurrency-limit.ts'

const frames = createConcurrencyLimit(1) // decoding one can take 64 MiB, and drawing several at once holds up the page

/** A picture's first frame, scaled down to that width. Rejects once the signal aborts. */
export const firstFrame = (picture: Blob, width: number, signal: AbortSignal): Promise<ImageBitmap> =>
  frames.run(async () => {
    const frame = await createImageBitmap(picture, { resizeWidth: width })
    if (signal.aborted) frame.close()
    throwIfAborted(signal)
    return frame
  }, signal)
