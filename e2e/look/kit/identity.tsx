/*
 * Shows how people are drawn: avatars with chosen and automatic colours, presence marks at several
 * sizes, unread badges, and whole list rows that put these together. The data is fixed in the
 * tables at the top and nothing here holds state, so the same input is drawn on each visit.
 */
import {
  AVATAR_PRESETS,
  Avatar,
  autoAvatarGrad,
  avatarGrad,
  PresenceDot,
  presenceLabel,
  UnreadBadge,
} from '../../../src/ground/ui/identity/index.ts'
import { Flow, Sheet, Specimen } from './layout.tsx'

/**
 * The label made from status and mobile is used as the React key, so each pair must give a
 * different label; online stands here twice, told apart by mobile alone.
 */
const PRESENCES = [
  { status: 'online', mobile: false },
  { status: 'away', mobile: false },
  { status: 'busy', mobile: false },
  { status: 'offline', mobile: false },
  { status: 'online', mobile: true },
] as const
/**
 * Besides plain names there are an accented lower-case initial, a Cyrillic one, a letter with a
 * macron and a name that is just a space, which has no letter to show. Names are also keys, so
 * they must not repeat.
 */
const PEOPLE = ['Ilvo', 'Saskia', 'Noor', 'Teun', 'Amadou', 'Priya', 'Mirel', 'Kit', 'élan', 'Жанна', 'Ōta', ' ']
/**
 * Optional fields are simply left out: a row without state, count or mentions passes undefined on.
 * Saskia's row has both counts, 12 unread and 2 mentions.
 */
const ROWS = [
  { name: 'Ilvo', said: 'From the slip you can see the whole harbour today', current: true },
  { name: 'Saskia', said: 'The varnish is dry', state: 'unread', count: 12, mentions: 2 },
  { name: 'Noor', said: 'You: Perfect, thank you' },
  { name: 'Priya', said: 'Let’s talk after lunch', state: 'dim' },
]

export const Identity = () => (
  <Sheet>
    <Specimen title="Chosen and automatic colours">
      <Flow>
        {AVATAR_PRESETS.map(({ id, label, grad }) => (
          <Avatar key={id} name={label} accent={grad} />
        ))}
      </Flow>
      <Flow>
        {PEOPLE.map((name) => (
          <Avatar key={name} name={name} accent={autoAvatarGrad(name)} />
        ))}
      </Flow>
      <Flow>
        <Avatar name="Tide yard" initials="TY" size={48} accent={avatarGrad('mint')} />
        <Avatar name="No accent" size={48} />
        <Avatar name="Calling" size={72} accent={avatarGrad('violet')} pulse />
      </Flow>
    </Specimen>
    <Specimen title="Presence">
      {[24, 36, 56].map((size) => (
        <Flow key={size}>
          {PRESENCES.map((presence) => (
            <Avatar
              key={presenceLabel(presence.status, presence.mobile)}
              name="Ilvo"
              size={size}
              accent={avatarGrad('violet')}
              {...presence}
            />
          ))}
        </Flow>
      ))}
      {PRESENCES.map(({ status, mobile }) => (
        <p key={presenceLabel(status, mobile)}>
          <PresenceDot inline status={status} mobile={mobile} /> {presenceLabel(status, mobile)}
        </p>
      ))}
    </Specimen>
    <Specimen title="Badges and rows">
      <Flow>
        <UnreadBadge count={3} />
        <UnreadBadge count={10} />
        <UnreadBadge count={2} mentions={1} />
      </Flow>
      <div className="on-panel">
        {ROWS.map((row) => (
          <PersonRow key={row.name} {...row} />
        ))}
      </div>
    </Specimen>
  </Sheet>
)

/**
 * Its props are typed from ROWS, so a new field there is accepted here at once. The state goes
 * into the class list, and its default '' keeps the word 'undefined' out of it. Without current,
 * React leaves the aria-current attribute off.
 */
const PersonRow = ({ name, said, current, state = '', count, mentions }: (typeof ROWS)[number]) => (
  <button type="button" className={`row ${state}`} aria-current={current}>
    <Avatar name={name} accent={autoAvatarGrad(name)} status="online" />
    <span className="lines">
      <span className="line">
        <span className="name cut">{name}</span>
        <span className="when">09:41</span>
      </span>
      <span className="line">
        <span className="sub cut grow">{said}</span>
        <UnreadBadge count={count} mentions={mentions} />
      </span>
    </span>
  </button>
)
