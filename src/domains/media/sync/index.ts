export { desktopMediaHosts } from './desktop-hosts.ts'
export {
  type MediaEvents,
  type MediaHosts,
  type MediaSyncApi,
  MediaSyncContext,
  useMediaSync,
  useMediaSyncApi,
} from './media-sync.ts'
