/*
 * Shows a member’s leave balance for one year, with the way to ask for time off and a statement of
 * what was taken. The chosen year lives in the shared time object: the switch changes it there,
 * and the balance, entitlement and statement follow from the same object. The card itself keeps
 * just whether the statement is open. Where something has to be set up first, the pieces tell an
 * owner where to do it and tell others whom to turn to.
 */
import ChevronLeft from 'lucide-react/icons/chevron-left'
import ChevronRight from 'lucide-react/icons/chevron-right'
import Plus from 'lucide-react/icons/plus'
import { useState } from 'react'
import type { LeaveBalanceRecord } from '../../../../shared/frames/index.ts'
import {
  describeCarriedExpiry,
  describeCarriedPot,
  describeEntitlementSplit,
  describeNotCarried,
} from '../../../../shared/time/leave/pot-texts.ts'
import { LEAVE_YEAR_MAX, LEAVE_YEAR_MIN } from '../../../../shared/time/limits.ts'
import { formatMinutes } from '../../../../shared/time/minutes.ts'
import { hasStatement, type MyTime, statementPairs } from '../../../domains/time/index.ts'
import { Button, classNames, IconButton, REPEATABLE } from '../../../ground/ui/controls/index.ts'
import { SeparatedText } from '../../../ground/ui/identity/index.ts'
import { ENTITLEMENT_SELF_JUMP, OwnerOrAbove, SettingsLink, TimeCard } from '../common/index.ts'
import { StatementDownload } from '../leave/StatementDownload.tsx'
import styles from './member.module.css'
import { BlockingNote, LoadState } from './notes.tsx'

/**
 * Used when the pots give no more exact sentence about hours that won’t carry over.
 */
const NO_CARRY = 'Leftover hours don’t carry into the next year in this company.'

/**
 * The buttons stop at the first and last permitted leave year, and the number between them is
 * announced when it changes.
 */
function YearSwitch({ t: { year, setYear } }: { t: MyTime }) {
  // The year is kept as text, so it is turned into a number for stepping. From “2026”, one step
  // forward gives “2027”, where adding to the text would give “20261”.
  const shown = Number(year)
  const step = (years: number) => () => setYear(String(shown + years))
  return (
    <fieldset className={styles.year} aria-label="Leave year" {...REPEATABLE}>
      <IconButton
        small
        icon={ChevronLeft}
        label="Previous leave year"
        unavailable={shown <= LEAVE_YEAR_MIN}
        onClick={step(-1)}
      />
      <span className="num" aria-live="polite">
        {year}
      </span>
      <IconButton
        small
        icon={ChevronRight}
        label="Next leave year"
        unavailable={shown >= LEAVE_YEAR_MAX}
        onClick={step(1)}
      />
    </fieldset>
  )
}

/**
 * Owners set their own entitlement, so they get a link straight to their row. Others learn who can
 * set it.
 */
function NoEntitlement({ t }: { t: MyTime }) {
  if (!t.actor.isOwner) {
    return (
      <BlockingNote>
        <OwnerOrAbove ownerName={t.ownerName} what="leave" />, can set your entitlement for {t.year}. You’ll see it here
        the moment they do.
      </BlockingNote>
    )
  }
  return (
    <BlockingNote>
      You’re the owner, so you set your own in{' '}
      <SettingsLink
        communityId={t.communityId}
        target={{ tab: 'leave', jump: ENTITLEMENT_SELF_JUMP }}
        breadcrumb="Community settings › Time › Leave › Members’ entitlements"
      >
        Members’ entitlements
      </SettingsLink>
      .
    </BlockingNote>
  )
}

/**
 * Shown next to the balance and not in its place, because a missing contract stops pricing but not
 * the reading of a balance.
 */
function NoContract({ t }: { t: MyTime }) {
  const chart = (
    <SettingsLink
      communityId={t.communityId}
      target={{ tab: 'org', jump: 'community.orgChart' }}
      breadcrumb="org chart (Community settings › People › Org chart)"
    >
      org chart
    </SettingsLink>
  )
  return (
    <BlockingNote>
      Your <b>working hours</b> haven’t been set up yet, so leave can’t be priced.{' '}
      {t.actor.isOwner ? (
        <>As the owner you can enter your own contract on the {chart}.</>
      ) : (
        <>
          <OwnerOrAbove ownerName={t.ownerName} what="working hours" />, can enter them.
        </>
      )}
    </BlockingNote>
  )
}

/**
 * Null means that no entitlement was set, which differs from an entitlement of 0: zero passes the
 * check and is printed as an amount. The hours taken are shown in both cases. The split in
 * brackets is left out when the pots give no text for it.
 */
function entitlementLine({ entitlementMinutes, usedMinutes, pots }: LeaveBalanceRecord, year: string): string {
  const taken = `· taken ${formatMinutes(usedMinutes)}`
  if (entitlementMinutes === null) return `No entitlement for ${year} set yet ${taken}`
  const split = describeEntitlementSplit(pots)
  return `Entitlement ${formatMinutes(entitlementMinutes)}${split ? ` (${split})` : ''} ${taken}`
}

/**
 * Goes from least to most known: still loading, no entitlement set, then the full balance.
 */
function Balance({ t }: { t: MyTime }) {
  const { balance, balanceSentence: sentence, pots, year, pendingMinutes } = t
  // Both the record and its sentence are needed below, so the load state stays until the two are
  // there.
  if (!balance || !sentence) return <LoadState t={t} what="Your leave balance" />
  if (sentence.state === 'unset') {
    return (
      <>
        <p>{sentence.headline}</p>
        <NoEntitlement t={t} />
      </>
    )
  }
  // Empty when the pots aren’t known or have nothing to say about carried hours, and the line is
  // then skipped. An expiry is joined on with a dot if there is one, so no stray dot is left
  // without it.
  const carried = pots && describeCarriedPot(pots, year)
  return (
    <div className={styles.lines}>
      <p className={classNames(styles.balance, sentence.state === 'over' && styles.over)}>
        {sentence.headline} {sentence.secondary && <span>{sentence.secondary}</span>}
      </p>
      {pendingMinutes > 0 && (
        <p className={styles.text}>
          <b>{formatMinutes(pendingMinutes)}</b> waiting for a decision
        </p>
      )}
      {carried && (
        <p className={styles.text}>
          <SeparatedText>{[carried, describeCarriedExpiry(pots, year)].filter(Boolean).join(' · ')}</SeparatedText>
        </p>
      )}
      <p className="field-note">{entitlementLine(balance, year)}</p>
    </div>
  )
}

/**
 * Takes the balance as its own prop, so the caller has to make sure that it has arrived.
 */
function Statement({
  communityId,
  t: { year, typeName, actor },
  balance,
}: {
  communityId: string
  t: MyTime
  balance: LeaveBalanceRecord
}) {
  // An empty list still draws the heading and the download, with a line saying that nothing was
  // taken.
  const pairs = statementPairs(balance, year, typeName)
  return (
    <div className={styles.statement}>
      <h4>What {year}’s leave went on</h4>
      <StatementDownload {...{ communityId, balance, year, typeName }} userId={actor.userId} />
      {pairs.length === 0 ? (
        <p className="field-note">Nothing taken in {year} yet.</p>
      ) : (
        <dl>
          {pairs.map(({ key, term, value }) => (
            <div key={key}>
              <dt>{term}</dt>
              <dd className="num">{value}</dd>
            </div>
          ))}
        </dl>
      )}
    </div>
  )
}

/**
 * Asking stays possible without a contract or a balance, since the button here has no condition.
 * The sentence about hours that don’t carry over needs a policy that says so outright: while the
 * policy is unknown, enabled is undefined and nothing is claimed.
 */
export function BalanceCard({ communityId, t, onAsk }: { communityId: string; t: MyTime; onAsk(): void }) {
  // Outlives a change of year, so an open statement moves on to the newly chosen year once that
  // year’s entries are there.
  const [statementOpen, setStatementOpen] = useState(false)
  const { balance, year } = t
  // Decides whether the button is offered, so a year without a statement has no button that would
  // open an empty one.
  const stated = balance && hasStatement(balance, year) ? balance : undefined
  return (
    <TimeCard title="Leave" action={<YearSwitch t={t} />}>
      <Balance t={t} />
      {t.scheduleFrom === null && <NoContract t={t} />}
      <div className={styles.buttons}>
        <Button type="button" variant="primary" onClick={() => onAsk()}>
          <Plus className="icon s" aria-hidden />
          Ask for time off
        </Button>
        {stated && (
          <Button
            type="button"
            variant="ghost"
            aria-expanded={statementOpen}
            onClick={() => setStatementOpen(!statementOpen)}
          >
            Statement
          </Button>
        )}
      </div>
      {t.carryOn && t.carryPolicy?.enabled === false && (
        <p className="field-note">{describeNotCarried(t.pots, year)?.sentence ?? NO_CARRY}</p>
      )}
      {statementOpen && balance?.entries && <Statement communityId={communityId} t={t} balance={balance} />}
    </TimeCard>
  )
}
