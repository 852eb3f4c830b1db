// What the main process may ask of the two modules. It loads them at run time and imports only this file.

export interface Rect {
  left: number
  top: number
  width: number
  height: number
}

export type KeyListener = (vk: number, down: boolean, synthetic: boolean) => void

/**
 * Points are physical pixels of the virtual desktop, and `abs` ones run from 0 to 65535 across it. Window handles are
 * signed integers, as in capture source ids. Buttons are 0 left, 1 right and 2 middle.
 */
export interface InputCap {
  available(): boolean
  virtualScreenRect(): Rect
  /** Null when the window is gone. */
  windowRect(hwnd: number): Rect | null
  /** The program in the window, or 0 when unknown. */
  windowPid?(hwnd: number): number
  /** 0 when there is none. */
  foregroundWindow?(): number
  /** Whether that window would receive input at the point. */
  windowAtPointIsOwn?(x: number, y: number, hwnd: number): boolean

  moveMouse(absX: number, absY: number): void
  /** Returns how many events were injected. */
  mouseButton(b: number, down: boolean, absX: number, absY: number): number
  /** A release that moves nothing. */
  mouseButtonUp?(b: number): void
  mouseWheel(dy: number, dx: number): void
  /** Returns how many events were injected. */
  keyEvent(vk: number, down: boolean, ext: boolean): number
  keyUnicodeChar(codePoint: number): void

  /**
   * Settles with whether the hook runs. `onLost`: it ran, crashed, and could not be brought back. A hook that runs already
   * ends first. Keys that were down when a hook ended are reported as released, as if injected.
   */
  startKeyHook(listener: KeyListener, onLost?: () => void): Promise<boolean>
  setWatchedKeys(vks: readonly number[]): void
  stopKeyHook(): void
}

export interface AudioSession {
  pid: number
  /** The executable's file name. */
  name: string
}

export interface Process extends AudioSession {
  /** May have ended long ago. */
  parentPid: number
}

/** 0 captures the process and its children, 1 everything but them. */
export type CaptureMode = 0 | 1

/** The samples are interleaved. */
export type BlockListener = (pcm: Float32Array, sampleRate: number, channels: number) => void

export interface AudioCap {
  available(): Promise<boolean>
  listApps(): Promise<AudioSession[]>
  /** All that run now. */
  listProcesses(): Process[]
  /** Settles with the capture's handle, or 0. A block may come before that. */
  start(pid: number, mode: CaptureMode, listener: BlockListener): Promise<number>
  stop(handle: number): void
  stopAll(): void
}
