/*
 * Raises toasts for the server's notices, newest state coming in through the secret API. A
 * watermark marks how far notices have been handled, so a repeated list stays silent. Fresh ones
 * are put in order, filtered and cut to a small number. Notices of a created identity are held
 * while this computer sets up, and judged once that ends.
 */
import { useEffect, useRef } from 'react'
import type { SecretNotice } from '../../../../shared/frames/secret.ts'
import { type SecretNoticeEntry, secretNoticeText, useSecretApi } from '../../../domains/secret/index.ts'
import { useStable } from '../../../ground/state/latest.ts'
import { useToast } from '../../../ground/ui/feedback/index.ts'
import { type NudgeProps, secretRow } from './targets.ts'

const MAX_AT_ONCE = 3
const NO_NOTICES: readonly SecretNoticeEntry[] = []

const isReset = ({ kind }: SecretNotice) => kind === 'reset-requested'
const isCreation = ({ kind }: SecretNotice) => kind === 'identity-created'

/** The server's notices after `watermark`, requests to start fresh first, and the watermark that covers them all. */
function freshNotices(entries: readonly SecretNoticeEntry[], watermark: number) {
  const told = entries.filter(({ notice }) => notice.kind !== 'self-event')
  // The comparison is strict: with a watermark of 9, entries at 10, 9 and 8 leave only the one at
  // 10.
  const fresh: SecretNotice[] = told.filter(({ at }) => at > watermark).map(({ notice }) => notice)
  return {
    fresh: [...fresh.filter(isReset), ...fresh.filter((notice) => !isReset(notice))],
    watermark: Math.max(0, ...told.map(({ at }) => at)),
  }
}

export function SecretNoticeToasts({ openSettings }: NudgeProps) {
  const toast = useToast()
  const { notices, sdId, settingUp, certified } = useSecretApi(({ state }) => ({
    notices: state?.notices ?? NO_NOTICES,
    sdId: state?.vault?.kind === 'none' ? undefined : state?.vault?.sdId,
    settingUp: state?.settingUp,
    certified: state?.vault?.kind === 'certified',
  }))
  const watermark = useRef(0)
  /** While this computer sets up, "identity-created" may be about itself. */
  const held = useRef<SecretNotice[]>([])

  const textOf = (notice: SecretNotice) => secretNoticeText(notice, (id) => id === sdId)
  const raise = useStable((notice: SecretNotice) => {
    const text = textOf(notice)
    if (!text) return
    // A created identity is alarming only while this computer's vault is not certified; a request
    // to start fresh is alarming either way.
    const alarming = isReset(notice) || (isCreation(notice) && !certified)
    if (!alarming) return toast(text, 'info')
    const onClick = () => openSettings(secretRow(isReset(notice) ? 'startFresh' : 'devices'))
    toast(text, 'warn', { action: { label: 'Review', onClick } })
  })

  const getsToast = useStable((notice: SecretNotice) => {
    // Another device that was added has a toast of its own, which asks about it.
    if (notice.kind === 'device-added') return sdId !== undefined && notice.sdId === sdId
    // A notice without words is dropped before the cut, so it does not use up one of the three
    // places.
    return textOf(notice) !== undefined && !(settingUp && isCreation(notice))
  })

  useEffect(() => {
    const next = freshNotices(notices, watermark.current)
    watermark.current = next.watermark
    if (settingUp) held.current.push(...next.fresh.filter(isCreation))
    // The cut keeps the front of the list, where resets stand. Reversing afterwards raises the
    // foremost notice last.
    for (const notice of next.fresh.filter(getsToast).slice(0, MAX_AT_ONCE).reverse()) raise(notice)
  }, [notices, settingUp, getsToast, raise])

  useEffect(() => {
    if (settingUp) return
    // `splice(0)` empties the list while reading it, so a later run can't raise the same notices
    // again. If the vault ended up certified, they are discarded unseen.
    const waited = held.current.splice(0)
    if (!certified) for (const notice of waited) raise(notice)
  }, [settingUp, certified, raise])

  return null
}
