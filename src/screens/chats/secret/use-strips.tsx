import { useMemo, useState } from 'react'
import { vouchedLineKey } from '../../../../shared/secret/message/vouched-line.ts'
import {
  contactEntryText,
  dismissSecretLimitsLine,
  isBlocking,
  type SendBlock,
  secretLimitsLineDismissed,
  useContactAction,
  useSecretApi,
} from '../../../domains/secret/index.ts'
import { SecretSetupSheet } from '../../secret/index.ts'
import type { SecretThreadProps } from './SecretThreadHost.tsx'
import { SecretComposerBlock, SecretLimitsLine, SecretTamperBanner } from './strips.tsx'
import { TEXT } from './text.ts'

/** Returns the function that dismisses the line, or null when it isn't shown. Without storage it lasts for the mount. */
function useDismissal(selfId: string, entry: string | null) {
  const [dismissed, setDismissed] = useState<string>()
  const isStored = useMemo(() => entry !== null && secretLimitsLineDismissed(selfId, entry), [selfId, entry])
  if (entry === null || isStored || dismissed === entry) return null
  return () => {
    dismissSecretLimitsLine(selfId, entry)
    setDismissed(entry)
  }
}

/** What stands above the messages, and what in the composer's place. */
export function useStrips({ friend, selfId }: SecretThreadProps, block: SendBlock | null, showLimits: () => void) {
  const { userId: peerId, displayName: name } = friend
  const { contact, hasVault } = useSecretApi(({ state, controller }) => ({
    contact: state?.contacts[peerId],
    hasVault: controller !== null,
  }))
  const { busy, run } = useContactAction(peerId)
  const offered = contactEntryText(contact).action
  const action = offered && { label: offered.label, busy, onClick: () => run(offered.kind) }
  const vouchedKey = vouchedLineKey(contact?.pin)
  const dismissVouched = useDismissal(selfId, vouchedKey && `${peerId}#${vouchedKey}`)
  const dismissLimits = useDismissal(selfId, peerId)

  function banner() {
    if (contact?.pin?.tampered) {
      const repin = block === 'peer-tampered' ? action : undefined
      return <SecretTamperBanner text={TEXT.block('peer-tampered', name)} action={repin} />
    }
    if (dismissVouched) {
      return <SecretLimitsLine text={TEXT.vouchedChangeLine(name)} action={action} onDismiss={dismissVouched} />
    }
    // A server that was caught can switch secret chats off, or keep the vault from telling what it knows of the friend.
    // Neither may bring a line that calls the chat private.
    if (!contact || block === 'disowned' || block === 'not-enabled') return null
    const line = block === 'not-certified' ? TEXT.limits.lineNotSetUp : TEXT.limits.line
    const more = { label: TEXT.limits.more, onClick: showLimits }
    return dismissLimits && <SecretLimitsLine text={line(name)} action={more} onDismiss={dismissLimits} />
  }

  function composerBlock() {
    if (!isBlocking(block) || block === 'peer-tampered') return null
    if (block === 'not-certified' && hasVault) return <SecretSetupSheet />
    return (
      <SecretComposerBlock
        text={TEXT.block(block, name)}
        action={block === 'peer-changed' ? action : undefined}
        isBrief={block === 'peer-loading'}
      />
    )
  }

  return { banner: banner(), composerBlock: composerBlock() }
}
