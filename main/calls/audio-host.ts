// The page says what it wants to hear; this decides which process, if any, is captured for it.
import type { AudioCap, CaptureMode, InputCap, Process } from '../../native/contract.ts'
import { isRecord } from '../../shared/json.ts'
import { type ListSources, listedWindowHandle, windowHandle } from './sources.ts'

const MAX_AUDIO_SESSIONS = 16
const AUDIO_APP_DENYLIST = ['svchost.exe', 'audiodg.exe', 'system', 'runtimebroker.exe', 'dwm.exe']

/** Most programs are its children. */
const SHELL = 'explorer.exe'

interface Dependencies {
  loadAudioCap(): Promise<AudioCap | null>
  loadInputCap(): InputCap | null
  listSources: ListSources
  ownPid: number
  push(handle: number, pcm: Float32Array, sampleRate: number, channels: number): void
}

/**
 * The processes whose sound is only their own. A capture takes a process's children too, so this leaves out the shell and
 * whatever this program was started from. This program plays its sound in a process beside the main one.
 */
function separateProcesses(cap: AudioCap, ownPid: number): number[] {
  const processes = cap.listProcesses()
  const find = (wanted: number) => processes.find(({ pid }) => pid === wanted)
  const own = find(ownPid)
  const above = new Set<Process>()
  for (let one = own; one && !above.has(one); one = find(one.parentPid)) above.add(one)
  return processes
    .filter((one) => !above.has(one) && one.name !== own?.name && one.name.toLowerCase() !== SHELL)
    .map(({ pid }) => pid)
}

export function createAudioHost({ loadAudioCap, loadInputCap, listSources, ownPid, push }: Dependencies) {
  const activeAudioHandles = new Set<number>()
  /** Starts that are under way. Each holds a place, and gives up once it has been taken out of here. */
  const starts = new Set<symbol>()
  let cap: AudioCap | null = null

  async function shareableAudioApps(module: AudioCap) {
    const apps = await module.listApps()
    const separate = separateProcesses(module, ownPid)
    return apps.filter(({ pid, name }) => separate.includes(pid) && !AUDIO_APP_DENYLIST.includes(name.toLowerCase()))
  }

  /** For windows: the process whose sound is the window's own, or 0. */
  function ownerFinder(module: AudioCap) {
    const [input, separate] = [loadInputCap(), separateProcesses(module, ownPid)]
    return (hwnd: number | null): number => {
      const pid = hwnd ? (input?.windowPid?.(hwnd) ?? 0) : 0
      return separate.includes(pid) ? pid : 0
    }
  }

  /** A process id of 0 refuses. */
  async function resolve(module: AudioCap, wanted: Record<string, unknown>): Promise<[number, CaptureMode]> {
    if (wanted.system === true) return [ownPid, 1]
    if (typeof wanted.windowSourceId === 'string') {
      return [ownerFinder(module)(await listedWindowHandle(listSources, wanted.windowSourceId)), 0]
    }
    if (!Number.isInteger(wanted.pid)) return [0, 0]
    return [(await shareableAudioApps(module)).find(({ pid }) => pid === wanted.pid)?.pid ?? 0, 0]
  }

  async function begin(wanted: Record<string, unknown>, ticket: symbol): Promise<number> {
    const module = await loadAudioCap()
    if (!module) return 0
    cap = module
    const [pid, mode] = await resolve(module, wanted)
    if (pid <= 0 || !starts.has(ticket)) return 0

    let handle = 0
    handle = await module.start(pid, mode, (...block) => activeAudioHandles.has(handle) && push(handle, ...block))
    if (handle === 0) return 0
    if (!starts.delete(ticket)) {
      module.stop(handle)
      return 0
    }
    activeAudioHandles.add(handle)
    return handle
  }

  return {
    available: async () => (await loadAudioCap()) !== null,

    async listApps() {
      const module = await loadAudioCap()
      return module ? shareableAudioApps(module) : []
    },

    /** Which of these windows share no sound of their own, such as a folder's. */
    async silentWindows(sourceIds: readonly string[]): Promise<string[]> {
      const module = await loadAudioCap()
      const ownerOf = module && ownerFinder(module)
      return sourceIds.filter((id) => id.startsWith('window:') && ownerOf?.(windowHandle(id)) === 0)
    },

    /** Settles with the capture's handle, or 0. */
    async start(wanted: unknown): Promise<number> {
      if (!isRecord(wanted) || activeAudioHandles.size + starts.size >= MAX_AUDIO_SESSIONS) return 0
      const ticket = Symbol()
      starts.add(ticket)
      return begin(wanted, ticket).finally(() => starts.delete(ticket))
    },

    stop(handle: unknown) {
      if (typeof handle === 'number' && activeAudioHandles.delete(handle)) cap?.stop(handle)
    },

    stopAll() {
      starts.clear()
      if (activeAudioHandles.size === 0) return
      activeAudioHandles.clear()
      cap?.stopAll()
    },
  }
}
