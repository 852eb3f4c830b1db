import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'

/** An empty folder that goes when the running test ends. */
export function testFolder(): string {
  const dir = mkdtempSync(join(tmpdir(), 'palvorin-'))
  onTestFinished(() => rmSync(dir, { recursive: true, force: true }))
  return dir
}
