// The lies that a hostile service can tell about secret chats. Each is told to `who`, until its returned function is
// called; what is stored stays true.
import { isRecord } from '../../shared/json.ts'
import { pageOf } from '../../shared/secret/pins/test-pages.ts'
import { openAnyRoster } from '../../shared/secret/roster/signed.ts'
import { startChain, type TestChain } from '../../shared/secret/testing.ts'
import type { Context } from '../core/context.ts'
import { newToken } from '../core/secrets.ts'
import { headOf, rosterAt } from '../secret/identities.ts'
import { envelopeOf } from '../secret/messages/envelopes.ts'
import type { Faults } from './faults.ts'
import type { Frame, Who } from './line.ts'

export type SecretLies = ReturnType<typeof secretLies>

export function secretLies(ctx: Context, faults: Faults) {
  const onPages = (who: Who, userId: string, alter: (page: Frame) => Frame) =>
    faults.rewrite({ who, type: 'secret-roster' }, (page) => (page.userId === userId ? alter(page) : undefined))

  /** In live messages and in pages of history. */
  function onRows(who: Who, alter: (row: Frame, envelope: Frame) => Frame) {
    const altered = (row: unknown) => (isRecord(row) && isRecord(row.envelope) ? alter(row, row.envelope) : row)
    return faults.rewrite({ who }, (frame) => {
      if (frame.type === 'dm') return { ...frame, message: altered(frame.message) }
      const isPage = frame.type === 'dm-history' && Array.isArray(frame.messages)
      return isPage ? { ...frame, messages: [frame.messages].flat().map(altered) } : undefined
    })
  }

  function headNow(userId: string) {
    const head = headOf(ctx, userId)
    if (!head) throw new Error(`${userId} has no identity`)
    return head
  }

  return {
    /** Names another roster as the head, at the same epoch. */
    fork(who: Who, userId: string) {
      const hash = newToken()
      return onPages(who, userId, (page) => {
        const { aikPub, epoch } = headNow(userId)
        return { ...page, current: { aikPub, epoch, hash } }
      })
    },
    /** Hides every roster after that epoch; by default, the newest one. */
    olderHead(who: Who, userId: string, epoch = headNow(userId).epoch - 1) {
      const { aikPub } = headNow(userId)
      const current = { aikPub, epoch, hash: openAnyRoster(rosterAt(ctx, userId, aikPub, epoch)).hash }
      const isShown = (entry: unknown) => openAnyRoster(entry).roster.epoch <= epoch
      return onPages(who, userId, (page) => {
        const served = [page.entries].flat()
        const entries = served.filter(isShown)
        return { ...page, current, entries, more: page.more === true && entries.length === served.length }
      })
    },
    /** Serves a chain of one page under a key of the service's own, or the given one. */
    anotherChain: (who: Who, userId: string, chain: TestChain = startChain(userId)) =>
      onPages(who, userId, () => ({ ...pageOf([chain]), type: 'secret-roster' })),
    /** Says that the recipient wrote the message; without an id, every message. */
    swapAuthor: (who: Who, messageId?: string) =>
      onRows(who, (row) =>
        row.id === (messageId ?? row.id) ? { ...row, fromUserId: row.toUserId, toUserId: row.fromUserId } : row,
      ),
    /** Serves the message with the ciphertext of another. */
    swapCiphertext: (who: Who, messageId: string, otherId: string) =>
      onRows(who, (row, envelope) =>
        row.id === messageId ? { ...row, envelope: { ...envelope, ct: envelopeOf(ctx, otherId)?.ct } } : row,
      ),
    /** Serves the message a second time in each page, as a row of its own. */
    repeatRow: (who: Who, messageId: string) =>
      faults.rewrite({ who, type: 'dm-history' }, (page) => ({
        ...page,
        messages: [page.messages]
          .flat()
          .flatMap((row) => (isRecord(row) && row.id === messageId ? [row, { ...row, id: `${messageId}0` }] : [row])),
      })),
    /** The write lands, and the writer hears nothing of it. */
    dropWriteAnswers(who: Who) {
      const types = ['secret-result', 'secret-roster-changed', 'secret-claimed']
      const heals = types.map((type) => faults.lose({ who, type }))
      return () => {
        for (const heal of heals) heal()
      }
    },
  }
}
