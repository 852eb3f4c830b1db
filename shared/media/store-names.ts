// How the media store names a local copy: by media id, extension and origin.

/** An id becomes a file name. */
export const MEDIA_ID_RE = /^[A-Za-z0-9_-]{1,128}$/
export const SHA256_HEX_RE = /^[0-9a-f]{64}$/

/** The extension of everything that is no picture. */
export const FILE_STORE_EXT = 'file'

const STORED_IMAGE_TYPE = /^image\/(webp|jpeg|png|gif)$/

/** A picture's extension in the media store, which keeps no "bin". */
export const extForMime = (mime: string): string => STORED_IMAGE_TYPE.exec(mime)?.[1] ?? 'bin'

export const storeExtFor = ({ kind, mime }: { kind: string; mime: string }): string =>
  kind === 'image' ? extForMime(mime) : FILE_STORE_EXT

export const mediaOriginFor = (senderId: string, selfId: string | null | undefined): 'own' | 'received' =>
  selfId && senderId === selfId ? 'own' : 'received'
