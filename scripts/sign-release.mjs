// npm run sign-release [new-key FILE]: signs the manifest of `release/` with the key in PALVORIN_UPDATE_KEY.
import { join, resolve } from 'node:path'
import { buildSettings } from './build-settings.mjs'
import { Failure, main, ROOT } from './commands.mjs'
import { loadPackaging, VERSION } from './release-tools.mjs'
import { updateKeyIn } from './update-key.mjs'

/**
 * A relative FILE counts from the folder the command was typed in. Only the id and the public half
 * are printed.
 */
function showKey(file) {
  const { id, publicKey } = updateKeyIn(resolve(process.env.INIT_CWD ?? '.', file))
  console.log(`The secret half is in ${file}. For updateKeys in build-settings.json:\n  "${id}": "${publicKey}"`)
}

async function sign() {
  // Trimmed, so a line break at the end of the variable does no harm and one of mere spaces counts
  // as missing. This is checked before packages may have to be installed.
  const secretKey = process.env.PALVORIN_UPDATE_KEY?.trim()
  if (!secretKey) throw new Failure('PALVORIN_UPDATE_KEY must hold the secret half of an update key.')
  const { MANIFEST_FILE, RELEASE_DIR, signManifest } = await loadPackaging()
  const { updateKeys } = buildSettings()
  try {
    const keyId = signManifest({ dir: join(ROOT, RELEASE_DIR), version: VERSION, secretKey, updateKeys })
    console.log(`Signed ${join(RELEASE_DIR, MANIFEST_FILE)} for ${VERSION} with the key ${keyId}.`)
  } catch (error) {
    throw new Failure(`The release couldn't be signed: ${error.message}`)
  }
}

// No words means signing, whose promise is returned so that `main` waits for it and reports its
// failure. `new-key` without a file ends with the usage.
await main(() => {
  const [command, file] = process.argv.slice(2)
  if (!command) return sign()
  if (command !== 'new-key' || !file) throw new Failure('To make a key: npm run sign-release new-key FILE')
  showKey(file)
})
