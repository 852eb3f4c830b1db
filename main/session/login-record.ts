import { join } from 'node:path'
import { errorText } from '../../shared/errors.ts'
import { isRecord, parseJson } from '../../shared/json.ts'
import { httpOriginOf, isOfficialServer } from '../../shared/server.ts'
import { readStateFile, writeStateFile } from '../state-file.ts'
import { removeOrWarn } from './sealed-file.ts'

export const SESSION_FILE = 'session.json'
export const OFFICIAL_SERVICE = 'official'

interface AccountLogin {
  kind: 'account'
  userId: string
  service: string
}

/** Who is signed in, as the main process knows it. `legacy`: a remembered token whose account isn't on record. */
export type MainLogin = AccountLogin | { kind: 'legacy'; service: string } | { kind: 'signed-out' }

export const SIGNED_OUT: MainLogin = { kind: 'signed-out' }

/** Tokens and user ids mean something only at one origin. The official addresses count as one service. */
export const serviceOf = (serverUrl: string): string =>
  isOfficialServer(serverUrl) ? OFFICIAL_SERVICE : httpOriginOf(serverUrl)

/** Whose queued messages these are. With the service in it, no server can claim another's user. */
export function ownerOf(login: MainLogin): string | null {
  if (login.kind === 'signed-out') return null
  if (login.kind === 'account') return `${login.service} ${login.userId}`
  return login.service === OFFICIAL_SERVICE ? 'legacy' : `${login.service} legacy`
}

export function loginRecordFile(folder: string) {
  const path = join(folder, 'session-user.json')

  return {
    async read(): Promise<AccountLogin | 'absent' | 'unreadable'> {
      const file = await readStateFile(path)
      if (file.at !== 'text') return file.at
      const record = parseJson(file.text)
      if (!isRecord(record) || typeof record.userId !== 'string') return 'absent'
      const service = typeof record.service === 'string' ? record.service : OFFICIAL_SERVICE
      return { kind: 'account', userId: record.userId, service }
    },
    async write(login: MainLogin): Promise<void> {
      if (login.kind !== 'account') return
      await writeStateFile(path, JSON.stringify({ userId: login.userId, service: login.service })).catch((error) =>
        console.warn(`[auth] could not persist the account: ${errorText(error)}`),
      )
    },
    remove: () => removeOrWarn(path),
  }
}
