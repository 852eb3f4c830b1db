/*
 * Declares the channels in one table and derives from it the names, the flat list of definitions
 * and the lookup by name. At run time a definition holds only a name, a kind and an arity; its
 * signature exists for the compiler alone. Code therefore passes a channel around as a plain
 * string from `CH` and calls `definitionOf` when it needs the kind or arity back. The derived
 * values are built once, in order, as the module loads, so each must stay below the one that it
 * reads. A new entry in the table reaches all of them without further code here.
 */
import type { OutboxEntry } from '../shared/outbox.ts'
import { type Channel, type Definition, push, request, send } from './channel.ts'
import type * as R from './records.ts'
import { SECRET_CHANNELS } from './secret-channels.ts'

/**
 * Spread into a signature, these become three separate arguments, not one array, so `media.read`
 * and `media.has` have arity 3 and `media.readRange`, which adds an offset and a length, has 5.
 * Adding a member here changes those numbers, and the compiler refuses the old ones until each is
 * updated. `media.write` doesn't use this type: there the bytes come before the origin.
 */
type StoredItem = [mediaId: string, ext: string, origin: R.MediaOrigin]
/**
 * The three members above plus two make the arity of 5 that `media.writeBegin` and
 * `media.writeResume` declare. The order counts, since the values cross by position: the size is
 * fourth and the hash fifth. Two neighbours of the same type, such as `mediaId` and `ext`, could
 * be swapped by a caller without a type error.
 */
type AnnouncedItem = [...StoredItem, bytes: number, sha256: string]

/** Every channel between the page and the main process. The bridge object and the handlers' types follow from it. */
const TABLE = {
  win: {
    minimize: send<[]>('win:minimize', 0),
    toggleMaximize: send<[]>('win:toggle-maximize', 0),
    close: send<[]>('win:close', 0),
    getHidden: request<() => boolean>('win:get-hidden', 0),
    hidden: push<[hidden: boolean]>('win:hidden'),
  },
  settings: {
    getOpenAtLogin: request<() => boolean>('settings:get-open-at-login', 0),
    canControlLoginItem: request<() => boolean>('settings:can-control-login-item', 0),
    setCloseToTray: send<[enabled: boolean]>('settings:set-close-to-tray', 1),
    setTrayHintShown: send<[shown: boolean]>('settings:set-tray-hint-shown', 1),
    setOpenAtLogin: send<[enabled: boolean]>('settings:set-open-at-login', 1),
    setBackgroundResponsive: send<[responsive: boolean]>('settings:set-background-responsive', 1),
    trayHintShown: push<[]>('settings:tray-hint-shown'),
  },
  notify: {
    getFocus: request<() => boolean>('notify:get-focus', 0),
    show: send<[options: R.NotifyShowOptions]>('notify:show', 1),
    call: send<[options: R.CallToastOptions]>('notify:call', 1),
    clearCall: send<[]>('notify:clear-call', 0),
    dismiss: send<[tag: string, upToTs?: number]>('notify:dismiss', 2),
    setBadge: send<[dataUrl: string | null]>('notify:set-badge', 1),
    focusChanged: push<[focused: boolean]>('notify:focus-changed'),
    activated: push<[tag: string]>('notify:activated'),
    callAction: push<[action: R.CallLinkAction]>('notify:call-action'),
    inviteLink: push<[code: string]>('notify:invite-link'),
    botLink: push<[link: R.BotLink]>('notify:bot-link'),
  },
  audio: {
    available: request<() => boolean>('audio:available', 0),
    listApps: request<() => R.AudioApp[]>('audio:list-apps', 0),
    start: request<(target: R.AudioCaptureTarget) => number>('audio:start', 1),
    stop: request<(handle: number) => void>('audio:stop', 1),
    pcm: push<[handle: number, pcm: Float32Array, sampleRate: number, channels: number]>('audio:pcm'),
  },
  input: {
    available: request<() => boolean>('input:available', 0),
    registerShare: request<(sourceId: string | null) => boolean>('input:register-share', 1),
    setControl: request<(enabled: boolean) => boolean>('input:set-control', 1),
    move: send<[x: number, y: number]>('input:move', 2),
    button: send<[b: number, down: boolean, x: number, y: number]>('input:button', 4),
    wheel: send<[dy: number, dx: number]>('input:wheel', 2),
    key: send<[vk: number, down: boolean, ext: boolean]>('input:key', 3),
    text: send<[s: string]>('input:text', 1),
    controlPaused: push<[]>('input:control-paused'),
    controlResumed: push<[]>('input:control-resumed'),
  },
  keybinds: {
    setConfig: request<(keys: R.KeybindRequest) => R.KeybindAnswer>('keybinds:set-config', 1),
    action: push<[action: string]>('keybind:action'),
    hold: push<[hold: R.KeyHold]>('keybind:hold'),
    hookLost: push<[]>('keybind:hook-lost'),
  },
  update: {
    restart: request<() => R.RestartResult>('update:restart', 0),
    prepareRejoin: request<(marker: R.UpdateRejoinMarker) => boolean>('update:prepare-rejoin', 1),
    getRejoin: request<() => R.UpdateRejoinMarker | null>('update:get-rejoin', 0),
    check: request<() => R.UpdateCheckResult>('update:check', 0),
    getFailedInstall: request<() => R.FailedInstall | null>('update:get-failed-install', 0),
    canSelfUpdate: request<() => boolean>('update:can-self-update', 0),
    setCallActive: send<[active: boolean]>('update:set-call-active', 1),
    setServer: send<[serverUrl: string]>('update:set-server', 1),
    status: push<[status: R.UpdateStatus]>('update:status'),
  },
  diagnostics: {
    getState: request<() => R.DiagnosticsState>('diagnostics:get-state', 0),
    readReport: request<(id: string) => string | null>('diagnostics:read-report', 1),
    deleteReport: request<(id: string) => void>('diagnostics:delete-report', 1),
    openLogFolder: request<() => string>('diagnostics:open-log-folder', 0),
    logWrite: send<[level: R.LogLevel, message: string]>('log:write', 2),
    reportError: send<[payload: R.PageErrorReport]>('diagnostics:report-error', 1),
  },
  auth: {
    signup: request<(serverUrl: string, payload: R.SignupPayload) => R.HttpResult>('auth:signup', 2),
    login: request<(serverUrl: string, payload: R.LoginPayload, remember: boolean) => R.LoginResult>('auth:login', 3),
    requestReset: request<(serverUrl: string, email: string) => R.HttpResult>('auth:request-reset', 2),
    requestVerify: request<(serverUrl: string, email: string) => R.HttpResult>('auth:request-verify', 2),
    logout: request<(serverUrl: string) => { ok: true }>('auth:logout', 1),
    /** Null when that server issued none. Fails when the store can't be read just now. */
    getToken: request<(serverUrl: string) => string | null>('auth:get-token', 1),
    storeRotatedToken: request<(token: string, serverUrl: string) => boolean>('auth:store-rotated-token', 2),
    linkNew: request<(serverUrl: string) => R.HttpResult>('auth:link-new', 1),
    linkStatus: request<(serverUrl: string, code: string) => R.HttpResult>('auth:link-status', 2),
    openDeveloperPortal: request<(serverUrl: string) => R.PortalResult>('auth:open-developer-portal', 1),
  },
  outbox: {
    load: request<() => OutboxEntry[]>('outbox:load', 0),
    secretLoad: request<() => unknown>('outbox:secret-load', 0),
    save: send<[entries: readonly OutboxEntry[]]>('outbox:save', 1),
    secretSave: send<[queue: unknown]>('outbox:secret-save', 1),
  },
  system: {
    getSignalingUrl: request<() => string | null>('get-signaling-url', 0),
    getAutojoin: request<() => R.Autojoin>('get-autojoin', 0),
    getScreenSources: request<() => R.ScreenSource[]>('get-screen-sources', 0),
    getAppVersion: request<() => string>('app:get-version', 0),
    getDeviceLabel: request<() => string | null>('app:get-device-label', 0),
    getIdleSeconds: request<() => number>('presence:get-idle-seconds', 0),
    getScreenLocked: request<() => boolean>('presence:get-screen-locked', 0),
    setScreenAwake: send<[on: boolean]>('system:set-screen-awake', 1),
    screenLocked: push<[locked: boolean]>('presence:screen-locked'),
    woke: push<[]>('system:woke'),
    sleep: push<[sleep: R.Sleep]>('system:sleep'),
  },
  popout: {
    open: request<(title: string) => boolean>('popout:open', 1),
    close: send<[]>('popout:close', 0),
    setTitle: send<[title: string]>('popout:set-title', 1),
    /** Carries a message port, which the bridge script hands to its page by itself. */
    port: push<[]>('popout:port'),
    closed: push<[]>('popout:closed'),
  },
  files: {
    chooseSave: request<(name: string) => { id: string; name: string } | null>('files:choose-save', 1),
    writeOpen: request<(id: string, append: boolean) => number>('files:write-open', 2),
    writeAppend: request<(id: string, chunk: R.Bytes) => void>('files:write-append', 2),
    writeFinalize: request<(id: string, transferId?: string) => void>('files:write-finalize', 2),
    writeAbort: request<(id: string, discard: boolean) => void>('files:write-abort', 2),
    hash: request<(id: string) => string>('files:hash', 1),
    hashBegin: request<() => string>('files:hash-begin', 0),
    hashChunk: request<(id: string, chunk: R.Bytes) => void>('files:hash-chunk', 2),
    hashEnd: request<(id: string) => string>('files:hash-end', 1),
    reveal: request<(transferId: string) => boolean>('files:reveal', 1),
    receipts: request<() => string[]>('files:receipts', 0),
  },
  media: {
    write: request<(mediaId: string, ext: string, bytes: R.Bytes, origin: R.MediaOrigin) => void>(
      'media:store-write',
      4,
    ),
    writeBegin: request<(...item: AnnouncedItem) => string>('media:store-write-begin', 5),
    writeAppend: request<(writeId: string, chunk: R.Bytes) => void>('media:store-write-append', 2),
    writeFinish: request<(writeId: string) => void>('media:store-write-finish', 1),
    writeAbort: request<(writeId: string) => void>('media:store-write-abort', 1),
    writeResume: request<(...item: AnnouncedItem) => { id: string; offset: number }>('media:store-write-resume', 5),
    writeKeep: request<(writeId: string) => void>('media:store-write-keep', 1),
    partialDiscard: request<(mediaId: string) => void>('media:store-partial-discard', 1),
    partialClear: request<() => void>('media:store-partial-clear', 0),
    readRange: request<(...range: [...StoredItem, offset: number, length: number]) => R.Bytes | null>(
      'media:store-read-range',
      5,
    ),
    read: request<(...item: StoredItem) => { mime: string; bytes: R.Bytes } | null>('media:store-read', 3),
    has: request<(...item: StoredItem) => boolean>('media:store-has', 3),
    readQuarantined: request<(mediaId: string, ext: string) => R.Bytes | null>('media:store-read-quarantined', 2),
    delete: request<(mediaId: string, ext: string) => void>('media:store-delete', 2),
    unsent: request<(mediaIds: string[], keepQuarantine: boolean) => void>('media:store-unsent', 2),
    export: request<(mediaId: string, ext: string, suggestedName: string) => boolean>('media:store-export', 3),
    stats: request<() => Record<R.MediaOrigin | 'unsorted', R.MediaTally>>('media:store-stats', 0),
    clear: request<(which: R.MediaOrigin) => R.MediaTally>('media:store-clear', 1),
    cleanup: request<(olderThanMs: number) => R.MediaTally>('media:store-cleanup', 1),
  },
  deviceKey: {
    publicKey: request<(sessionId: string) => string | null>('device-key:public', 1),
    unwrap: request<(mediaId: string, keyId: string, wrap: string) => string | null>('device-key:unwrap', 3),
    rewrap: request<(mediaId: string, ownKeyId: string, ownWrap: string, forKeyId: string, forPub: string) => string>(
      'device-key:rewrap',
      5,
    ),
    unwrapEpoch: request<(channelId: string, epoch: number, keyId: string, wrap: string) => string | null>(
      'device-key:unwrap-epoch',
      4,
    ),
  },
  secret: SECRET_CHANNELS,
  deepfilter: {
    assets: request<() => R.NoiseSuppressionAssets>('deepfilter:assets', 0),
  },
  emoji: {
    anim: request<(basename: string) => string | null>('emoji:anim', 1),
  },
  mobileApp: {
    getManifest: request<(serverUrl: string) => R.HttpResult>('mobile-app:get-manifest', 1),
  },
  ctx: {
    copyImage: request<() => boolean>('ctx:copy-image', 0),
    edit: send<[verb: R.EditVerb]>('ctx:edit', 1),
    replaceMisspelling: send<[word: string]>('ctx:replace-misspelling', 1),
    show: push<[request: R.ContextMenuRequest]>('ctx:show'),
  },
}

/**
 * Replaces each definition in a group by the type of its name, keeping the key. The kind and
 * signature are read out of the definition and stored in the channel's type, from which the
 * bridge's methods take their parameters and answers. For example, `win.getHidden` becomes a
 * channel of kind `request` whose signature returns a boolean, so its bridge method returns a
 * promise of a boolean. An entry that isn't a definition becomes `never`, and using it as a
 * channel's name then fails to give any useful type.
 */
type Names<Group> = {
  readonly [Key in keyof Group]: Group[Key] extends Definition<infer K, infer Call> ? Channel<K, Call> : never
}

/**
 * The annotation gives up the exact keys and signatures, which walking the table doesn't need; the
 * cast on `CH` brings them back. Both `CH` and `DEFINITIONS` are made from this one array, so
 * neither can hold a channel that the other lacks. `Object.entries` keeps the order in which the
 * groups are written.
 */
const groups: [string, Record<string, Definition>][] = Object.entries(TABLE)

/**
 * Reduces each definition to its name under the same key: `{ close: { name: 'win:close', kind:
 * 'send', arity: 0 } }` becomes `{ close: 'win:close' }`. The name has to be read from the
 * definition, because it can't be worked out from the group and key: `system.screenLocked` is
 * `presence:screen-locked`, and `diagnostics.logWrite` is `log:write`.
 */
const namesOf = (group: Record<string, Definition>) =>
  Object.fromEntries(Object.entries(group).map(([key, { name }]) => [key, name]))

/** The channels' names, as in `CH.auth.login`. No other code spells one out. */
export const CH = Object.fromEntries(groups.map(([key, group]) => [key, namesOf(group)])) as {
  /**
   * `Object.fromEntries` forgets which keys it was given, so this cast restores them from the
   * table's own type. The compiler takes it on trust: it holds because the code above keeps every
   * group and key and changes only the values. The `definition` and `isChannel` members that a
   * channel's type promises don't exist at run time, where `CH.win.close` is just the string
   * `win:close`. Reading `definition` from it gives undefined, which is why `definitionOf`
   * searches by name.
   */
  readonly [Group in keyof typeof TABLE]: Names<(typeof TABLE)[Group]>
}

/**
 * One flat list in the order of the table, beginning with `win:minimize`. Two entries with the
 * same name would both stay in it, whereas the map below would keep one.
 */
export const DEFINITIONS: readonly Definition[] = groups.flatMap(([, group]) => Object.values(group))

/**
 * For a repeated name the later definition wins. Both methods would then follow its kind and
 * arity: if the first declared one argument and the second three, the first would forward up to
 * three. Names must therefore be unique across all the groups, not just within one, and the
 * bridge's test counts them to hold the table to that.
 */
const byName = new Map(DEFINITIONS.map((definition) => [definition.name, definition]))

/**
 * Gives back what the plain string can't carry. The bridge calls it for each channel as it builds
 * its methods, once to choose the method's name and once to choose its form. The result has the
 * general type, so `kind` may be any of the three and the exact signature is no longer known.
 */
export function definitionOf(channel: Channel): Definition {
  const definition = byName.get(channel)
  // The type doesn't rule this out, since a cast can make any string a channel. The match is
  // exact, so `win:Close` would end here. Throwing stops the bridge from being built with a method
  // that has no kind or arity.
  if (!definition) throw new Error(`no such channel: ${channel}`)
  return definition
}
