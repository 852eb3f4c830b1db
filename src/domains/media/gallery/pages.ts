import type { MediaHistoryItem } from '../../../../shared/frames/index.ts'
import { withActions } from '../../../ground/state/source.ts'
import { createStore } from '../../../ground/state/store.ts'
import { countPictures } from './entries.ts'

const GALLERY_FILL_PICTURES = 24
const GALLERY_AUTO_PAGES_MAX = 10

interface Page {
  /** Newest first. */
  items: readonly MediaHistoryItem[]
  hasMore: boolean
}

/** Asks for the page before that item, or for the newest. Null when no answer comes. */
export type AskForPage = (oldest?: MediaHistoryItem) => Promise<Page | null>

interface GalleryState extends Page {
  loading: boolean
  /** The first page has come; `errored` when it failed. */
  loaded: boolean
  errored: boolean
  olderFailed: boolean
  /** Too few pictures have come, so older pages are being fetched unasked. */
  autoPaging: boolean
}

export interface MediaGallery extends GalleryState {
  /** Does nothing after a failed page; `lookFurther` tries again. */
  loadOlder(): void
  lookFurther(): void
}

const OPENING: GalleryState = {
  items: [],
  hasMore: false,
  loading: true,
  loaded: false,
  errored: false,
  olderFailed: false,
  autoPaging: false,
}

function withPage(gallery: GalleryState, page: Page | null): GalleryState {
  const { loaded } = gallery
  const settled = { ...gallery, loading: false, autoPaging: false }
  if (!page) return { ...settled, errored: !loaded, olderFailed: loaded }
  const hasMore = page.hasMore && (!loaded || page.items.length > 0)
  return { ...settled, loaded: true, hasMore, items: [...gallery.items, ...page.items] }
}

const needsFilling = ({ items, hasMore, olderFailed }: GalleryState) =>
  hasMore &&
  !olderFailed &&
  items.length > 0 &&
  items.reduce((sum, item) => sum + countPictures(item), 0) < GALLERY_FILL_PICTURES

/** The attachments of one conversation, page by page. */
export function createGalleryPages(ask: AskForPage) {
  const state = createStore(OPENING)
  let epoch = 0
  let autoPages = 0

  async function fetchPage(gallery: GalleryState) {
    const asked = epoch
    state.set({ ...gallery, loading: true })
    const page = await ask(gallery.items.at(-1))
    if (asked !== epoch) return
    const next = withPage(state.get(), page)
    if (!needsFilling(next) || autoPages >= GALLERY_AUTO_PAGES_MAX) return state.set(next)
    autoPages++
    await fetchPage({ ...next, autoPaging: true })
  }

  function pageOlder() {
    const gallery = state.get()
    if (!gallery.loading && gallery.hasMore && gallery.items.length > 0)
      void fetchPage({ ...gallery, olderFailed: false })
  }

  const gallery = withActions(state, {
    loadOlder() {
      if (!state.get().olderFailed) pageOlder()
    },
    lookFurther() {
      autoPages = 0
      pageOlder()
    },
  })

  /** Begins at the newest page. Returns the function that stops the paging. */
  function start() {
    autoPages = 0
    void fetchPage(OPENING)
    return () => void epoch++
  }
  return { gallery, start }
}
