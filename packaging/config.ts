import type { Configuration } from 'electron-builder'
import { APP_USER_MODEL_ID, LINK_SCHEME } from '../shared/product.ts'
import { PRODUCT_NAME, RESOURCES } from './layout.ts'

export const RELEASE_DIR = 'release'

/** Node looks in every folder above a bundle, and so finds these beside the packed ones. */
const NATIVE_PACKAGES = ['koffi', '@koromix/koffi-win32-x64'].map((name) => ({
  from: `packaging/windows/node_modules/${name}`,
  to: `node_modules/${name}`,
}))

/** Each bundle lists those of its libraries. */
const LICENCES = ['main', 'page'].map((bundle) => ({
  from: `out/${bundle}/licences.txt`,
  to: `licences/${bundle}.txt`,
}))

/** Without spaces, since it becomes part of an address. */
export const installerName = (version: string): string => `${PRODUCT_NAME}-Setup-${version}.exe`

/** The Windows installer. It installs for one person, so an update never needs higher rights. */
export const builderConfig = (version: string, feed: string): Configuration => ({
  appId: APP_USER_MODEL_ID,
  productName: PRODUCT_NAME,
  directories: { output: RELEASE_DIR, buildResources: RESOURCES },
  // The bundles hold every library they use, but for koffi.
  files: ['package.json', 'out/main/**', 'out/native/**', 'out/preload/**', 'out/page/**', '!**/.stamp', '!**/*.map'],
  extraResources: [{ from: RESOURCES, to: '.' }, ...LICENCES, ...NATIVE_PACKAGES],
  asar: true,
  beforeBuild: async () => false, // no `node_modules` to rebuild or pack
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
