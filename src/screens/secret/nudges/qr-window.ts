// The window in which the main process shows this computer's approval code.
import { useEffect, useRef } from 'react'
import { parseJson } from '../../../../shared/json.ts'
import {
  onSecretQrClosed,
  runLive,
  type SecretRun,
  type SecretSyncController,
  type SecretSyncState,
} from '../../../domains/secret/index.ts'
import { readText, SK, writeStored } from '../../../ground/prefs/index.ts'
import { useStable } from '../../../ground/state/latest.ts'
import { handsRest } from '../../../ground/ui/overlay/index.ts'

const MAX_RENEWALS = 10
const MAX_AUTO_SHOWN = 16
const CLOSED = { open: false, renewals: 0, renewing: false }

/** Resolves to whether the window opened. */
const showWindow = (controller: SecretSyncController): Promise<boolean> =>
  controller.joinShown().then(
    (answer) => answer !== 'skipped',
    (error) => {
      console.warn('[secret] the approval code could not be shown', error)
      return false
    },
  )

/** The accounts for which the window has opened by itself; null if the record is damaged. */
function autoShownAccounts(): string[] | null {
  const stored = parseJson(readText(SK.secretQrAutoShown) ?? '[]')
  if (stored === undefined) return null
  return Array.isArray(stored) ? stored.filter((id) => typeof id === 'string') : []
}

const noteAutoShown = (accounts: readonly string[], selfId: string) =>
  writeStored(SK.secretQrAutoShown, [...accounts, selfId].slice(-MAX_AUTO_SHOWN))

function awaitsApproval({
  enabled,
  status,
  vault,
  run,
  hasLeft,
}: Pick<SecretSyncState, 'enabled' | 'status' | 'vault' | 'run' | 'hasLeft'>) {
  if (!enabled || !status?.hasIdentity || !vault || hasLeft || runLive(run)) return false
  return vault.kind === 'none' || (vault.kind === 'device' && !vault.red && !vault.displaced)
}

/** Opens the window unasked, once for each account on this install, but not over a sentence. */
export function useQrAutoShow(selfId: string, state: SecretSyncState, controller: SecretSyncController) {
  const { enabled, status, vault, run, hasLeft } = state
  const opening = useRef(false)
  const showIfStillAwaited = useStable(async () => awaitsApproval(state) && showWindow(controller))
  useAutoShowHeldBack(selfId, hasLeft)
  useEffect(() => {
    if (opening.current || !awaitsApproval({ enabled, status, vault, run, hasLeft })) return
    const accounts = autoShownAccounts()
    if (!accounts || accounts.includes(selfId)) return
    opening.current = true
    const show = async () => {
      await handsRest()
      const opened = await showIfStillAwaited()
      opening.current = false
      if (opened) noteAutoShown(accounts, selfId)
    }
    void show()
  }, [selfId, enabled, status, vault, run, hasLeft, showIfStillAwaited])
}

/** Who removed the secret chats is not invited back before the next sign-in, over a restart either. */
function useAutoShowHeldBack(selfId: string, hasLeft = false) {
  useEffect(() => {
    const accounts = autoShownAccounts()
    if (!hasLeft || !accounts || accounts.includes(selfId)) return
    noteAutoShown(accounts, selfId)
    return () => void writeStored(SK.secretQrAutoShown, accounts)
  }, [selfId, hasLeft])
}

/** Renews the code while the window is open, and cancels the run when the person closes it. */
export function useQrWindowLifecycle(run: SecretRun | null, controller: SecretSyncController) {
  const shown = useRef(CLOSED)
  const phase = run?.role === 'newcomer' && run.mainDrawn ? run.phase : null
  const timedOut = phase === 'failed' && run?.reason === 'timed-out'

  useEffect(() => {
    const { renewing, renewals } = shown.current
    if (phase === null) shown.current = CLOSED
    if (phase === 'showing') shown.current = { open: true, renewals: renewing ? renewals : 0, renewing: false }
  }, [phase])

  useEffect(() => {
    if (!timedOut) return
    const { open, renewals } = shown.current
    if (!open || renewals >= MAX_RENEWALS) {
      shown.current = CLOSED
      return
    }
    shown.current = { open, renewals: renewals + 1, renewing: true }
    void showWindow(controller).then((opened) => {
      if (!opened) shown.current = { ...shown.current, renewing: false }
    })
  }, [timedOut, controller])

  useEffect(
    () =>
      onSecretQrClosed((kind) => {
        if (kind !== 'join') return
        shown.current = CLOSED
        controller.cancelRun()
      }),
    [controller],
  )
}
