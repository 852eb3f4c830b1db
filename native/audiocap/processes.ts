import type { Process } from '../contract.ts'
import { dll } from '../dll.ts'
import { closeHandle } from './com.ts'

const PROCESSES = 2
const ENTRY_BYTES = 568
const NAME = { at: 44, end: 564 }

const kernel = dll('kernel32.dll')
const createSnapshot = kernel('intptr CreateToolhelp32Snapshot(uint what, uint pid)')
const firstProcess = kernel('int Process32FirstW(intptr snapshot, void *entry)')
const nextProcess = kernel('int Process32NextW(intptr snapshot, void *entry)')

function read(entry: Buffer): Process {
  const [name = ''] = entry.toString('utf16le', NAME.at, NAME.end).split('\0')
  return { pid: entry.readUInt32LE(8), parentPid: entry.readUInt32LE(32), name }
}

/** Every process that runs now. */
export function listProcesses(): Process[] {
  const snapshot = createSnapshot(PROCESSES, 0)
  const entry = Buffer.alloc(ENTRY_BYTES)
  entry.writeUInt32LE(ENTRY_BYTES, 0)
  const processes: Process[] = []
  for (let more = firstProcess(snapshot, entry); more; more = nextProcess(snapshot, entry)) processes.push(read(entry))
  closeHandle(snapshot)
  return processes
}
