// Pictures that anyone with their address may load. Each upload gets a new address, so a cache never shows an old one.
import { MAX_AVATAR_BYTES } from '../../shared/limits.ts'
import { PREPARABLE_MIMES } from '../../shared/media/attachments.ts'
import { extForMime } from '../../shared/media/store-names.ts'
import { attemptLimit } from '../core/attempts.ts'
import { type Context, newId } from '../core/context.ts'
import { get, type Route, refusal } from '../core/http.ts'
import { endUploads, grantUpload, isUploaded, removeObject, UPLOAD_LIFE_MS } from '../storage/addresses.ts'
import { serveObject } from '../storage/routes.ts'
import { storedTable } from '../store/table.ts'

const FOLDERS = ['avatars', 'bot-avatars', 'community-icons'] as const
const PICTURE_PATH = /^\/[a-z-]+\/[a-z0-9]+\.(webp|jpeg|png|gif)$/

/** Whose picture it is, and which login uploads it. */
export interface Subject {
  folder: (typeof FOLDERS)[number]
  ownerId: string
  sessionId: string
}

/** By path, oldest first. */
const uncommitted = storedTable<Subject & { grantedAt: number }>('picture-uploads')
const requests = attemptLimit(20)

const keyOf = (path: string) => path.slice(1).replace('/', '-')

function discard(ctx: Context, path: string) {
  uncommitted(ctx).delete(path)
  removeObject(ctx, keyOf(path))
}

/** Undefined for a picture that isn't taken. */
export function grantPicture(ctx: Context, subject: Subject, { size, mime }: { size: number; mime: string }) {
  const now = ctx.clock.now()
  for (const [path, { grantedAt }] of uncommitted(ctx)) if (now - grantedAt > UPLOAD_LIFE_MS) discard(ctx, path)
  const isSound = size > 0 && size <= MAX_AVATAR_BYTES && PREPARABLE_MIMES.includes(mime)
  if (!isSound || !requests.allows(ctx, subject.sessionId)) return undefined
  const path = `/${subject.folder}/${newId(ctx, '')}.${extForMime(mime)}`
  uncommitted(ctx).set(path, { ...subject, grantedAt: now })
  return grantUpload(ctx, keyOf(path), size)
}

/** Returns the address of the newest finished upload. Older ones go, so that a slow one can't replace it. */
export function commitPicture(ctx: Context, { ownerId, sessionId }: Subject): string | undefined {
  const paths = [...uncommitted(ctx)].flatMap(([path, row]) =>
    row.ownerId === ownerId && row.sessionId === sessionId ? path : [],
  )
  const newest = paths.findLast((path) => isUploaded(ctx, keyOf(path)))
  if (!newest) return undefined
  for (const path of paths.slice(0, paths.indexOf(newest))) discard(ctx, path)
  uncommitted(ctx).delete(newest)
  endUploads(ctx, keyOf(newest))
  return ctx.settings.origin + newest
}

export function removePicture(ctx: Context, url: string | undefined): void {
  if (url) removeObject(ctx, keyOf(new URL(url).pathname))
}

export const PICTURE_ROUTES: Route[] = FOLDERS.map((folder) =>
  get(`/${folder}/*`, (ctx, request) => {
    const { pathname } = request.url
    const type = PICTURE_PATH.exec(pathname)?.[1]
    if (!type) return refusal(404, 'not-found')
    const reply = serveObject(ctx, keyOf(pathname), request, `image/${type}`)
    return reply.stream
      ? { ...reply, headers: { ...reply.headers, 'cache-control': 'max-age=31536000, immutable' } }
      : reply
  }),
)
