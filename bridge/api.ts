/*
 * Turns the table of channel names into the object of methods that the page calls. Each name's
 * definition decides the method's form: a request awaits an outcome and unwraps it, a send returns
 * nothing, and a push takes a callback and returns its unsubscriber. `createBridge` builds the
 * methods group by group, then lays them out under the page's names, with a few wrapped to fix
 * their arguments. The wire is the only thing that the methods share.
 */
import type { AnswerOf, ArgsOf, Channel, KindOf, Outcome } from './channel.ts'
import { CH, definitionOf } from './channels.ts'

type Listener = (event: unknown, ...values: unknown[]) => void

/** What the bridge needs of the runtime's line to the main process. */
export interface Wire {
  invoke(channel: string, ...args: unknown[]): Promise<Outcome>
  send(channel: string, ...args: unknown[]): void
  on(channel: string, listener: Listener): void
  /**
   * Must be given the same function object that `on` received, or nothing is removed.
   */
  removeListener(channel: string, listener: Listener): void
}

type Unsubscribe = () => void

type Method<C extends Channel> = {
  request: (...args: ArgsOf<C>) => Promise<AnswerOf<C>>
  send: (...args: ArgsOf<C>) => void
  push: (callback: (...values: ArgsOf<C>) => void) => Unsubscribe
}[KindOf<C>]

type Group = Record<string, Channel>

/**
 * Has to rename keys just as `methodName` does, because `createBridge` casts its result to this
 * type and the compiler can't compare the two.
 */
type Methods<G extends Group> = {
  [Key in keyof G & string as KindOf<G[Key]> extends 'push' ? `on${Capitalize<Key>}` : Key]: Method<G[Key]>
}

function sub(wire: Wire, channel: Channel, callback: (...values: unknown[]) => void): Unsubscribe {
  // A new listener for each subscription keeps them apart, even when two share one callback. It
  // also drops the event, so the page never receives it.
  const listener: Listener = (_event, ...values) => callback(...values)
  wire.on(channel, listener)
  return () => void wire.removeListener(channel, listener)
}

function forwardTo(wire: Wire, channel: Channel) {
  // Looked up while the bridge is being built, so an unknown channel fails there and not at a
  // later call.
  const { kind, arity } = definitionOf(channel)
  return {
    async request(...args: unknown[]) {
      const outcome = await wire.invoke(channel, ...args.slice(0, arity))
      if (!outcome.ok) throw new Error(outcome.error)
      return outcome.value
    },
    send: (...args: unknown[]) => void wire.send(channel, ...args.slice(0, arity)),
    push: (callback: (...values: unknown[]) => void) => sub(wire, channel, callback),
  }[kind]
}

const methodName = (key: string, channel: Channel) =>
  definitionOf(channel).kind === 'push' ? `on${key.charAt(0).toUpperCase()}${key.slice(1)}` : key

/** The object that the page sees as `palvorin`. It checks nothing: every decision is the main process's. */
export function createBridge(wire: Wire) {
  /** One method for each channel, named by its key; a push `closed` becomes the subscription `onClosed`. */
  const methods = <G extends Group>(group: G) =>
    Object.fromEntries(
      Object.entries(group).map(([key, channel]) => [methodName(key, channel), forwardTo(wire, channel)]),
    ) as Methods<G>

  const win = methods(CH.win)
  const update = methods(CH.update)
  const system = methods(CH.system)
  const audio = methods(CH.audio)
  const keybinds = methods(CH.keybinds)
  // Taken out of the rest so that they appear only under their new names, `isFocused` and
  // `showCall`.
  const { getFocus, call, ...notifications } = methods(CH.notify)
  const { logWrite, ...diagnostics } = methods(CH.diagnostics)
  const { secretLoad, secretSave, ...outbox } = methods(CH.outbox)
  // Creating `onPort` subscribes to nothing, so leaving it out has no effect beyond hiding it from
  // the page.
  const { onPort: _takenByTheBridgeScript, ...popout } = methods(CH.popout)

  return {
    minimizeWindow: win.minimize,
    toggleMaximizeWindow: win.toggleMaximize,
    closeWindow: win.close,
    isWindowHidden: win.getHidden,
    onWindowHidden: win.onHidden,

    onUpdateStatus: update.onStatus,
    restartToUpdate: update.restart,
    prepareUpdateRejoin: update.prepareRejoin,
    getUpdateRejoin: update.getRejoin,
    getFailedInstall: update.getFailedInstall,
    checkForUpdate: update.check,
    canSelfUpdate: update.canSelfUpdate,
    setCallActive: update.setCallActive,
    setUpdateServer: update.setServer,

    ...system,
    // This and `onWoke` must follow the spread of `system`, or the plain methods would replace
    // them.
    setScreenAwake: (on: boolean) => system.setScreenAwake(on === true),
    onWoke: (callback: () => void) => system.onWoke(() => callback()),

    audioCaptureAvailable: audio.available,
    listAudioApps: audio.listApps,
    startAudioCapture: audio.start,
    stopAudioCapture: audio.stop,
    onAudioPcm: (callback: (...block: ArgsOf<typeof CH.audio.pcm>) => void) =>
      audio.onPcm((handle, pcm, sampleRate, channels) => callback(handle, pcm, sampleRate, channels)),

    keybinds: {
      ...keybinds,
      onHold: (callback: (vk: number, down: boolean, synthetic: boolean) => void) =>
        keybinds.onHold(({ vk, down, synthetic }) => callback(vk, down, synthetic === true)),
    },
    notifications: { ...notifications, isFocused: getFocus, showCall: call },
    settings: methods(CH.settings),
    log: { write: logWrite },
    diagnostics,
    auth: methods(CH.auth),
    outbox: { ...outbox, loadSecret: secretLoad, saveSecret: secretSave },
    input: methods(CH.input),
    popout,
    files: methods(CH.files),
    deviceKey: methods(CH.deviceKey),
    secret: methods(CH.secret),
    media: methods(CH.media),
    noiseSuppression: { deepfilterAssets: methods(CH.deepfilter).assets },
    emoji: { readAnim: methods(CH.emoji).anim },
    mobileApp: methods(CH.mobileApp),
    ctx: methods(CH.ctx),
  }
}

export type Bridge = ReturnType<typeof createBridge>
