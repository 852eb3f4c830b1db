export { flattenMediaHistory, type GalleryEntry, gallerySections } from './entries.ts'
export type { MediaGallery } from './pages.ts'
export * from './use-lightbox-pager.ts'
export * from './use-media-gallery.ts'
