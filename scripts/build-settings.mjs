// What a build is made with: `build-settings.json`, overridden by the JSON in PALVORIN_BUILD_SETTINGS.
import { readFileSync } from 'node:fs'

const defaults = JSON.parse(readFileSync(new URL('../build-settings.json', import.meta.url), 'utf8'))

export const buildSettings = () => ({ ...defaults, ...JSON.parse(process.env.PALVORIN_BUILD_SETTINGS ?? '{}') })

/** For a bundler's `define`; `shared/build-settings.ts` reads it. */
export const buildDefines = () => ({ __BUILD_SETTINGS__: JSON.stringify(buildSettings()) })
