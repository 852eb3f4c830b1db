import { ownerOrAboveParts, type TextPart } from '../../../../shared/time/phrases.ts'
import { SeparatedText } from '../../../ground/ui/identity/index.ts'
import styles from './common.module.css'

export function Name({ children }: { children: string }) {
  return <bdi className={styles.name}>{children}</bdi>
}

export function Sentence({ parts }: { parts: readonly TextPart[] }) {
  return parts.map(({ text, name }, at) => {
    const Part = name ? Name : SeparatedText
    // biome-ignore lint/suspicious/noArrayIndexKey: the parts of a sentence have only their place
    return <Part key={at}>{text}</Part>
  })
}

/** Names who can act where the member can't. The caller goes on with the sentence. */
export function OwnerOrAbove({
  ownerName,
  what,
}: {
  ownerName: string | null | undefined
  what: 'leave' | 'working hours'
}) {
  return <Sentence parts={ownerOrAboveParts(ownerName, what)} />
}
