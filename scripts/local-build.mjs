// The build that `npm start` and the tests use: it knows no server but the local service.
import { join, resolve } from 'node:path'
import { ROOT } from './commands.mjs'
import { updateKeyIn } from './update-key.mjs'

/** Fixed, so that a fresh profile finds the service and its tokens stay valid from one start to the next. */
export const LOCAL_PORT = 7410
export const LOCAL_URL = `ws://127.0.0.1:${LOCAL_PORT}`

export const LOCAL_DATA = join(ROOT, '.local')
export const CLIENT_DATA = join(LOCAL_DATA, 'client')
/** Local builds trust it, and tests sign their releases with it. Each checkout makes its own. */
export const LOCAL_UPDATE_KEY = updateKeyIn(join(LOCAL_DATA, 'update-key.json'))

/** In place of those in `build-settings.json`. */
export const LOCAL_SETTINGS = {
  productionServerUrl: LOCAL_URL,
  relayServerUrl: LOCAL_URL,
  updateKeys: { [LOCAL_UPDATE_KEY.id]: LOCAL_UPDATE_KEY.publicKey },
}

/** Tests send nothing to the internet. */
export const TEST_SETTINGS = { ...LOCAL_SETTINGS, stunUrls: [] }

/** Where `npm run build` and `npm start` build to. */
export const outFolder = () => resolve(ROOT, process.env.PALVORIN_OUT || 'out')
/** A separate folder, so that a test run doesn't replace the files of a running client. */
export const testOutFolder = () => resolve(ROOT, process.env.PALVORIN_OUT || join(LOCAL_DATA, 'test-build'))
