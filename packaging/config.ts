import type { Configuration } from 'electron-builder'
import { APP_USER_MODEL_ID, LINK_SCHEME } from '../shared/product.ts'
import { PRODUCT_NAME, RESOURCES } from './layout.ts'

export const RELEASE_DIR = 'release'

/** Without spaces, since it becomes part of an address. */
export const installerName = (version: string): string => `${PRODUCT_NAME}-Setup-${version}.exe`

/** The Windows installer. It installs for one person, so an update never needs higher rights. */
export const builderConfig = (version: string, feed: string): Configuration => ({
  appId: APP_USER_MODEL_ID,
  productName: PRODUCT_NAME,
  directories: { output: RELEASE_DIR, buildResources: RESOURCES },
  // The bundles hold every library they use.
  files: ['package.json', 'out/main/**', 'out/preload/**', 'out/page/**', '!**/.stamp', '!**/*.map'],
  extraResources: [{ from: RESOURCES, to: '.' }],
  asar: true,
  npmRebuild: false,
  // On Windows, `installer.nsh` registers the link scheme.
  protocols: [{ name: PRODUCT_NAME, schemes: [LINK_SCHEME] }],
  publish: { provider: 'generic', url: feed, channel: 'latest' },
  electronFuses: {
    runAsNode: false,
    enableNodeOptionsEnvironmentVariable: false,
    enableNodeCliInspectArguments: false,
    enableCookieEncryption: true,
    enableEmbeddedAsarIntegrityValidation: true,
    onlyLoadAppFromAsar: true,
    grantFileProtocolExtraPrivileges: false,
  },
  win: { target: [{ target: 'nsis', arch: ['x64'] }], icon: `${RESOURCES}/icon.ico` },
  nsis: {
    artifactName: installerName(version),
    oneClick: true,
    perMachine: false,
    packElevateHelper: false,
    differentialPackage: false,
    deleteAppDataOnUninstall: false,
    include: 'packaging/installer.nsh',
  },
})
