// What the release commands in `scripts/` use.
export { updateFeedFor } from '../main/update/feed.ts'
export { MANIFEST_FILE } from '../shared/update-manifest.ts'
export { builderConfig, installerName, RELEASE_DIR } from './config.ts'
export { releaseProblems, signManifest } from './release.ts'
