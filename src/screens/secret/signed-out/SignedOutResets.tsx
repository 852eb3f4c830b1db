import { useState } from 'react'
import { secretPendingResetBanner } from '../../../domains/secret/index.ts'
import { guardedAnswer } from '../../../ground/gateway/guarded.ts'
import { useNowTick } from '../../../ground/state/now-tick.ts'
import { classNames, StatusLine } from '../../../ground/ui/controls/index.ts'
import { FocusKeeper } from '../../../ground/ui/overlay/index.ts'
import { Act } from '../Act.tsx'
import styles from './SignedOutResets.module.css'
import { useSignedOutResetCheck } from './use-reset-check.ts'

const UNCHECKED = 'Couldn’t check whether someone asked to start your secret chats fresh. Trying again later.'

/** On the sign-in screen: requests to start secret chats fresh, which this computer can stop without a login. */
export function SignedOutResets({ serverUrl }: { serverUrl: string }) {
  const { pending, unchecked, veto } = useSignedOutResetCheck(serverUrl)
  if (pending.length === 0) return unchecked ? <StatusLine>{UNCHECKED}</StatusLine> : null
  return pending.map((reset) => (
    <SignedOutResetBanner key={reset.resetId} landsAt={reset.landsAt} onCancel={() => veto(reset)} />
  ))
}

function SignedOutResetBanner({ landsAt, onCancel }: { landsAt: number; onCancel(): Promise<boolean> }) {
  const [phase, setPhase] = useState<'idle' | 'cancelling' | 'cancelled' | 'failed'>('idle')
  const words = secretPendingResetBanner(landsAt, useNowTick())
  const cancelling = phase === 'cancelling'

  async function cancel() {
    setPhase('cancelling')
    setPhase((await guardedAnswer('stopping a reset', onCancel)) ? 'cancelled' : 'failed')
  }

  return (
    <FocusKeeper>
      <div role="alert" className={classNames('note', phase === 'cancelled' ? 'ok' : 'warn', styles.banner)}>
        <span>{phase === 'idle' || cancelling ? words.message : words[phase]}</span>
        {phase !== 'cancelled' && (
          <Act
            label={cancelling ? words.cancelling : words.cancel}
            primary
            danger
            small
            off={cancelling}
            onAct={cancel}
          />
        )}
      </div>
    </FocusKeeper>
  )
}
