export { FilesContext, useFileSync, useFilesApi } from './file-sync.ts'
export type { DmFiles } from './file-transfers.ts'
