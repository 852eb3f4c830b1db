/** Fixed when the program is built: see `build-settings.json`. */
export interface BuildSettings {
  productionServerUrl: string
  relayServerUrl: string
  stunUrls: string[]
  joinToken: string
  /** The public keys whose signature makes an update trusted, by key id. */
  updateKeys: Record<string, string>
}

declare const __BUILD_SETTINGS__: BuildSettings

export const BUILD_SETTINGS = __BUILD_SETTINGS__
