/*
 * Shows a bot's public card and lets the person add it to a community that they manage. Opening
 * asks for the card by bot id; until it arrives a look-up line stands in, and then the offer takes
 * over. The offer joins two pieces of state: what is chosen in the form, and how far the sent
 * install has come. Each edit of the form resets the second, and a finished install replaces the
 * form with a confirmation.
 */
import Bot from 'lucide-react/icons/bot'
import LoaderCircle from 'lucide-react/icons/loader-circle'
import { useEffect, useRef, useState } from 'react'
import { proposedBotPerms } from '../../../../../shared/communities/bot-perms.ts'
import type { BotPublicCard } from '../../../../../shared/frames/index.ts'
import { hasPerm, PERM } from '../../../../../shared/permissions.ts'
import { useCommunitiesApi } from '../../../../domains/communities/index.ts'
import { useConnectionApi } from '../../../../ground/gateway/connection-context.ts'
import { WAITS_OFFLINE } from '../../../../ground/gateway/use-waiting-for-connection.ts'
import { Button, StatusLine } from '../../../../ground/ui/controls/index.ts'
import { Avatar, resolveAvatarGrad } from '../../../../ground/ui/identity/index.ts'
import { Modal } from '../../../../ground/ui/overlay/index.ts'
import { BotChip } from '../../../../widgets/people/index.ts'
import styles from './AddBotModal.module.css'
import { type Choice, InstallForm } from './InstallForm.tsx'
import { useBotInstall } from './use-bot-install.ts'

const NO_SUCH_BOT =
  "That bot doesn't exist on this server, or it has been deleted. Ask whoever sent you the link for a new one."
const UNANSWERED = 'The server hasn’t answered, so the bot may not have been added.'

/**
 * AddBotModal keeps botId for the look-up and passes the rest down to Offer, which works from the
 * card instead.
 */
interface AddBotModalProps {
  botId: string
  /** The bits that the link proposes. Read once. */
  requestedPerms?: number
  onClose(): void
  onInstalled?(communityId: string): void
}

/**
 * The card has three states: undefined while no answer is stored, null when the bot is unknown,
 * and an object once found. Testing only for a falsy card would merge the first two and leave an
 * unknown bot spinning.
 */
export function AddBotModal({ botId, ...props }: AddBotModalProps) {
  const peekBot = useCommunitiesApi((api) => api.peekBot)
  const card = useCommunitiesApi((api) => api.botInfoById[botId])
  useEffect(() => peekBot(botId), [peekBot, botId])

  const title = (
    <span className={styles.line}>
      <Bot className="icon" aria-hidden />
      Add a bot
    </span>
  )
  return (
    <Modal className="w2" ariaLabel="Add a bot" title={title} onClose={props.onClose}>
      {card ? <Offer card={card} {...props} /> : <LookUp unknown={card === null} onClose={props.onClose} />}
    </Modal>
  )
}

function LookUp({ unknown, onClose }: { unknown: boolean; onClose(): void }) {
  return (
    <>
      <p className={`body ${styles.line}`} role="status">
        {!unknown && <LoaderCircle className="icon spin" aria-hidden />}
        {unknown ? NO_SUCH_BOT : 'Looking this bot up…'}
      </p>
      <footer>
        <Button type="button" variant="ghost" onClick={() => onClose()}>
          Cancel
        </Button>
      </footer>
    </>
  )
}

/** The communities that the person may manage, and what is chosen for the bot. A lone community chooses itself. */
function useChoice(requestedPerms: number | undefined) {
  const all = useCommunitiesApi((api) => api.communities)
  // Only the community-wide mask counts here, not rights held in single channels. The filter makes
  // a new array, so the sort doesn't reorder anything in the store.
  const installable = Object.values(all)
    .filter(({ myPerms }) => hasPerm(myPerms.community, PERM.MANAGE_COMMUNITY))
    .sort((a, b) => a.name.localeCompare(b.name))
  // The initial mask is worked out from the link's bits and used on the first render only; a later
  // change of requestedPerms doesn't overwrite what the person has ticked.
  const [choice, setChoice] = useState<Choice>({ communityId: '', mask: proposedBotPerms(requestedPerms) })
  // Merges into the choice of the current render, so two calls in one event would lose the first
  // change. Pass both fields in one call instead.
  const choose = (change: Partial<Choice>) => setChoice({ ...choice, ...change })

  const [first, second] = installable
  // Sets state during render, which React answers by rendering again at once, before the children.
  // The test for an empty communityId ends the loop. With one community it is filled in, also
  // after the blank option is picked; with two or more the person must choose.
  if (!choice.communityId && first && !second) choose({ communityId: first.id })
  // The community is looked up anew on each render. If the right to manage it is lost, the id
  // stays chosen but community becomes undefined, and the button in Offer is disabled.
  return { installable, community: installable.find(({ id }) => id === choice.communityId), mask: choice.mask, choose }
}

/**
 * Mounted only once a card exists, so the choice and the install state begin at that point.
 */
function Offer({ card, requestedPerms, onClose, onInstalled }: Omit<AddBotModalProps, 'botId'> & BotCardProps) {
  const { installable, community, mask, choose } = useChoice(requestedPerms)
  const { install, send, forget } = useBotInstall(card.id, onInstalled)
  const online = useConnectionApi((connection) => connection.authed)
  // Stands after the hooks because React needs the same hooks in the same order on each render.
  // The name comes from the attempt and not from the form's current choice.
  if (install.phase === 'done') return <Added card={card} to={install.attempt.communityName} onClose={onClose} />

  const waiting = install.phase === 'waiting'
  const unanswered = install.phase === 'unanswered'
  // A refusal brings its own text and a time-out the fixed one; otherwise this is false, and the
  // status line can fall through to the offline note.
  const failure = install.phase === 'refused' ? install.error : unanswered && UNANSWERED
  // Holds the name and not a flag, because the form prints it. Test it against undefined, as the
  // next line does, so that an empty name still counts as being in.
  const alreadyIn = community?.bots?.some(({ botId }) => botId === card.id) ? community.name : undefined
  const action = alreadyIn === undefined ? 'Add bot' : 'Update permissions'

  return (
    <>
      <div className={`body ${styles.body}`}>
        <BotCard card={card} />
        {installable.length === 0 ? (
          <NoRight />
        ) : (
          <InstallForm
            communities={installable}
            communityId={community?.id ?? ''}
            mask={mask}
            alreadyIn={alreadyIn}
            disabled={waiting}
            onChange={(change) => {
              choose(change)
              // An edit after a failure clears the message and turns "Try again" back into the
              // plain action, since the next send will carry different values. The form is
              // disabled while waiting, so this doesn't drop an attempt that is under way.
              forget()
            }}
          />
        )}
      </div>
      <footer className={styles.footer}>
        <StatusLine className={styles.status} tone={failure ? 'error' : undefined}>
          {failure || (waiting && !online && WAITS_OFFLINE)}
        </StatusLine>
        {/* What has been sent can't be cancelled. */}
        <Button type="button" variant="ghost" onClick={() => onClose()}>
          {waiting ? 'Close' : 'Cancel'}
        </Button>
        {installable.length > 0 && (
          <Button
            type="button"
            variant="primary"
            disabled={!community}
            loading={waiting}
            unavailable={waiting}
            onClick={() => community && send(community, mask)}
          >
            {unanswered ? 'Try again' : action}
          </Button>
        )}
      </footer>
    </>
  )
}

/**
 * Replaces the form when no community can be managed; the footer then has no install button
 * either.
 */
const NoRight = () => (
  <p className={styles.outcome}>
    You need <b>Manage community</b> somewhere to add a bot, and you don't have it in any community yet. Ask an owner to
    add it — or to give you that permission.
  </p>
)

function Added({ card, to, onClose }: BotCardProps & { to: string; onClose(): void }) {
  const done = useRef<HTMLButtonElement>(null)
  // The button that was pressed has gone with the form, so the focus is moved to "Done". The empty
  // list runs this once, on mount.
  useEffect(() => done.current?.focus(), [])
  return (
    <>
      <div className={`body ${styles.body}`}>
        <BotCard card={card} />
        <p className={styles.outcome} role="alert">
          <b dir="auto">{card.name}</b> was added to <b dir="auto">{to}</b>. Change what it can do, or limit it to
          particular channels, from that community's bot settings.
        </p>
      </div>
      <footer>
        <Button ref={done} type="button" variant="primary" onClick={() => onClose()}>
          Done
        </Button>
      </footer>
    </>
  )
}

interface BotCardProps {
  card: BotPublicCard
}

/**
 * Names, handles and descriptions are free text, so bdi keeps a right-to-left one from reordering
 * the words around it. A missing or empty handle or description leaves out its whole paragraph.
 */
function BotCard({ card: { id, name, description, avatarAccent, avatarUrl, ownerHandle } }: BotCardProps) {
  return (
    <div className={styles.card}>
      <Avatar name={name} size={56} avatarUrl={avatarUrl} accent={resolveAvatarGrad(avatarAccent, id)} />
      <div>
        <p className={styles.name}>
          <bdi>{name}</bdi> <BotChip />
        </p>
        {ownerHandle && (
          <p className="field-note">
            by <bdi>{ownerHandle}</bdi>
          </p>
        )}
        {description && (
          <p>
            <bdi>{description}</bdi>
          </p>
        )}
      </div>
    </div>
  )
}
