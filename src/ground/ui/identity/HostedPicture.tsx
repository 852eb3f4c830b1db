import { isPictureWithin } from '../../../../shared/media/picture-size.ts'

const MAX_PIXELS = 2 ** 22 // 16 MiB when decoded. Clients upload 256 by 256.

/** The addresses of pictures that were judged already: these show at once. */
const bearable = new Set<string>()
const judging = new Map<string, Promise<boolean>>()

async function judge({ src, naturalWidth, naturalHeight }: HTMLImageElement): Promise<boolean> {
  if (naturalWidth * naturalHeight > MAX_PIXELS) return false
  // A JPEG can tell the browser a smaller size than it has. A server may forbid the page to look for itself.
  const file = await fetch(src, { cache: 'force-cache' })
    .then((response) => (response.ok ? response.arrayBuffer() : null))
    .catch(() => null)
  return !file || isPictureWithin(new Uint8Array(file), MAX_PIXELS)
}

/** Once for each address, however many places show it. */
function isBearable(picture: HTMLImageElement): Promise<boolean> {
  const { src } = picture
  const verdict = judging.get(src) ?? judge(picture).finally(() => judging.delete(src))
  judging.set(src, verdict)
  return verdict
}

interface HostedPictureProps {
  src: string
  alt: string
  onFail(): void
}

/**
 * A picture that somebody uploaded to the service. A small file can hold a huge one, which freezes the window once it
 * is painted: so it stays hidden until its size is known. One that is too large counts as failed.
 */
export function HostedPicture({ src, alt, onFail }: HostedPictureProps) {
  async function showIfBearable(picture: HTMLImageElement) {
    if (!(await isBearable(picture))) return onFail()
    bearable.add(src)
    picture.style.visibility = 'visible'
  }
  return (
    <img
      key={src}
      src={src}
      alt={alt}
      draggable={false}
      decoding="async"
      style={{ visibility: bearable.has(src) ? 'visible' : 'hidden' }}
      onLoad={({ currentTarget }) => bearable.has(src) || void showIfBearable(currentTarget)}
      onError={onFail}
    />
  )
}
