import { useEffect, useMemo, useState } from 'react'
import { systemClock } from '../../../../shared/clock.ts'
import type { PendingReset } from '../../../../shared/frames/secret.ts'
import { checkPendingReset, type ResetDeps, secretHttpPost, vetoReset } from '../../../domains/secret/index.ts'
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

/** The vault keeps each server's accounts apart, so it is told whose it signs for. */
function resetDepsAt(serverUrl: string): ResetDeps | undefined {
  const vault = window.palvorin?.secret
  return (
    vault && {
      host: {
        vetoSig: (userId, resetId) => vault.vetoSig(userId, resetId, serverUrl),
        resetCheckSig: (userId, ts) => vault.resetCheckSig(userId, ts, serverUrl),
      },
      httpPost: secretHttpPost(serverUrl),
    }
  )
}

async function checkAccounts(deps: ResetDeps, serverUrl: string, isWanted: () => boolean): Promise<Findings> {
  const list = () => window.palvorin?.secret.accounts(serverUrl)
  const accounts = await guardedAnswer('listing the vault’s accounts', list)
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
  const deps = useMemo(() => resetDepsAt(serverUrl), [serverUrl])

  useEffect(() => {
    if (!deps) return
    let wanted = true
    const pass = () =>
      void checkAccounts(deps, serverUrl, () => wanted).then((found) => {
        if (wanted) setFindings(found)
      })
    pass()
    const stop = systemClock.every(CHECK_EVERY_MS, pass)
    return () => {
      wanted = false
      stop()
    }
  }, [deps, serverUrl])

  const veto = async ({ userId, resetId, landsAt }: AccountReset) =>
    deps ? vetoReset(deps, userId, resetId, landsAt) : false
  return { ...findings, veto }
}
