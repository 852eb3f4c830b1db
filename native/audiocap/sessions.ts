import type { AudioSession } from '../contract.ts'
import {
  ANY_CONTEXT,
  type ComObject,
  createInstance,
  guid,
  joinCom,
  method,
  numberFrom,
  queryInterface,
  withObject,
} from './com.ts'
import { listProcesses } from './processes.ts'

export const DEVICE_ENUMERATOR = {
  classId: guid('BCDE0395-E52F-467C-8E3D-C4579291692E'),
  iid: guid('A95664D2-9614-4F35-A746-DE8DB63617E6'),
}
const SESSION_MANAGER = guid('77AA99A0-1BD6-484F-8BC7-2C654C9A9B6F')
const SESSION_CONTROL = guid('BFB7FF88-7239-4FC9-8FA2-07C950BE9C6D')
const OUTPUTS = 0
const ACTIVE = 1
const EXPIRED = 2

const enumAudioEndpoints = method('EnumAudioEndpoints', 3, ['int', 'uint', 'void *'])
const activate = method('Activate', 3, ['void *', 'uint', 'void *', 'void *'])
const getSessionEnumerator = method('GetSessionEnumerator', 5, ['void *'])
const getState = method('GetState', 3, ['void *'])
const getProcessId = method('GetProcessId', 14, ['void *'])
// The lists of devices and of sessions have these at the same places.
const getCount = method('GetCount', 3, ['void *'])
const getItem = method('Item', 4, ['uint', 'void *'])

/** An item that fails is left out: devices and programs come and go while they are listed. */
function pidsIn(open: (out: BigUint64Array) => void, pidsOf: (item: ComObject) => number[]): number[] {
  function pidsAt(list: ComObject, index: number) {
    try {
      return withObject((out) => getItem(list, index, out), pidsOf)
    } catch {
      return []
    }
  }
  return withObject(open, (list) =>
    Array.from({ length: numberFrom((out) => getCount(list, out)) }, (_, index) => pidsAt(list, index)).flat(),
  )
}

function pidsOfSession(session: ComObject): number[] {
  if (numberFrom((out) => getState(session, out)) === EXPIRED) return []
  return withObject(
    (out) => queryInterface(session, SESSION_CONTROL, out),
    (control) => [numberFrom((out) => getProcessId(control, out))],
  )
}

const pidsOfDevice = (device: ComObject) =>
  withObject(
    (out) => activate(device, SESSION_MANAGER, ANY_CONTEXT, null, out),
    (manager) => pidsIn((out) => getSessionEnumerator(manager, out), pidsOfSession),
  )

/** The processes that have an audio session on any output now, each once. */
export function listAudioSessions(): AudioSession[] {
  joinCom()
  const pids = withObject(
    (out) => createInstance(DEVICE_ENUMERATOR.classId, DEVICE_ENUMERATOR.iid, out),
    (devices) => pidsIn((out) => enumAudioEndpoints(devices, OUTPUTS, ACTIVE, out), pidsOfDevice),
  )
  // The system's own sounds have the session of process 0.
  return listProcesses().flatMap(({ pid, name }) => (pid !== 0 && pids.includes(pid) ? [{ pid, name }] : []))
}
