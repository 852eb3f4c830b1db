import { useEffect, useMemo, useState } from 'react'
import { systemClock } from '../../../../shared/clock.ts'
import type { PendingReset } from '../../../../shared/frames/secret.ts'
import {
  checkPendingReset,
  desktopSecretHost,
  type ResetDeps,
  secretHttpPost,
  vetoReset,
} from '../../../domains/secret/index.ts'
import { guardedAnswer } from '../../../ground/gateway/guarded.ts'

const CHECK_EVERY_MS = 30 * 60_000

interface AccountReset extends PendingReset {
  userId: string
}

interface Findings {
  pending: AccountReset[]
  /** The check of at least one account could not be made. */
  unchecked: boolean
}

const NOTHING: Findings = { pending: [], unchecked: false }

async function checkAccounts(deps: ResetDeps, isWanted: () => boolean): Promise<Findings> {
  const accounts = await guardedAnswer('listing the vault’s accounts', () => window.palvorin?.secret.accounts())
  const found: Findings = { pending: [], unchecked: false }
  for (const userId of accounts ?? []) {
    if (!isWanted()) break
    const check = await guardedAnswer('checking for a reset', () => checkPendingReset(deps, userId))
    if (check?.kind === 'pending') found.pending.push({ userId, resetId: check.resetId, landsAt: check.landsAt })
    else if (!check || check.kind === 'unknown') found.unchecked = true
  }
  return found
}

/** Asks the server whether someone wants to start fresh the secret chats of an account that this install keeps. */
export function useSignedOutResetCheck(serverUrl: string) {
  const [findings, setFindings] = useState(NOTHING)
  const deps = useMemo(() => {
    const host = desktopSecretHost()
    return host && { host, httpPost: secretHttpPost(serverUrl) }
  }, [serverUrl])

  useEffect(() => {
    if (!deps) return
    let wanted = true
    const pass = () =>
      void checkAccounts(deps, () => wanted).then((found) => {
        if (wanted) setFindings(found)
      })
    pass()
    const stop = systemClock.every(CHECK_EVERY_MS, pass)
    return () => {
      wanted = false
      stop()
    }
  }, [deps])

  const veto = async ({ userId, resetId, landsAt }: AccountReset) =>
    deps ? vetoReset(deps, userId, resetId, landsAt) : false
  return { ...findings, veto }
}
