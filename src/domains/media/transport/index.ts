// What the other rooms use. The rest of the media domain imports the files themselves.
export type * from './ports.ts'
export { hashFileInMain, prepareFile, prepareNote } from './prepare.ts'
export { type MediaTransfersOptions, useMediaTransfers } from './use-media-transfers.ts'
