// What the other rooms use. The rest of the media domain imports the files themselves.
export type * from './ports.ts'
export { hashFileInMain, prepareNote } from './prepare.ts'
