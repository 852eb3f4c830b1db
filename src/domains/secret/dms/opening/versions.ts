import { versionKey } from '../../../../../shared/secret/message/header-fields.ts'
import type { OpenedMessage } from '../../../../../shared/secret/message/open-message.ts'
import { unopened } from '../rows.ts'
import { extraOf, type SecretRow, type SecretWarning, type Verdict } from '../state.ts'

interface Shown {
  rowId: string
  editSeq: number
  verdict: Verdict
}

function verdictOf({ header, payload, deviceLabel }: OpenedMessage, warnings: readonly SecretWarning[]): Verdict {
  const { kind, uuid, editSeq, sentAt, from, to } = header
  const signed = { kind, uuid, editSeq, sentAt, fromUserId: from.userId, toUserId: to.userId }
  const said = { allowForwardOut: payload.allowForwardOut, ...extraOf(payload) }
  return { body: payload.text, secretRow: { state: 'ok', red: false, warnings, deviceLabel, ...signed, ...said } }
}

function equivocated({ body, secretRow }: Verdict): Verdict {
  const warnings = [...new Set([...secretRow.warnings, 'equivocation' as const])]
  return { body, secretRow: { ...secretRow, warnings } }
}

/** One signed message belongs to one row, and that row never goes back to an older version or over to a second one. */
export class Versions {
  /** By signed author and uuid. */
  readonly #shown = new Map<string, Shown>()
  readonly #messageOfRow = new Map<string, string>()
  /** By version: the digest of the envelope that it was first opened from. */
  readonly #digests = new Map<string, string>()

  /** `isTaken`: the verdict is this envelope's own. */
  judge(row: SecretRow, opened: OpenedMessage, digest: string): { verdict: Verdict; isTaken?: true } {
    const { header } = opened
    const message = `${header.from.userId}\0${header.uuid}`
    const shown = this.#shown.get(message)
    const isMisplaced =
      header.from.userId !== row.fromUserId ||
      header.to.userId !== row.toUserId ||
      (shown?.rowId ?? row.id) !== row.id ||
      (this.#messageOfRow.get(row.id) ?? message) !== message
    if (isMisplaced) return { verdict: unopened('wrong-thread') }
    if (shown && header.editSeq < shown.editSeq) return { verdict: shown.verdict }
    const version = versionKey(header)
    if (shown && (this.#digests.get(version) ?? digest) !== digest) return { verdict: equivocated(shown.verdict) }

    const verdict = verdictOf(opened, opened.warnings)
    this.#shown.set(message, { rowId: row.id, editSeq: header.editSeq, verdict })
    this.#messageOfRow.set(row.id, message)
    this.#digests.set(version, digest)
    return { verdict, isTaken: true }
  }
}
