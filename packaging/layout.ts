// The folder that the installer leaves. The end-to-end tests lay out their packaged copies from the same names.

export const PRODUCT_NAME = 'Palvorin'
export const EXECUTABLE = `${PRODUCT_NAME}.exe`
/** Named by the builder's installer script. The program takes it as the sign of an installed copy. */
export const UNINSTALLER = `Uninstall ${PRODUCT_NAME}.exe`
/** The content of this folder of ours lies directly in `process.resourcesPath`, beside the packed bundles. */
export const RESOURCES = 'resources'
