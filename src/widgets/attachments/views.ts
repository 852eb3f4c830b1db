// A thread without attachments loads none of these.
import { lazyScreen } from '../../ground/state/lazy-screen.tsx'

export const MediaImage = lazyScreen(async () => (await import('./pictures/MediaImage.tsx')).MediaImage)
export const MediaLightbox = lazyScreen(async () => (await import('./pictures/MediaLightbox.tsx')).MediaLightbox)

export const CARD_VIEWS = {
  file: lazyScreen(async () => (await import('./cards/MediaFileCard.tsx')).MediaFileCard),
  video: lazyScreen(async () => (await import('./cards/MediaVideoTile.tsx')).MediaVideoTile),
  voice: lazyScreen(async () => (await import('./notes/MediaVoiceNote.tsx')).MediaVoiceNote),
  videonote: lazyScreen(async () => (await import('./notes/MediaVideoNote.tsx')).MediaVideoNote),
  unknown: lazyScreen(async () => (await import('./cards/MediaUnknownCard.tsx')).MediaUnknownCard),
}
