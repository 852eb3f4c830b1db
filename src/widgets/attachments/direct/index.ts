/*
 * Puts the direct album's code behind a dynamic import.
 */
import { lazyScreen } from '../../../ground/state/lazy-screen.tsx'

export const DirectMediaAlbum = lazyScreen(async () => (await import('./DirectMediaAlbum.tsx')).DirectMediaAlbum)
