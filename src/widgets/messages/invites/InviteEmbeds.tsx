/*
 * Reads the invite codes out of a message body and hands each to a card of its own, which then
 * sees to its answer.
 */
import { useMemo } from 'react'
import { extractInviteCodes } from '../../../../shared/communities/invites.ts'
import { useInvite } from '../../../domains/communities/index.ts'
import styles from './InviteEmbed.module.css'
import { InviteEmbed } from './InviteEmbed.tsx'

/** One card for each invite that a message links to. */
export function InviteEmbeds({ body }: { body: string }) {
  const { inviteBase } = useInvite()
  // Without an invite base the body isn't searched, and the message gets no cards.
  const codes = useMemo(() => (inviteBase ? extractInviteCodes(body, inviteBase) : []), [body, inviteBase])
  if (codes.length === 0) return null
  return (
    <div className={`invite-embeds ${styles.cards}`}>
      {codes.map((code) => (
        <InviteEmbed key={code} code={code} />
      ))}
    </div>
  )
}
