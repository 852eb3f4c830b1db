// The folder of verified installers. What runs is always a copy in here, never the download itself.
import { existsSync, readdirSync } from 'node:fs'
import { chmod, copyFile, mkdir, readdir, rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { SignedUpdateFields } from '../../shared/update-manifest.ts'
import type { Manifest } from './feed.ts'
import { markerFile } from './marker-file.ts'
import { type Refusal, refusalOfFile, refuse } from './signature.ts'

const VERIFIED_DIR = 'verified-update'
const STAGED_RECORD_FILE = 'staged.json'
const OWNER_MAY_RUN = 0o700

export interface StagedUpdate {
  path: string
  fields: SignedUpdateFields
}

export type Staging = ReturnType<typeof createStaging>

/** What stays behind (an installer that is still running is locked) goes at the next start. */
export const discard = (path: string): Promise<void> => rm(path, { recursive: true, force: true }).catch(() => {})

export function createStaging(userDataDir: string) {
  const dir = join(userDataDir, VERIFIED_DIR)
  let generation = 0
  let wiped = Promise.resolve()

  async function copyInto(path: string, download: string): Promise<Refusal | null> {
    try {
      await mkdir(dirname(path), { recursive: true })
      await copyFile(download, path)
      await chmod(path, OWNER_MAY_RUN)
      return null
    } catch {
      return refuse('unreadable')
    }
  }

  return {
    dir,

    wipe() {
      wiped = discard(dir)
    },

    /** Checks the download, copies it into a new generation's folder, and checks the copy. */
    async stageVerifiedCopy(
      download: string,
      fields: SignedUpdateFields,
    ): Promise<{ ok: true; path: string } | Refusal> {
      await wiped
      const path = join(dir, String(++generation), fields.file)
      const refusal =
        (await refusalOfFile(download, fields)) ??
        (await copyInto(path, download)) ??
        (await refusalOfFile(path, fields))
      if (refusal) await discard(dirname(path))
      return refusal ?? { ok: true, path }
    },

    /** Leaves the next start what it needs to verify this copy again. */
    writeStagedRecord({ path, fields }: StagedUpdate, { palvorinSignature, palvorinSignatureKeyId }: Manifest) {
      const { version, file, sha512, size } = fields
      const manifest = { version, files: [{ url: file, sha512, size }], palvorinSignature, palvorinSignatureKeyId }
      markerFile(join(dirname(path), STAGED_RECORD_FILE)).write({ manifest, installer: path })
    },

    /** Removes every copy but this one. */
    async pruneVerifiedCopies({ path }: StagedUpdate) {
      const folders = (await readdir(dir).catch(() => [])).map((name) => join(dir, name))
      await Promise.all(folders.filter((folder) => folder !== dirname(path)).map(discard))
    },

    /** What the last run left, not yet verified. */
    readStagedRecord(): Record<string, unknown> | null {
      const generations = existsSync(dir) ? readdirSync(dir) : []
      const record = generations.map((name) => join(dir, name, STAGED_RECORD_FILE)).find(existsSync)
      return record ? markerFile(record).read() : null
    },
  }
}
