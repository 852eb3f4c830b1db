export { MediaAlbum } from './album.ts'
export * from './pictures.ts'
