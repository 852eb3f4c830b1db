// What the views of attachments show, and when they load.

export * from './first-frame.ts'
export * from './moving-pictures.ts'
export type { VideoSlot } from './opened-video.ts'
export { type Motion, mediaTileFace, type Picture } from './picture.ts'
export * from './stored-blob-url.ts'
export * from './use-picture.ts'
export * from './use-streamed-attachment.ts'
export * from './use-video.ts'
